import { services } from '../../core/services';
import { state } from '../../core/state';

/** Whose list of receipts a document was opened from: only there does the way back keep the list as it was. */
export const documentsReturn: { scope: string | null; scrolled: number } = { scope: null, scrolled: 0 };

/** A receipt takes the place of the days and the register that the details were searched by. */
export const searchBeforeReceipt = { putBack: (): void => {} };

export function clearSelectedSalesDocument(): void {
  if (state.selectedSalesDocument) {
    searchBeforeReceipt.putBack();
    state.selectedSalesDocument = null;
    // Else its lines would pass for what was looked for.
    services.resetSalesDetailsIdleState();
  }
  services.renderSelectedSalesDocument();
}
