import type { LabelLayout } from '../../../contract/label-layout';
import type { LabelPreview } from '../../../contract/label-print';

/** What the lower rooms call of those above them, which fill it in when the area starts. */
export interface UpperRooms {
  /** jobs/: after every change of what is loaded, chosen or running. Enables, hides and words the controls. */
  updateControls(): void;
  /** jobs/: after everything that would make other labels. What was looked at no longer counts. */
  clearPreview(): void;
  /** jobs/: after every change of which products are chosen. Each has its own number of labels. */
  renderBatchEditor(): void;
  /** jobs/: after every change of the job; without one its place is emptied. */
  renderJob(): void;
  /** jobs/: once the scope is known. Finds the job again that the page was left with. */
  restoreRecovery(): Promise<void>;
  /** jobs/: real labels in a layout that is still being drawn. */
  previewLayout(layout: LabelLayout): Promise<LabelPreview>;
  /** picker/: draws the list of products anew. */
  renderLabelProducts(): void;
  /** picker/: once the page is loaded and whenever it is shown. Finds what waits for a label. */
  showWaitingProducts(): void;
  /** printers/: draws the list of printers anew. */
  renderPrinterList(): void;
  /** printers/: the sub-page of the printers begins with its list again. */
  showPrinterHome(): void;
  /** printers/: the printer's form, on its sub-page. */
  openPrinterDetails(): void;
  /** phone-connection/: another printer was chosen, or the page was left: the phone no longer brings back the old one. */
  stopRecovery(): void;
  /** phone-printers/: the page was left. */
  stopWatchingPrinter(): void;
  /** phone-flow/: the drawn labels lie over the page there. */
  openPhonePreview(): void;
  /** phone-flow/: the page was left. */
  closePhonePreview(): void;
  /** phone-flow/: somebody is back. The printer went on without the page. */
  resumeJob(): void;
  /** phone-flow/: after every change of the status line, which stands elsewhere there. */
  followStatus(): void;
  /** workbench/: drops everything that belongs to another account or database than the present one. */
  adoptContext(): void;
  /** workbench/: loads what isn't loaded yet, also where the page was never opened. */
  loadPage(): Promise<void>;
  /** workbench/: ends every wait for the phone's printer, as when the page is hidden. */
  leaveLabelPage(): void;
}

export const upperRooms: UpperRooms = {
  updateControls: () => {},
  clearPreview: () => {},
  renderBatchEditor: () => {},
  renderJob: () => {},
  restoreRecovery: async () => {},
  previewLayout: async () => {
    throw new Error('请先设置打印机并选择商品。');
  },
  renderLabelProducts: () => {},
  showWaitingProducts: () => {},
  renderPrinterList: () => {},
  showPrinterHome: () => {},
  openPrinterDetails: () => {},
  stopRecovery: () => {},
  stopWatchingPrinter: () => {},
  openPhonePreview: () => {},
  closePhonePreview: () => {},
  resumeJob: () => {},
  followStatus: () => {},
  adoptContext: () => {},
  loadPage: async () => {},
  leaveLabelPage: () => {},
};

export function fillUpperRooms(functions: Partial<UpperRooms>): void {
  Object.assign(upperRooms, functions);
}
