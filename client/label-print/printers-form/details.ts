import type { Id } from '../../../contract/values';
import { setOptionalTextContent } from '../../core/dom';
import { services } from '../../core/services';
import { renderQueues, renderTargets } from '../workbench-printer/output-choice';
import { applySelectedProfile, fillPrinterForm, selectProfile } from '../workbench-printer/profile-choice';
import { page } from '../workbench-state/page';
import { setStatus } from '../workbench-state/status';
import { switchLabelPage } from '../workbench-state/sub-pages';
import { clearMarks, textIn } from './form';
import { isByDefaultTemplate, showTemplate, takeDefaultTemplate } from './form-template';
import { formWays } from './form-ways';
import { fitFonts, showSize } from './label-size';
import { beginNewProfile } from './saving';
import { isSheet } from './template-settings';
import { focusPrinter, showView } from './views';

/** With which labels were printed before the form was opened: who leaves it without saving has it again. */
let chosenBefore: Id = '';

const chosenProfile = (): Id => page.profile?.id ?? '';

/** After every change, also of what other parts of the page have put into it. */
export function renderPrinterForm(): void {
  const style = textIn('lpDetection');
  setOptionalTextContent('lpGapCaption', style === 'black_mark' ? '黑标高度' : '标签间隙');
  const gap = document.getElementById('lpGapLabel');
  if (gap) gap.hidden = style === 'continuous';
  formWays.show();
  showTemplate();
  showSize();
}

function openForm(before: Id): void {
  chosenBefore = before;
  formWays.fillEmptyFields();
  clearMarks();
  showView('lpDeviceDetails');
  renderPrinterForm();
}

/** With what stands in the form already. */
export function openPrinterDetails(): void {
  switchLabelPage('printers');
  openForm(chosenProfile());
}

export function openSavedPrinter(id: Id): void {
  const before = chosenProfile();
  selectProfile(id);
  openForm(before);
}

/** A printer of a computer by its name there, one of the phone by its address. */
export function openNewPrinter(targetId: Id, { queue = '', address = '' }): void {
  const before = chosenProfile();
  beginNewProfile();
  selectProfile('');
  renderTargets(targetId);
  renderQueues(queue);
  fillPrinterForm({ lpAddress: address });
  openForm(before);
  takeDefaultTemplate();
  // Sheets come out of office printers, which are finer than those of labels.
  if (isSheet(page.designLayout)) fillPrinterForm({ lpDpi: 300 });
  markChanged();
}

/** The page that prints has chosen another one: leaving a form that is still open doesn't undo that. */
export function takeChosenProfile(): void {
  applySelectedProfile();
  chosenBefore = chosenProfile();
}

export function leavePrinterDetails(): void {
  const shown = chosenProfile();
  if (page.settingsChanged || shown !== chosenBefore) selectProfile(chosenBefore);
  services.showPrinterHome();
  focusPrinter(shown);
}

/** Nothing is printed until it is saved. */
export function markChanged(): void {
  page.settingsChanged = true;
  // What was wrong is being mended.
  if (page.statusIsError) setStatus('');
  services.clearLabelPreview();
  renderPrinterForm();
}

export function changePrinterForm(fieldId: string): void {
  clearMarks();
  if (fieldId === 'lpTarget') {
    renderQueues();
    formWays.fillEmptyFields();
  }
  if (fieldId === 'lpWidth' || fieldId === 'lpHeight') fitFonts();
  markChanged();
}

export function useOtherTemplate(): void {
  if (isByDefaultTemplate()) {
    switchLabelPage('templates');
    return;
  }
  page.temporaryTemplate = false;
  takeDefaultTemplate();
  markChanged();
  setStatus('');
}
