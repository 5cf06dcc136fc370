import { html, type Markup, rawHtml } from '../../core/dom';
import { brokenShelf, emptyShelf } from './shelves';

/** What stands where a list has nothing to show: a shelf, empty or broken, one bold line, one plain line, one key. */
export function blank(kind: 'blank' | 'failed', title: string, explanation = '', key?: Markup): Markup {
  const shelf = rawHtml(kind === 'failed' ? brokenShelf : emptyShelf);
  return html`<div class="blank">${shelf}<b>${title}</b>${explanation && html`<span>${explanation}</span>`}${key}</div>`;
}
