import { $ } from '../dom';
import { state } from '../state';

/** What writes to the server or opens something there. Reading and looking around go on without a network. */
const writeControls = [
  '[data-schedule-controls] select',
  '[data-schedule-controls] input',
  '[data-schedule-controls] button',
  '[data-schedule-list] button',
  '#settingsForm input',
  '#settingsForm select',
  '#settingsForm button',
  '#settingsForm a[download]',
  '#pdfUploadForm input',
  '#pdfUploadForm select',
  '#pdfUploadForm button',
  '#pdfSourceLink',
  '#bindingProductSearchButton',
  '#bindingBulkAddButton',
  '#exportButton',
  '#referenceSourcesForm input',
  '#referenceSourcesForm button',
].join();
/** Stand among them, but only open and close a card. */
const foldControls = '#settingsForm [data-crawler-card-toggle]';

/** For whoever has no database the device has kept nothing either. */
function offlineText(): string {
  const kept = state.databaseAccess?.resources.length === 0 ? '' : '现在只能看这台设备保存过的资料，';
  return `连不上柏砚服务器。${kept}恢复后会自动更新。`;
}

type FormControl = HTMLButtonElement | HTMLInputElement | HTMLSelectElement;

export class OfflineMode {
  isOffline = navigator.onLine === false;
  /** Controls may be disabled for reasons of their own; only these come back with the network. */
  readonly #switchedOff = new Set<FormControl>();
  readonly #afterChange: () => void;

  constructor(afterChange: () => void) {
    this.#afterChange = afterChange;
  }

  set(offline: boolean): void {
    this.isOffline = offline;
    document.body.classList.toggle('offline-mode', offline);
    const note = $('#offlineNote');
    if (note) note.textContent = offline ? offlineText() : '';
    for (const control of document.querySelectorAll<FormControl | HTMLAnchorElement>(writeControls)) {
      if (control instanceof HTMLAnchorElement) {
        control.classList.toggle('offline-disabled', offline);
        control.setAttribute('aria-disabled', String(offline));
      } else if (offline && !control.disabled) {
        control.disabled = true;
        this.#switchedOff.add(control);
      }
    }
    if (!offline) {
      for (const control of this.#switchedOff) control.disabled = false;
      this.#switchedOff.clear();
    }
    for (const control of document.querySelectorAll<FormControl>(foldControls)) control.disabled = false;
    this.#afterChange();
  }
}

/** A disabled link still answers clicks. */
export function guardDisabledLinks(): void {
  document.addEventListener('click', (event) => {
    if (event.target instanceof Element && event.target.closest('.offline-disabled')) event.preventDefault();
  });
}
