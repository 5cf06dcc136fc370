import { on } from 'node:events';
import type { Database } from 'better-sqlite3';
import type { Id } from '../../../contract/values';
import { FairTurns } from '../../reading/fair-turns';
import { startThread } from '../../reading/start-thread';
import type { PdfMessage } from './pdf-thread';
import { fileOf, keepContent, keepFailure, keepProgress } from './records';

const longestMs = 120_000;
const memory = { maxOldGenerationSizeMb: 700 };
/** What a file unpacks to counts as no thread's own: a few kilobytes can take all that the computer has. */
const mostBytes = 1024 ** 3;
const lookEveryMs = 100;

/** Reads price lists in the background, each in a thread that ends with it: one that takes all memory or all day harms nobody. */
export class ListReading {
  private readonly closing = new AbortController();
  /** One at a time: nobody could tell whose memory is whose. */
  private readonly turns = new FairTurns({ all: 1, ofOne: 1 });
  private begun: Promise<void> = Promise.resolve();

  constructor(private readonly most = mostBytes) {}

  /** Those that wait do so in the database: any number of them would fill the memory. */
  begin(sender: Id, db: Database, id: number): void {
    const reading = this.turns
      .take(sender, () => this.read(db, id))
      .catch((error: unknown) => console.error(`Price list ${id}:`, error));
    this.begun = this.begun.then(() => reading);
  }

  /** What is being read ends here, and says so at the next start. */
  async close(): Promise<void> {
    this.closing.abort();
    await this.begun;
  }

  private async read(db: Database, id: number): Promise<void> {
    // Newer lists may have taken its place meanwhile.
    const file = this.closing.signal.aborted ? undefined : fileOf(db, id);
    if (!file) return;
    const thread = startThread(new URL('./pdf-thread.ts', import.meta.url), new Uint8Array(file.content), memory);
    const excess = new AbortController();
    let least = process.memoryUsage.rss();
    const watch = setInterval(() => {
      const present = process.memoryUsage.rss();
      // What others give back meanwhile would hide what this one takes.
      least = Math.min(least, present);
      if (present - least > this.most) excess.abort();
    }, lookEveryMs);
    const signal = AbortSignal.any([this.closing.signal, excess.signal, AbortSignal.timeout(longestMs)]);
    try {
      for await (const [message] of on(thread, 'message', { signal }) as AsyncIterable<[PdfMessage]>) {
        if ('pageCount' in message) keepProgress(db, id, message.pagesRead, message.pageCount);
        else {
          if ('list' in message) keepContent(db, id, message.list);
          else keepFailure(db, id, message.failure);
          break;
        }
      }
    } catch {
      if (!this.closing.signal.aborted)
        keepFailure(db, id, '这份 PDF 太大或太复杂，没有读完。请只留下价格表的页面再导入。');
    } finally {
      clearInterval(watch);
      await thread.terminate();
    }
  }
}
