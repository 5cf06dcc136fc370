import { createHash, randomUUID } from 'node:crypto';
import { createWriteStream, existsSync, renameSync, rmSync } from 'node:fs';
import { mkdir, rm, statfs } from 'node:fs/promises';
import { join } from 'node:path';
import type { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import type { FeedbackLookup, FeedbackReceipt } from '../../contract/release';
import type { Id, Uuid } from '../../contract/values';
import type { Account } from '../core/accounts';
import { Attempts } from '../core/attempts';
import { SentFileReader } from '../reading/sent-files';
import { notReady, Refusal, tooOften } from '../requests/errors';
import { type SentFeedback, sentBody } from './sent-feedback';

const day = 86_400_000;
const mostADay = 20;
/** The disk is the shops': what they sell must find room on it, however much others have to say. */
const freeForShops = 2 * 1024 ** 3;

/**
 * What people report, each in a folder of its own that only the operator reads. It comes there whole, by one renaming,
 * under a name that follows from its sender and request: what is sent again finds itself.
 */
export class FeedbackInbox {
  private readonly arrivals: string;
  private readonly kept = new Attempts({ allowed: mostADay, withinMs: day });
  private readonly reader = new SentFileReader<SentFeedback>(new URL('./unpacking-thread.ts', import.meta.url), () =>
    notReady('服务器正忙，反馈还没有保存。'),
  );

  constructor(
    private readonly folder: string,
    private readonly now: () => number,
  ) {
    this.arrivals = join(folder, 'arriving');
    // Cut off when the server last ended
    rmSync(this.arrivals, { recursive: true, force: true });
  }

  async receive(sender: Account, body: Readable, largest: number): Promise<FeedbackReceipt> {
    const { id, username, user_number } = sender;
    const place = join(this.arrivals, randomUUID());
    try {
      const requestId = await this.reader.read(id, async () => {
        await mkdir(place, { recursive: true });
        await this.refuseFullDisk();
        await pipeline(body, upTo(largest), createWriteStream(join(place, sentBody))).catch((error: unknown) => {
          throw isCutOff(error) ? notReady('上传中断了，反馈没有收到。') : error;
        });
        const received_at = new Date(this.now()).toISOString();
        return { place, about: { received_at, account: { id, username, user_number } } };
      });
      return this.keep(place, id, Buffer.from(requestId).toString());
    } finally {
      await rm(place, { recursive: true, force: true });
    }
  }

  find(accountId: Id, requestId: Uuid): FeedbackLookup {
    const id = feedbackId(accountId, requestId);
    return existsSync(join(this.folder, id)) ? { found: true, id, status: 'received' } : { found: false };
  }

  async close(): Promise<void> {
    await this.reader.close();
  }

  /** All at once, so that of two that are the same only one is kept and counted. */
  private keep(place: string, accountId: Id, requestId: Uuid): FeedbackReceipt {
    const id = feedbackId(accountId, requestId);
    if (!existsSync(join(this.folder, id))) {
      if (!this.kept.begin(accountId, this.now())) throw tooOften('今天提交的反馈太多了，请明天再试');
      renameSync(place, join(this.folder, id));
    }
    return { id, status: 'received' };
  }

  private async refuseFullDisk(): Promise<void> {
    const { bavail, bsize } = await statfs(this.arrivals);
    if (bavail * bsize < freeForShops) throw new Refusal(507, { detail: '服务器的空间不足，暂时不能接收反馈。' });
  }
}

/** Short enough to be read out on the phone. */
const feedbackId = (accountId: Id, requestId: Uuid): Id =>
  createHash('sha256').update(`${accountId} ${requestId}`).digest('hex').slice(0, 12).toUpperCase();

/** The sender's line broke: nobody hears the answer, and it's no fault of ours for the log. */
const isCutOff = (error: unknown): boolean =>
  error instanceof Error && 'code' in error && /^(ECONNRESET|ERR_STREAM_PREMATURE_CLOSE)$/.test(String(error.code));

/** A body that doesn't say how long it is may have no end. */
function upTo(largest: number): (body: AsyncIterable<Buffer>) => AsyncGenerator<Buffer> {
  return async function* (body) {
    let length = 0;
    for await (const part of body) {
      length += part.length;
      if (length > largest) throw new Error('The feedback is longer than any can be.');
      yield part;
    }
  };
}
