/*
 * Fills an opening cash field with the shop's configured amount, as long as nobody has typed into
 * it. Listeners on the document record typed fields in `touched`, which `applyDefault` consults
 * both before and after its request; `followTypedAmounts` must therefore run first.
 */
import { cashierPaths } from '../../../contract/cashier';
import { type CashFloat, mostCash } from '../../../contract/checkout';
import { services } from '../../core/services';
import type { OpeningCash } from '../services';

const touched = new WeakSet<EventTarget>();

/** What somebody has typed is his until the form begins anew. */
export function followTypedAmounts(): void {
  document.addEventListener('input', ({ target }) => target && touched.add(target));
  document.addEventListener('reset', ({ target }) => {
    if (target instanceof HTMLFormElement) for (const field of target.elements) touched.delete(field);
  });
}

const isFloatOf = ({ resource_id, configured, total_cents }: CashFloat, resourceId: string): boolean =>
  resource_id === resourceId &&
  configured === true &&
  Number.isSafeInteger(total_cents) &&
  total_cents >= 0 &&
  total_cents <= mostCash;

export const openingCash: OpeningCash = {
  async applyDefault(field, resourceId, isCurrent = () => true) {
    if (!field || !resourceId || touched.has(field)) return false;
    const before = field.value;
    if (before !== '' && before !== '0') return false;
    const float = await services.api<CashFloat>(cashierPaths.openingCash, { cache: 'no-store' }).catch(() => null);
    // The field may have been typed into, removed or filled while the request was under way, so
    // what was checked before it is checked again.
    const isUntouched = !touched.has(field) && field.isConnected && field.value === before;
    if (!float || !isUntouched || !isCurrent() || !isFloatOf(float, resourceId)) return false;
    // Cents become a text with two decimals: 2000050 gives '20000.50'. Setting the value fires no
    // input event, so the field doesn't count as typed.
    field.value = (float.total_cents / 100).toFixed(2);
    return true;
  },
};
