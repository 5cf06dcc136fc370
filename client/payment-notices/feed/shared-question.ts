import { changesWait, type MPChanges, paymentNoticePaths } from '../../../contract/payment-notices';
import { currentScope } from '../console-state/place';
import { askPayments } from '../console-state/requests';

/**
 * A question for changes is held open for many seconds, and a browser opens six connections to a server for all of its
 * windows. Therefore one window asks at a time, and tells the others how far the payments go.
 */

interface Position {
  readonly scope: string;
  readonly cursor: number;
}

/** Longer than the server holds a question: the line is dead. */
const longestAnswerMs = (changesWait + 10) * 1000;
/** Pages without encryption have no locks. They ask without being held, so that no connection stays taken. */
const pauseWithoutLocksMs = 1000;

let channel: BroadcastChannel | null = null;
/** What another window has told last. This one may have been reading the payments just then. */
let heard: Position | null = null;
const listeners = new Set<() => void>();

function openChannel(): BroadcastChannel {
  if (channel) return channel;
  channel = new BroadcastChannel('varno-payment-changes');
  channel.addEventListener('message', ({ data }: MessageEvent<Position>) => {
    heard = data;
    for (const listener of [...listeners]) listener();
  });
  return channel;
}

/** Believed once: a server that begins anew counts from the beginning. */
function takeNews(scope: string, after: number): MPChanges | null {
  if (heard?.scope !== scope || heard.cursor <= after) return null;
  const { cursor } = heard;
  heard = null;
  return { changed: true, cursor, syncing: false };
}

/** Settles when something is newer than `after`, or when it is time to ask again. */
export async function askForChanges(after: number, signal: AbortSignal): Promise<MPChanges> {
  const own = new AbortController();
  const end = (): void => own.abort();
  signal.addEventListener('abort', end);
  if (signal.aborted) end();
  try {
    return await (navigator.locks ? askInTurn(after, own) : askUnheld(after, own));
  } finally {
    signal.removeEventListener('abort', end);
    // Whoever was told by another window needn't wait for its turn any more.
    end();
  }
}

function askInTurn(after: number, own: AbortController): Promise<MPChanges> {
  const { signal } = own;
  const scope = currentScope();
  const windows = openChannel();
  const tell = (cursor: number): void => windows.postMessage({ scope, cursor } satisfies Position);
  return new Promise((resolve, reject) => {
    const listen = (): void => {
      const news = takeNews(scope, after);
      if (news) resolve(news);
    };
    listeners.add(listen);
    signal.addEventListener('abort', () => listeners.delete(listen));
    listen();
    const asked = navigator.locks.request(`varno-payment-changes:${scope}`, { signal }, async () => {
      // One that read the payments a moment earlier would wait behind this question for what it has missed.
      tell(after);
      const changes = await ask(after, changesWait, own);
      tell(changes.cursor);
      return changes;
    });
    asked.then(resolve, reject);
  });
}

async function askUnheld(after: number, own: AbortController): Promise<MPChanges> {
  await new Promise((resolve) => setTimeout(resolve, pauseWithoutLocksMs));
  return ask(after, 0, own);
}

async function ask(after: number, wait: number, own: AbortController): Promise<MPChanges> {
  const query = new URLSearchParams({ after: String(after), wait: String(wait) });
  const timer = setTimeout(() => own.abort(), longestAnswerMs);
  try {
    const marks = { signal: own.signal, heldOpen: true, transientRetry: false };
    return await askPayments(`${paymentNoticePaths.changes}?${query}`, marks);
  } finally {
    clearTimeout(timer);
  }
}
