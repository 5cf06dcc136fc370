import { connectionErrorText, isConnectionFailure } from '../../core/connection-errors';
import { html, type Markup, setHtml } from '../../core/dom';
import { state } from '../../core/state';
import { blank } from './blank';

/** What couldn't be read says so where it would stand, and offers to ask again. */

type ReadAgain = () => unknown;

const key = html`<button class="key dense" type="button" data-read-again>重新读取</button>`;

interface Unread {
  told: string;
  readAgain: ReadAgain;
}

const unread = new Map<Element, Unread>();

/** Doubled after each try: what the shop can't answer for is asked less and less. */
const firstPauseMs = 5000;
const pauses = new WeakMap<Element, number>();

async function read(place: Element, again: ReadAgain): Promise<void> {
  try {
    await again();
  } catch {
    // Whoever reads it says so here once more.
  }
  if (!unread.has(place)) pauses.delete(place);
}

/** What a closed fold holds isn't read when it is opened. */
const isOnPage = (place: Element): boolean => (place.closest('details:not([open])') ?? place).checkVisibility();

function readIfMissing(place: Element, { told, readAgain }: Unread): void {
  const isStillTold = place.isConnected && place.textContent === told;
  // A page that is opened later reads by itself.
  if (isStillTold && !isOnPage(place)) return;
  unread.delete(place);
  if (isStillTold) void read(place, readAgain);
  else pauses.delete(place);
}

function readWhatIsMissing(): void {
  for (const [place, missing] of unread) readIfMissing(place, missing);
}

const isConnected = (): boolean =>
  state.databaseDetectionPending === false && state.databaseConnection?.mode !== 'unavailable';

/** Some answers get lost while the page stays connected: then nobody says that the connection is back. */
function readSoon(place: Element, missing: Unread): void {
  const pause = pauses.get(place) ?? firstPauseMs;
  pauses.set(place, 2 * pause);
  setTimeout(() => {
    if (unread.get(place) === missing && isConnected()) readIfMissing(place, missing);
  }, pause);
}

/** What still says in this place that nobody answered is read by itself, at the latest once the connection is back. */
export function readAgainOnceConnected(place: Element | null, error: unknown, readAgain: ReadAgain): void {
  // The requests themselves need this room: their kind of error is known here by its name alone.
  const isRefused = error instanceof Error && error.name === 'ApiError' && !isConnectionFailure(error);
  if (!place || isRefused) return;
  const missing = { told: place.textContent, readAgain };
  unread.set(place, missing);
  readSoon(place, missing);
  window.addEventListener('varno:catalog-connected', readWhatIsMissing);
}

function offer(place: Element | null, words: Markup, error: unknown, readAgain: ReadAgain): void {
  setHtml(place, words);
  place?.querySelector('[data-read-again]')?.addEventListener('click', () => void read(place, readAgain));
  readAgainOnceConnected(place, error, readAgain);
}

/** In place of a list or a chart. */
export const showUnread = (place: Element | null, title: string, error: unknown, readAgain: ReadAgain): void =>
  offer(place, blank('failed', title, connectionErrorText(error), key), error, readAgain);

/** On a line that says how things stand. */
export const showUnreadLine = (place: Element | null, what: string, error: unknown, readAgain: ReadAgain): void =>
  offer(place, html`${what}：${connectionErrorText(error)} ${key}`, error, readAgain);
