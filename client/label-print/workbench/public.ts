/*
 * Collects what the rest of the client may ask of label printing into one object and puts it on
 * the window once publishLabelPrinting is called. The members are passed on from their own
 * modules, except for two composed here: whether any print is still unsettled, and the way that
 * brings the user to the print page.
 */
import { $ } from '../../core/dom';
import { printEditorProduct } from '../from-editor/print';
import { editorConnection } from '../phone-connection/connection';
import { prepareEditorPrint } from '../phone-connection/preparation';
import { isRecovering } from '../phone-connection/recovery';
import { immediateCall, isPhoneCalled } from '../phone-port/calls';
import { takeLabelScan } from '../picker/search';
import type { LabelPrinting } from '../services';
import { page } from '../workbench-state/page';
import { switchLabelPage } from '../workbench-state/sub-pages';
import { syncLabelPageContext } from './context-watch';
import { leaveLabelPage } from './leaving';

const hasPendingOutput = (): boolean =>
  page.directPrints > 0 ||
  page.busy ||
  page.job !== null ||
  page.recovery !== null ||
  page.pendingReprint !== null ||
  isPhoneCalled() ||
  isRecovering();

/**
 * The panel is shown by hand after the wait, so it also appears where there is no labels tab to
 * click.
 */
async function open(): Promise<void> {
  switchLabelPage('print');
  $('[data-tab="labels"]')?.click();
  await syncLabelPageContext({ force: true });
  const panel = $('#labels');
  panel?.classList.add('active');
  panel?.removeAttribute('hidden');
  panel?.scrollIntoView();
}

const printing: LabelPrinting = {
  editorConnection,
  prepareEditorPrint,
  printEditorProduct,
  immediateCall: immediateCall as LabelPrinting['immediateCall'],
  hasPendingOutput,
  open,
  takeScan: takeLabelScan,
  leave: leaveLabelPage,
};

export function publishLabelPrinting(): void {
  window.VarnoLabelPrinting = printing;
}
