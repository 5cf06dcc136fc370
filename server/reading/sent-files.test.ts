/*
 * Checks how a SentFileReader shares out its places: an upload that has not arrived yet holds one
 * of its sender's places, but no turn at reading. A plain text is sent as a picture, so the
 * refusal that says so proves that a file got as far as its thread.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import type { SentPicture } from '../account/pictures/picture-thread';
import { invalidInput } from '../requests/errors';
import { SentFileReader } from './sent-files';

test('whoever sends slowly keeps nobody else from being read, and his next file isn’t even received', async () => {
  const reader = new SentFileReader<SentPicture>(
    new URL('../account/pictures/picture-thread.ts', import.meta.url),
    () => invalidInput('unreadable'),
  );
  onTestFinished(() => reader.close());
  const text: SentPicture = { content: Buffer.from('Lista de precios'), use: 'avatar' };
  const cutOff = new AbortController();
  const slow = new Promise<SentPicture>((_, reject) => {
    cutOff.signal.addEventListener('abort', () => reject(new Error('cut off')));
  });
  // Three is the most that one sender may have under way. `allSettled` also takes their later
  // rejections, so none stays unhandled.
  const uploads = Promise.allSettled([1, 2, 3].map(() => reader.read('lin', () => slow)));
  const receive = vi.fn(async () => text);
  await expect(reader.read('lin', receive)).rejects.toMatchObject({ status: 503 });
  expect(receive).not.toHaveBeenCalled();
  // The callback's refusal has status 400 too; only the detail tells them apart.
  const read = { status: 400, reply: { detail: expect.stringContaining('不是图片') } };
  await expect(reader.read('carlos', receive)).rejects.toMatchObject(read);

  // Each failed upload gives its place back in `finally`, which must have happened before 'lin'
  // tries again.
  cutOff.abort();
  await uploads;
  await expect(reader.read('lin', receive)).rejects.toMatchObject(read);
});
