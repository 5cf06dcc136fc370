import { startPhoneRows } from './arrangement';
import { startSalesRange } from './sales-range';

/** The phone's own rows in the editor, and what only they have. */
export function startEditorRows(): void {
  startPhoneRows();
  startSalesRange();
}
