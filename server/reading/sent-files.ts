import { once } from 'node:events';
import type { Worker } from 'node:worker_threads';
import type { Id } from '../../contract/values';
import { notReady, Refusal } from '../requests/errors';
import { FairTurns } from './fair-turns';
import { startThread } from './start-thread';

const longestMs = 20_000;
const memory = { maxOldGenerationSizeMb: 700 };
/** Files of all kinds: each may take as much memory as it is allowed. */
const turns = new FairTurns({ all: 2, ofOne: 1 });
/** Those that wait lie in memory. */
const mostAtOnce = 16;
/** Nobody takes all places for himself, not even by sending a letter a minute. */
const mostOfOne = 3;

/** What a thread makes of the file that it was given. */
export type FileMessage = { answer: Uint8Array } | { refusal: Pick<Refusal, 'status' | 'reply'> } | 'unreadable';

/** Reads people's files, each in a thread that ends with it: one that takes all memory or all day harms nobody. */
export class SentFileReader<File> {
  private readonly threads = new Set<Worker>();
  private readonly senders: Id[] = [];

  constructor(
    private readonly module: URL,
    private readonly unreadable: () => Refusal,
  ) {}

  /** For each person one after the other. A file is received only once there is room for it. */
  async read(sender: Id, receive: () => Promise<File>): Promise<Uint8Array> {
    const own = this.senders.filter((other) => other === sender);
    if (this.senders.length >= mostAtOnce || own.length >= mostOfOne)
      throw notReady('现在处理的文件较多，请过几分钟再试。');
    this.senders.push(sender);
    try {
      const file = await receive();
      return await turns.take(sender, () => this.readInThread(file));
    } finally {
      this.senders.splice(this.senders.indexOf(sender), 1);
    }
  }

  async close(): Promise<void> {
    await Promise.all([...this.threads].map((thread) => thread.terminate()));
  }

  private async readInThread(file: File): Promise<Uint8Array> {
    const thread = startThread(this.module, file, memory);
    this.threads.add(thread);
    try {
      const [message]: FileMessage[] = await once(thread, 'message', { signal: AbortSignal.timeout(longestMs) });
      if (message && typeof message === 'object' && 'answer' in message) return message.answer;
      if (message && typeof message === 'object') throw new Refusal(message.refusal.status, message.refusal.reply);
      throw this.unreadable();
    } catch (error) {
      throw error instanceof Refusal ? error : this.unreadable();
    } finally {
      await thread.terminate();
      this.threads.delete(thread);
    }
  }
}

/** For the thread: what it answers, or why not. */
export async function fileMessage(read: () => Uint8Array | Promise<Uint8Array>): Promise<FileMessage> {
  try {
    return { answer: await read() };
  } catch (error) {
    if (error instanceof Refusal) return { refusal: { status: error.status, reply: error.reply } };
    // Any file may come, and a reader stumbles over each in its own way.
    return 'unreadable';
  }
}
