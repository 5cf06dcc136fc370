import type { Id } from '../../../contract/values';
import { $ } from '../../core/dom';
import { shiftMatchesScope } from '../session/belonging';
import { checkout } from '../state';

/**
 * In which shift the next sale counts. Without a network nobody says which one is open: then it is the one that the cashier
 * signed in to.
 */
export function presentShift(): Id | null {
  if (checkout.shiftContext) return checkout.shiftContext.shift?.id ?? null;
  const shift = checkout.cashierEntry?.shift;
  return shift?.status === 'open' && shiftMatchesScope(shift) ? shift.id : null;
}

/** Owners sell without one, and nobody counts that cash: they see it beside the amount. */
export function showWhetherShiftIsOpen(): void {
  const sign = $('#outageNoShift');
  if (sign) sign.hidden = presentShift() !== null;
}
