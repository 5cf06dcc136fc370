import type { FrameDecodeReply } from '../../contract/inquiry';
import type { Id } from '../../contract/values';
import { KeptThreads, TooMuch } from '../reading/kept-threads';
import { invalidInput, notReady } from '../requests/errors';
import { hasFewSteps, jpegPixels } from '../requests/jpeg-pixels';

type Detections = FrameDecodeReply['detections'];

/** The scanner's pictures are 1280 pixels wide at most. */
const ofScanner = 1280 * 1280;
/** A picture takes a tenth of a second; the first one also waits for its thread. */
const longestMs = 8000;
/** Of one account: some phones scan under the same name, and what waits lies in memory. */
const mostWaiting = 16;

const threads = new KeptThreads<Buffer, Detections>(new URL('./frame-thread.ts', import.meta.url), {
  threads: 3,
  ofOne: 2,
  memory: { maxOldGenerationSizeMb: 200 },
});

/** The barcodes in somebody's picture. */
export async function codesIn(asker: Id, jpeg: Buffer, mostPixels = ofScanner): Promise<Detections> {
  const pixels = jpegPixels(jpeg);
  if (pixels === 0 || pixels > mostPixels) throw invalidInput('请提交不超过1280像素宽的JPEG图片。', 'image');
  if (!hasFewSteps(jpeg)) throw invalidInput('这张图片打不开，请重新拍一张。', 'image');
  if (threads.countOf(asker) >= mostWaiting) throw notReady('正在识别的图片较多，请稍后再试。');
  return threads.ask(asker, jpeg, longestMs).catch((error: unknown) => {
    throw error instanceof TooMuch ? invalidInput('这张图片读不出来，请重新拍一张。', 'image') : error;
  });
}
