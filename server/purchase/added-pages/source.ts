import { on } from 'node:events';
import { setImmediate as letOthers } from 'node:timers/promises';
import type { Database } from 'better-sqlite3';
import { FairTurns } from '../../reading/fair-turns';
import { startThread } from '../../reading/start-thread';
import type { ServerSettings } from '../../settings';
import type { PriceSource } from '../runs/crawls';
import type { PageMessage, PageOrder } from './page-thread';
import { findAddedPage } from './records';

/** Longer than one page may take. What a site sends, or a rule asks for, can keep a thread busy for ever. */
const longestSilenceMs = 60_000;
const mostMemoryMb = 400;
/** A shop may have thirty pages, and want them all at six in the morning. */
const turns = new FairTurns({ all: 3, ofOne: 2 });

/** How the prices of a page that the shop has added are read; nothing for other keys. */
export function addedPageSource(
  db: Database,
  supplier: string,
  { localPagesOrigin }: ServerSettings,
): PriceSource | undefined {
  const page = findAddedPage(db, supplier);
  if (!page) return undefined;
  const { name, url, rule } = page;
  const order: PageOrder = { url, rule, localOrigin: localPagesOrigin };
  return { supplier, branch: null, name, read: (signal) => readInTurn(db.name, order, signal) };
}

async function* readInTurn(shop: string, order: PageOrder, signal: AbortSignal): ReturnType<PriceSource['read']> {
  const leave = await turns.enter(shop);
  try {
    signal.throwIfAborted();
    return yield* readInThread(order, signal);
  } finally {
    leave();
  }
}

async function* readInThread(order: PageOrder, signal: AbortSignal): ReturnType<PriceSource['read']> {
  const thread = startThread(new URL('./page-thread.ts', import.meta.url), order, {
    maxOldGenerationSizeMb: mostMemoryMb,
  });
  const silence = new AbortController();
  const timer = setTimeout(() => silence.abort(), longestSilenceMs);
  const either = AbortSignal.any([signal, silence.signal]);
  try {
    for await (const [message] of on(thread, 'message', { signal: either }) as AsyncIterable<[PageMessage]>) {
      timer.refresh();
      if ('outcome' in message) return message.outcome;
      yield message;
      await letOthers();
    }
  } catch (error) {
    if (!silence.signal.aborted) throw error;
  } finally {
    clearTimeout(timer);
    await thread.terminate();
  }
  return { status: 'failed', error: '网页太慢或太复杂，没有读完。请检查网址和采集规则。' };
}
