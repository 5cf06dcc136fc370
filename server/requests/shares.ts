import type { ServerResponse } from 'node:http';
import { finished } from 'node:stream';
import type { FastifyInstance } from 'fastify';
import type { Sender } from './turns';

/**
 * What one device has in the server's memory: what it sends, and each answer until it is read. Whoever goes beyond this waits
 * for himself; what a till on a bad line has is a tenth of it.
 */
const mostBytes = 16 * 1024 * 1024;
/** Besides what it sends. */
const bytesOfRequest = 4096;
/** As many threads answer. More would only be done sooner than they can be read. */
const mostQuestions = 4;

type Begin = () => void;

declare module 'fastify' {
  interface FastifyRequest {
    /** Its sender's. */
    share: Share;
  }
}

/** What isn't sent in pieces lies in memory until it is read. */
export function countAnswers(app: FastifyInstance): void {
  app.addHook('onSend', async ({ share }, { raw }, answer) => {
    if (typeof answer === 'string' || Buffer.isBuffer(answer)) share.hold(answer.length, raw);
  });
}

const shares = new Map<string, Share>();

export function shareOf({ account, device }: Sender): Share {
  const key = `${account} ${device}`;
  const share = shares.get(key) ?? new Share(() => shares.delete(key));
  shares.set(key, share);
  return share;
}

export class Share {
  private readonly held = new Map<ServerResponse, number>();
  private bytes = 0;
  private questions = 0;
  private readonly requests: Begin[] = [];
  private readonly asked: Begin[] = [];

  constructor(private readonly becomeFree: () => void) {}

  /** Calls back once there is room for a request with so long a body. */
  enter(bytes: number, answer: ServerResponse, begin: Begin): void {
    this.requests.push(() => {
      this.held.set(answer, 0);
      this.hold(bytesOfRequest + bytes, answer);
      finished(answer, () => this.release(answer));
      begin();
    });
    this.goOn();
  }

  /** Until the answer is read, or its reader has gone. */
  hold(bytes: number, answer: ServerResponse): void {
    const before = this.held.get(answer);
    if (before === undefined) return;
    this.held.set(answer, before + bytes);
    this.bytes += bytes;
  }

  private release(answer: ServerResponse): void {
    this.bytes -= this.held.get(answer) ?? 0;
    this.held.delete(answer);
    this.goOn();
  }

  /** Asks, once there is room, for what may become a long answer. */
  async ask<Answer>(question: () => Promise<Answer>): Promise<Answer> {
    await new Promise<void>((begin) => {
      this.asked.push(begin);
      this.goOn();
    });
    try {
      return await question();
    } finally {
      // By then the answer is on its way, and counts.
      setImmediate(() => {
        this.questions -= 1;
        this.goOn();
      });
    }
  }

  private goOn(): void {
    while (this.bytes < mostBytes && this.requests.length > 0) this.requests.shift()?.();
    while (this.bytes < mostBytes && this.questions < mostQuestions && this.asked.length > 0) {
      this.questions += 1;
      this.asked.shift()?.();
    }
    if (this.held.size === 0 && this.questions === 0) this.becomeFree();
  }
}
