/*
 * Drives the published scanner with streams drawn from a canvas instead of a real camera. Each
 * test hands in its own decoder, and `running` counts the streams that still hold a live track,
 * which shows whether the camera was let go. The scanner keeps its state in the module, so each
 * test ends with `stop`.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { later } from '../page-under-test';
import { type DecodedFrame, publishEmployeeScanner } from './scanner';

const streams: MediaStream[] = [];
const running = () => streams.filter((stream) => stream.getTracks().some(({ readyState }) => readyState === 'live'));
const video = document.createElement('video');
const scanner = () => {
  if (!window.VarnoEmployeeScanner) throw new Error('There is no scanner.');
  return window.VarnoEmployeeScanner;
};

beforeEach(() => {
  publishEmployeeScanner();
  streams.length = 0;
  // Without a detector of the browser's own, `read` has to go to the decoder that the test passes.
  vi.stubGlobal('BarcodeDetector', undefined);
  vi.spyOn(navigator.mediaDevices, 'getUserMedia').mockImplementation(async () => {
    const canvas = document.createElement('canvas');
    // A canvas has to have a context before its stream can be captured.
    canvas.getContext('2d')?.fillRect(0, 0, 1, 1);
    const stream = canvas.captureStream();
    streams.push(stream);
    return stream;
  });
  vi.spyOn(video, 'play').mockResolvedValue();
  document.body.replaceChildren(video);
});
afterEach(() => {
  scanner().stop();
  vi.restoreAllMocks();
});

test('the first code ends the scan and lets go of the camera', async () => {
  // The empty picture leads to another one, `7791` ends the scan, and the third stays in the list:
  // hence the length of 1 below.
  const frames: DecodedFrame[] = [{ found: false }, { found: true, barcode: '7791' }, { found: true, barcode: '7792' }];
  const codes: string[] = [];
  await scanner().start(
    video,
    (code) => codes.push(code),
    () => true,
    async () => frames.shift() ?? { found: false },
  );
  expect(video.hidden).toBe(false);
  await vi.waitFor(() => expect(codes).toEqual(['7791']));
  expect([running().length, video.hidden, frames.length]).toEqual([0, true, 1]);
});

test('a code that arrives after the camera was closed, or for another person, counts for nothing', async () => {
  const { promise, answer } = later<DecodedFrame>();
  const decode = vi.fn(() => promise);
  const onCode = vi.fn();
  await scanner().start(video, onCode, () => true, decode);
  await vi.waitFor(() => expect(decode).toHaveBeenCalled());
  // Raises the generation while the decoder is still waiting, so the answer that follows belongs
  // to a scan that is over.
  scanner().stop();
  answer({ found: true, barcode: '7791' });
  // Here the camera is opened, but `isCurrent` says no: its stream is released before the video
  // gets it.
  await scanner().start(video, onCode, () => false, decode);
  expect([onCode.mock.calls.length, running().length]).toEqual([0, 0]);
});

test('of two scans only the second goes on', async () => {
  const [first, second] = [vi.fn(), vi.fn()];
  const decode = async () => ({ found: true, barcode: '7791' });
  // Both begin in the same turn. The second raises the generation before the first has its stream,
  // which is then released on arrival.
  await Promise.all([
    scanner().start(video, first, () => true, decode),
    scanner().start(video, second, () => true, decode),
  ]);
  await vi.waitFor(() => expect(second).toHaveBeenCalledExactlyOnceWith('7791'));
  expect([first.mock.calls.length, running().length]).toEqual([0, 0]);
});

test('a reader of the browser’s own that fails gives way to the server', async () => {
  const detect = vi.fn().mockRejectedValue(new Error('no service'));
  vi.stubGlobal(
    'BarcodeDetector',
    class {
      detect = detect;
    },
  );
  const onCode = vi.fn();
  await scanner().start(
    video,
    onCode,
    () => true,
    async () => ({ found: true, barcode: '7791' }),
  );
  await vi.waitFor(() => expect(onCode).toHaveBeenCalledWith('7791'));
  // One failure is enough: the detector is dropped, and the same reading goes on with the decoder.
  expect(detect).toHaveBeenCalledOnce();
});

test('without any reader the camera stays off', async () => {
  await expect(
    scanner().start(
      video,
      () => {},
      () => true,
    ),
  ).rejects.toThrow('请输入条码');
  // The reader is made before the camera is asked for, so its failure leaves no stream behind.
  expect(streams).toEqual([]);
});
