import { $ } from '../../core/dom';
import { bindCashierEntry, openCashierEntry } from './dialog';

/** Who stands at the till. */
export function startCashiers(): void {
  bindCashierEntry();
  window.VarnoCashierEntry = {
    open: openCashierEntry,
    // What the cashier before had counted isn't this one's.
    paint: () => $<HTMLFormElement>('#outageShiftCloseForm')?.reset(),
  };
}
