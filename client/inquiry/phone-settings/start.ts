import { $ } from '../../core/dom';
import { isAndroidApp } from '../../core/host/mode';
import {
  beginSearchMethodChoice,
  bindSearchMethodOptions,
  dropSearchMethodChoice,
  renderSearchMethodOptions,
  resetSearchMethodChoice,
  saveSearchMethodChoice,
} from './method-options';
import { addPhoneSections } from './sections';
import { followViewport, updateInquirySettingsViewport } from './viewport';

function open(dialog: HTMLDialogElement): void {
  updateInquirySettingsViewport(dialog);
  for (const section of dialog.querySelectorAll('details')) section.open = true;
  beginSearchMethodChoice();
  dialog.querySelector('.inquiry-settings-scroll')?.scrollTo({ top: 0 });
}

/** The phone's settings of the inquiry: how to search, and what the products show. */
export function start(): void {
  const dialog = $<HTMLDialogElement>('#inquiryTableSettingsDialog');
  if (!isAndroidApp() || !dialog || !addPhoneSections(dialog)) return;
  bindSearchMethodOptions(dialog);
  followViewport(dialog);
  $('#androidSearchMethodsReset')?.addEventListener('click', resetSearchMethodChoice);
  // The table's own settings have been saved by then, or the dialog is still open and says why not.
  $('#inquiryTableSettingsForm')?.addEventListener('submit', () => {
    if (!dialog.open) saveSearchMethodChoice();
  });
  dialog.addEventListener('close', () => {
    if (!dialog.open) dropSearchMethodChoice();
  });
  window.addEventListener('varno-sunmi-handheld-change', renderSearchMethodOptions);
  $('#openInquiryTableSettings')?.addEventListener('click', () => open(dialog));
  if (dialog.open) open(dialog);
}
