import { once } from 'node:events';
import { MessageChannel, type Worker } from 'node:worker_threads';
import type { FrameDecodeReply } from '../../contract/inquiry';
import { startThread } from '../reading/start-thread';
import { invalidInput } from '../requests/errors';
import { jpegPixels } from '../requests/jpeg-pixels';
import type { FrameQuestion } from './frame-thread';

/** The scanner's pictures are 1280 pixels wide at most. */
const ofScanner = 1280 * 1280;

/** Reads the barcodes in pictures, in a thread that begins with the first one: few devices need it. */
export class FrameReader {
  private thread: Worker | undefined;

  constructor(private readonly mostPixels = ofScanner) {}

  async codesIn(jpeg: Buffer): Promise<FrameDecodeReply['detections']> {
    const pixels = jpegPixels(jpeg);
    if (pixels === 0 || pixels > this.mostPixels) throw invalidInput('请提交不超过1280像素宽的JPEG图片。', 'image');
    const { port1: answers, port2: port } = new MessageChannel();
    this.running().postMessage({ jpeg, port } satisfies FrameQuestion, [port]);
    try {
      const answer = once(answers, 'message');
      // It closes with the thread.
      const end = once(answers, 'close').then(() => Promise.reject(new Error('The picture could not be read.')));
      const [detections] = await Promise.race([answer, end]);
      return detections;
    } finally {
      answers.close();
    }
  }

  async close(): Promise<void> {
    await this.thread?.terminate();
  }

  private running(): Worker {
    if (this.thread) return this.thread;
    const thread = startThread(new URL('./frame-thread.ts', import.meta.url));
    thread.on('error', () => {
      this.thread = undefined;
    });
    this.thread = thread;
    return thread;
  }
}
