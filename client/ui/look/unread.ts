import { connectionErrorText } from '../../core/connection-errors';
import { html, type Markup, setHtml } from '../../core/dom';
import { blank } from './blank';

/** What couldn't be read says so where it would stand, and offers to ask again. */

type ReadAgain = () => unknown;

const key = html`<button class="key dense" type="button" data-read-again>重新读取</button>`;

function offer(place: Element | null, words: Markup, readAgain: ReadAgain): void {
  setHtml(place, words);
  place?.querySelector('[data-read-again]')?.addEventListener('click', async () => {
    try {
      await readAgain();
    } catch {
      // Whoever reads it says so here once more.
    }
  });
}

/** In place of a list or a chart. */
export const showUnread = (place: Element | null, title: string, error: unknown, readAgain: ReadAgain): void =>
  offer(place, blank('failed', title, connectionErrorText(error), key), readAgain);

/** On a line that says how things stand. */
export const showUnreadLine = (place: Element | null, what: string, error: unknown, readAgain: ReadAgain): void =>
  offer(place, html`${what}：${connectionErrorText(error)} ${key}`, readAgain);
