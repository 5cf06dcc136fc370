import type { LabelLayout } from '../../contract/label-layout';
import type { LabelPreview } from '../../contract/label-print';

/** What the rooms of label printing call of those that stand above them. */
declare module '../core/services' {
  interface Services {
    /** After every change of what is loaded, chosen or running. Enables, hides and words the controls. */
    updateLabelControls(): void;
    /** After everything that would make other labels. What was looked at no longer counts. */
    clearLabelPreview(): void;
    /** After every change of which products are chosen. Each has its own number of labels. */
    renderLabelBatch(): void;
    /** After every change of the job; without one its place is emptied. */
    renderLabelJob(): void;
    /** Once the scope is known. Finds the job again that the page was left with. */
    restoreLabelJob(): Promise<void>;
    /** Real labels in a layout that is still being drawn. */
    previewLabelLayout(layout: LabelLayout): Promise<LabelPreview>;

    /** Draws the list of products anew. */
    renderLabelProducts(): void;
    /** Once the page is loaded and whenever it is shown. Finds what waits for a label. */
    showWaitingLabels(): void;

    /** Draws the list of printers anew. */
    renderPrinterList(): void;
    /** The sub-page of the printers begins with its list again. */
    showPrinterHome(): void;
    /** The printer's form, on its sub-page. */
    openPrinterDetails(): void;

    /** Another printer was chosen, or the page was left: the phone no longer brings back the old one. */
    stopPrinterRecovery(): void;
    /** The page was left. */
    stopWatchingPrinter(): void;
    /** The drawn labels lie over the page on a phone. */
    openPhoneLabelPreview(): void;
    /** The page was left. */
    closePhoneLabelPreview(): void;
    /** Somebody is back. The printer went on without the page. */
    resumeLabelJob(): void;
    /** After every change of the status line, which stands elsewhere on a phone. */
    followLabelStatus(): void;

    /** Drops everything that belongs to another account or database than the present one. */
    adoptLabelContext(): void;
    /** Loads what isn't loaded yet, also where the page was never opened. */
    loadLabelPage(): Promise<void>;
    /** Ends every wait for the phone's printer, as when the page is hidden. */
    leaveLabelPage(): void;
  }
}
