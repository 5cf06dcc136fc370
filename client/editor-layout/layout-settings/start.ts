/*
 * Adds a button after the heading of the inquiry settings that opens the dialog for arranging the
 * editor. Nothing happens outside the Android app, or when the dialog, its preview or the heading
 * is absent. The button and the provided service share one settings object, so both lead to the
 * same dialog.
 */
import { $, html, rawHtml, setHtml } from '../../core/dom';
import { isAndroidApp } from '../../core/host/mode';
import { provide } from '../../core/services';
import { icon } from '../../ui/look/icons';
import { bindLayoutSettings, openLayoutSettings } from './dialog';

function buildEntry(): HTMLButtonElement {
  const entry = document.createElement('button');
  Object.assign(entry, {
    type: 'button',
    id: 'openAndroidEditorLayout',
    className: 'key dense',
    ariaHasPopup: 'dialog',
  });
  entry.title = '设置商品编辑界面的内容和顺序';
  entry.setAttribute('aria-controls', 'androidEditorLayoutDialog');
  setHtml(entry, html`${rawHtml(icon('pen', 'small'))}商品编辑界面${rawHtml(icon('right', 'small'))}`);
  return entry;
}

/** Where a phone's user arranges the product editor. */
export function start(): void {
  const dialog = $<HTMLDialogElement>('#androidEditorLayoutDialog');
  const preview = dialog?.querySelector<HTMLElement>('.ael-preview');
  const title = $('#inquiryTableSettingsDialog .inquiry-settings-heading h2');
  if (!isAndroidApp() || !dialog || !preview || !title) return;
  const entry = buildEntry();
  title.after(entry);
  const settings = { dialog, preview };
  // Binding comes before the listener and the service, so neither can open a dialog that isn't
  // bound yet.
  bindLayoutSettings(settings, entry);
  entry.addEventListener('click', () => openLayoutSettings(settings));
  provide({ openEditorLayoutSettings: async () => openLayoutSettings(settings) });
}
