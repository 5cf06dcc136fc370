import type { PayrollInput, PayrollResult } from '../../../contract/payroll-settlement';
import { settleHalfDays } from './half-days';
import { settleWholeDays } from './whole-days';

/** What somebody has earned in a period, and how. Fails with what the user should know. */
export function calculate(input: PayrollInput): PayrollResult {
  const [first] = input.attendance;
  const hasWholeDays =
    first && 'status' in first && first.status && !('firstTurnoStatus' in first && first.firstTurnoStatus);
  return hasWholeDays ? settleWholeDays(input) : settleHalfDays(input);
}
