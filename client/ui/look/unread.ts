import { connectionErrorText, isConnectionFailure } from '../../core/connection-errors';
import { html, type Markup, setHtml } from '../../core/dom';
import { blank } from './blank';

/** What couldn't be read says so where it would stand, and offers to ask again. */

type ReadAgain = () => unknown;

const key = html`<button class="key dense" type="button" data-read-again>重新读取</button>`;

async function read(again: ReadAgain): Promise<void> {
  try {
    await again();
  } catch {
    // Whoever reads it says so here once more.
  }
}

/** What a closed fold holds isn't read when it is opened. */
const isOnPage = (place: Element): boolean => (place.closest('details:not([open])') ?? place).checkVisibility();

const unread = new Map<Element, { told: string; readAgain: ReadAgain }>();

function readWhatIsMissing(): void {
  for (const [place, { told, readAgain }] of unread) {
    const isStillTold = place.isConnected && place.textContent === told;
    // A page that is opened later reads by itself.
    if (isStillTold && !isOnPage(place)) continue;
    unread.delete(place);
    if (isStillTold) void read(readAgain);
  }
}

/** What still says in this place that nobody answered is read by itself once the connection is back. */
export function readAgainOnceConnected(place: Element | null, error: unknown, readAgain: ReadAgain): void {
  // The requests themselves need this room: their kind of error is known here by its name alone.
  const isRefused = error instanceof Error && error.name === 'ApiError' && !isConnectionFailure(error);
  if (!place || isRefused) return;
  unread.set(place, { told: place.textContent, readAgain });
  window.addEventListener('varno:catalog-connected', readWhatIsMissing);
}

function offer(place: Element | null, words: Markup, error: unknown, readAgain: ReadAgain): void {
  setHtml(place, words);
  place?.querySelector('[data-read-again]')?.addEventListener('click', () => void read(readAgain));
  readAgainOnceConnected(place, error, readAgain);
}

/** In place of a list or a chart. */
export const showUnread = (place: Element | null, title: string, error: unknown, readAgain: ReadAgain): void =>
  offer(place, blank('failed', title, connectionErrorText(error), key), error, readAgain);

/** On a line that says how things stand. */
export const showUnreadLine = (place: Element | null, what: string, error: unknown, readAgain: ReadAgain): void =>
  offer(place, html`${what}：${connectionErrorText(error)} ${key}`, error, readAgain);
