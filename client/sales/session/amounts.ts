import { isNativeApp } from '../../core/host/mode';
import { isMissing } from '../../core/values/missing-value';
import { money, quantity, wholeMoney } from '../../ui/numbers/amounts';
import { round2 } from '../../ui/numbers/argentine-numbers';

const none = '—';

function finite(value: unknown): number | null {
  if (isMissing(value)) return null;
  const number = Number(value);
  return Number.isFinite(number) ? number : null;
}

/** "$ 1.235": what a report counts together has no cents. */
export function salesReportMoney(value: unknown): string {
  const amount = finite(value);
  return amount === null ? none : wholeMoney(Math.round(amount));
}

/** "$ 1.234,50" */
export function salesDetailsMoney(value: unknown): string {
  const amount = finite(value);
  return amount === null ? none : money(amount);
}

/** How many; without a number there are none. With a third decimal "3.246,341" would be read as millions. */
export function salesCount(value: unknown): string {
  const count = Number(value ?? 0) || 0;
  const numbers = isNativeApp() ? window.VarnoArgentinaNumbers : undefined;
  return numbers ? numbers.format(round2(count)) : quantity(count, { atMost: 2 });
}
