import { $, html, type Markup, setHtml } from '../../core/dom';

/** A message in place of the inquiry's rows. */
export function showTableMessage(message: string | Markup): void {
  setHtml($('#marketSearchBody'), html`<tr class="inquiry-message"><td class="muted" colspan="6">${message}</td></tr>`);
}
