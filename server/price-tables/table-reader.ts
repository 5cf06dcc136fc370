import { once } from 'node:events';
import type { Worker } from 'node:worker_threads';
import { startThread } from '../reading/start-thread';
import { invalidInput, Refusal } from '../requests/errors';
import type { TableFile, TableMessage } from './table-thread';

const longestMs = 20_000;
const memory = { maxOldGenerationSizeMb: 700 };

/** Reads people's files, each in a thread that ends with it: one that takes all memory or all day harms nobody. */
export class TableReader {
  private thread: Worker | undefined;
  private last: Promise<unknown> = Promise.resolve();

  /** One after the other. A `PriceTable` as JSON. */
  read(file: TableFile): Promise<Uint8Array> {
    const table = this.last.then(() => this.readInThread(file));
    this.last = table.catch(() => undefined);
    return table;
  }

  async close(): Promise<void> {
    await this.thread?.terminate();
  }

  private async readInThread(file: TableFile): Promise<Uint8Array> {
    const thread = startThread(new URL('./table-thread.ts', import.meta.url), file, memory);
    this.thread = thread;
    try {
      const [message]: TableMessage[] = await once(thread, 'message', { signal: AbortSignal.timeout(longestMs) });
      if (message && typeof message === 'object' && 'table' in message) return message.table;
      if (message && typeof message === 'object') throw new Refusal(message.refusal.status, message.refusal.reply);
      throw unreadable();
    } catch (error) {
      throw error instanceof Refusal ? error : unreadable();
    } finally {
      await thread.terminate();
    }
  }
}

const unreadable = (): Refusal => invalidInput('读不了这个文件。请用 Excel 打开它，另存为 .xlsx 后再上传。', 'file');
