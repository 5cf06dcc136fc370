/*
 * Connects the keys of the label page to their work and offers this part's drawing functions to
 * the rest of the client. The table pairs the id of each key with its task, and a click goes
 * through press, which marks the key as working, runs the task and then updates the controls. The
 * ids are also what taskState returns as the next key, so both sides have to use the same ones.
 * startJobs adds listeners each time it runs, so it is meant to be called once for a page.
 */
import { mostPrintedProducts } from '../../../contract/label-print';
import { $ } from '../../core/dom';
import { isAndroidApp } from '../../core/host/mode';
import { provide } from '../../core/services';
import { renderBatchEditor, startBatchEditor } from '../jobs-preview/batch-editor';
import { previewLayout } from '../jobs-preview/design-preview';
import { isDirectPrintMode } from '../jobs-preview/direct-mode';
import { startEnlarging } from '../jobs-preview/enlarged-sheet';
import { clearPreview, previewLabels } from '../jobs-preview/preview';
import { abandonJob, beginWithChoice, startNewBatch } from '../jobs-steps/endings';
import { restoreRecovery } from '../jobs-steps/recovery';
import { reprintMissing } from '../jobs-steps/reprints';
import { continuePrinting, previewRemaining, refreshJob, sendNextGroup } from '../jobs-steps/sending';
import { repeatLastRequest, submitLabels } from '../jobs-steps/submission';
import { printWithDefaults } from '../phone-flow/direct-print';
import { openPhonePreview } from '../phone-flow/preview-sheet';
import { startPhoneFlow } from '../phone-flow/start';
import { openPhonePrinterSetup } from '../phone-printers/setup';
import { chooseFirst } from '../picker/choosing';
import { openPrinterSetup } from '../printers/wizard';
import { switchLabelPage } from '../workbench-state/sub-pages';
import { updateControls } from './controls';
import { confirmChosenPaper, followJob } from './job-keys';
import { renderJob } from './job-panel';
import { press } from './pressing';

const tasks: Readonly<Record<string, () => unknown>> = {
  lpFirstProducts: () => chooseFirst(mostPrintedProducts),
  // The sheet opens only after the preview has settled; if previewLabels rejects, it doesn't open.
  async lpPreview() {
    await previewLabels();
    openPhonePreview();
  },
  // The mode is asked at each press, so a change of mode counts from the next click on.
  lpPrint: () => (isDirectPrintMode() ? printWithDefaults() : submitLabels()),
  lpRecover: repeatLastRequest,
  lpConfirmPaper: confirmChosenPaper,
  lpReprintMissing: reprintMissing,
  lpContinue: continuePrinting,
  lpNextGroup: sendNextGroup,
  lpSend: previewRemaining,
  lpRefresh: refreshJob,
  lpNewBatch: startNewBatch,
  lpAbandon: abandonJob,
};

/** From the chosen products to paper that somebody has looked at. */
export function startJobs(): void {
  startPhoneFlow();
  provide({
    updateLabelControls: updateControls,
    clearLabelPreview: clearPreview,
    renderLabelJob: renderJob,
    restoreLabelJob: restoreRecovery,
    previewLabelLayout: previewLayout,
    // The choice is settled before the editor is drawn, so the editor shows the state that
    // beginWithChoice leaves behind.
    renderLabelBatch() {
      beginWithChoice();
      renderBatchEditor();
    },
  });
  // An id without an element is skipped, so a page may leave out some of these keys.
  for (const [id, task] of Object.entries(tasks)) {
    const key = $<HTMLButtonElement>(`#${id}`);
    key?.addEventListener('click', ({ detail }) => {
      // The second click of a double one would fall on the key that has come there, and print.
      if (detail < 2) void press(key, task);
    });
  }
  // The setup is picked once, when the page starts, and not at each click.
  $('#lpAddPrinter')?.addEventListener('click', isAndroidApp() ? openPhonePrinterSetup : openPrinterSetup);
  $('#lpTemplate')?.addEventListener('click', () => switchLabelPage('templates'));
  startBatchEditor();
  startEnlarging();
  followJob();
  updateControls();
}
