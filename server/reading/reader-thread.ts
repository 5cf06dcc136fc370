import { parentPort } from 'node:worker_threads';
import BetterSqlite3, { type Database } from 'better-sqlite3';
import { keepStatements } from '../database/files/kept-statements';
import { refusalFor } from '../requests/errors';
import { openWithoutCosts } from '../store/without-costs';
import { questions } from './questions';
import type { AskedQuestion, AskedStore, ThreadMessage, ThreadOrder } from './readers';

const stores = new Map<string, Database>();

function storeOf({ path, withoutCosts = false }: AskedStore): Database {
  const key = `${withoutCosts} ${path}`;
  const known = stores.get(key);
  if (known) return known;
  const store = withoutCosts
    ? openWithoutCosts(storeOf({ path }))
    : keepStatements(new BetterSqlite3(path, { readonly: true, fileMustExist: true }));
  stores.set(key, store);
  return store;
}

function answerTo({ name, input, ...asked }: AskedQuestion): ThreadMessage {
  try {
    const store = storeOf(asked);
    const question: (db: Database, ...given: never) => unknown = questions[name];
    // One transaction: the sums of a report agree with its lines although the tills go on selling.
    return { answer: store.transaction(() => question(store, ...(input as never)))() };
  } catch (error) {
    const refusal = refusalFor(error);
    if (refusal) return { refusal: { status: refusal.status, reply: refusal.reply } };
    // Errors of the database lose their text on the way.
    return { failure: error instanceof Error ? (error.stack ?? error.message) : String(error) };
  }
}

const tell = (message: ThreadMessage): void => parentPort?.postMessage(message, handedOver(message));

/** Long answers change hands as they are: the main thread would have to copy them. Short ones share their memory with others. */
function handedOver(message: ThreadMessage): ArrayBuffer[] {
  const answer = typeof message === 'object' && 'answer' in message ? message.answer : undefined;
  const isAlone =
    answer instanceof Uint8Array && answer.length > Buffer.poolSize && answer.length === answer.buffer.byteLength;
  return isAlone && answer.buffer instanceof ArrayBuffer ? [answer.buffer] : [];
}

/** Its file is about to be exchanged. Who has asked hears of it by the end of his port. */
function letGoOf(path: string): void {
  for (const [key, store] of stores) {
    if (store.name !== path) continue;
    store.close();
    stores.delete(key);
  }
}

parentPort?.on('message', (order: ThreadOrder) => {
  if ('name' in order) return tell(answerTo(order));
  letGoOf(order.letGoOf);
  order.done.close();
});
tell('ready');
