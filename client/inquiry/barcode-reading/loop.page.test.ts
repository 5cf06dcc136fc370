/*
 * Runs the scanning loop in a real page, with a canvas stream as the camera and drawn labels as
 * the products. Each test aims, prepares the reading and then scans round by round, while the
 * services around the loop are replaced by spies. The generation stands for the open camera:
 * raising it makes the earlier one outdated. A decoder stays on the window once it is loaded, so
 * the order of the tests matters.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { inquiryPaths } from '../../../contract/inquiry';
import { loadOnDemand } from '../../core/on-demand';
import { provide } from '../../core/services';
import { state } from '../../core/state';
import { type DrawnCode, pictureOf } from '../barcode-decoder/drawn-codes-under-test';
import type { ScanOptions } from '../services';
import { scanBarcodeVideoFrame } from './loop';
import { prepareBarcodeReading } from './reading';

// The real loader still runs, except where a test replaces a single call.
vi.mock('../../core/on-demand', { spy: true });

const yerba: DrawnCode = { format: 'ean_13', code: '7793017017545' };
const polenta: DrawnCode = { format: 'ean_13', code: '7793029041132' };
const formats = ['ean_13', 'ean_8'];
const accepted = vi.fn<(code: string) => void>();
const api = vi.fn();
const stopBarcodeScanner = vi.fn();
let generation = 1;

/** A camera that is held before these products, and a scanner that shows what it sees. */
async function aimAt(...products: DrawnCode[]): Promise<void> {
  // As large as the preview, so one page pixel is one pixel of the frame.
  const view = Object.assign(document.createElement('canvas'), { width: 1200, height: 600 });
  const label = pictureOf(products);
  view.getContext('2d')?.drawImage(label, (view.width - label.width) / 2, (view.height - label.height) / 2);
  document.body.innerHTML = `
    <section id="barcodeScannerDialog">
      <div><video id="barcodeScannerVideo" muted style="width:1200px;height:600px"></video></div>
      <i class="barcode-scan-guide" style="position:absolute;inset:0;margin:auto"></i>
      <p id="barcodeScannerStatus"></p>
    </section>`;
  const video = document.querySelector('video');
  if (!video) throw new Error('No preview');
  document.querySelector('i')?.style.setProperty('inset', `${video.offsetTop}px auto auto ${video.offsetLeft}px`);
  // Centres the guide by hand: at 1200 by 600 it becomes 984 by 96, which leaves (1200 - 984) / 2
  // = 108 and (600 - 96) / 2 = 252.
  document.querySelector('i')?.style.setProperty('translate', '108px 252px');
  video.srcObject = view.captureStream();
  await video.play();
}

/** One round of the loop: what follows it belongs to the next. */
async function scan(options: ScanOptions = {}): Promise<void> {
  // A new controller makes each round a session of its own.
  Object.assign(state, { barcodeScanOptions: options, barcodeScanAbort: new AbortController() });
  await scanBarcodeVideoFrame(generation);
  // The loop has already planned its next round, which would otherwise run in the middle of the
  // test. The mark is cleared too, because a round whose camera is outdated leaves it set and the
  // next scan would return at once.
  window.clearTimeout(state.barcodeScanLoopTimer);
  state.barcodeScanDecoding = false;
}

beforeEach(() => {
  provide({
    api,
    stopBarcodeScanner,
    barcodeCameraIsCurrent: (asked) => asked === generation,
    barcodeScannerVisible: (asked) => asked === generation,
    barcodeScanSafetySeconds: () => 0,
    markBarcodeScanTiming: () => {},
    acceptScannedBarcode: async (code) => {
      accepted(code);
      return true;
    },
  });
});
afterEach(() => {
  vi.clearAllMocks();
  Reflect.deleteProperty(window, 'BarcodeDetector');
  Reflect.deleteProperty(window, 'VarnoCameraQr');
  // Without this the next test with the same formats would keep the old detector, since a new one
  // is made only when the formats change.
  Object.assign(state, { barcodeScanFormats: undefined, barcodeDetector: null });
});

// Has to come first, while no decoder is on the window yet. One rejection is enough: the scan
// waits for the load that the preparation began and doesn't start another.
test('without any reader of its own the device asks the server', async () => {
  vi.mocked(loadOnDemand).mockRejectedValueOnce(new Error('offline'));
  api.mockResolvedValue({ found: true, detections: [{ barcode: yerba.code, format: 'EAN13' }] });
  await aimAt(yerba);
  await prepareBarcodeReading(formats);
  await scan();
  expect(accepted.mock.calls).toEqual([[yerba.code]]);
  const [path, { body }] = api.mock.calls[0] ?? [];
  expect(path).toBe(inquiryPaths.decodeFrame);
  expect(body.get('image')).toMatchObject({ type: 'image/jpeg' });
});

test('the product in the guide is taken, and of two products none', async () => {
  await aimAt(yerba);
  await prepareBarcodeReading(formats);
  await scan();
  expect(accepted.mock.calls).toEqual([[yerba.code]]);
  await aimAt(yerba, polenta);
  await scan();
  // Still the one call from the first aim; the picture with both products added none.
  expect(accepted).toHaveBeenCalledOnce();
});

test('who asks for codes gets all of them that he can use, and the scanner closes when he wants no more', async () => {
  const onCodes = vi.fn();
  await aimAt(yerba, polenta);
  await prepareBarcodeReading(formats);
  await scan({ onCodes, validate: (code) => code !== yerba.code, continuous: true });
  // The validation narrows the list of codes, while the frame that goes with it keeps both.
  expect(onCodes).toHaveBeenCalledWith([polenta.code], expect.objectContaining({ codes: [yerba.code, polenta.code] }));
  expect(stopBarcodeScanner).not.toHaveBeenCalled();

  // With nothing usable the callback isn't called and the scanner stays open, although only one
  // result is wanted.
  await scan({ onCodes, validate: () => false, continuous: false });
  expect(onCodes).toHaveBeenCalledOnce();
  expect(stopBarcodeScanner).not.toHaveBeenCalled();
  await scan({ onCodes, continuous: false });
  expect(stopBarcodeScanner).toHaveBeenCalledOnce();
});

test('who films many labels gets each copy with its place, also where one product at a time was read before', async () => {
  await aimAt(yerba, yerba);
  await prepareBarcodeReading(formats);
  await scan();
  const onCodes = vi.fn();
  const options = { onCodes, wholePicture: true, continuous: true };
  // Set before preparing, because the choice of the decoder depends on it: the script reports a
  // second code only if its text differs, so two copies need the compiled one.
  state.barcodeScanOptions = options;
  await prepareBarcodeReading(formats);
  await scan(options);
  const [codes, { detections, frameWidth }] = onCodes.mock.calls[0] ?? [];
  const corners = detections.map(({ cornerPoints }: { cornerPoints: unknown[] }) => cornerPoints.length);
  // The width stays 1200, as a whole picture is shrunk only above 1920.
  expect([codes, corners, frameWidth]).toEqual([[yerba.code, yerba.code], [4, 4], 1200]);
});

test('a platform reader that has failed once is not asked again, and ours goes on with the same picture', async () => {
  const detect = vi.fn().mockRejectedValue(new Error('Barcode detection service unavailable.'));
  window.BarcodeDetector = class {
    detect = detect;
  };
  await aimAt(yerba);
  await prepareBarcodeReading(formats);
  await scan();
  await prepareBarcodeReading(formats);
  await scan();
  // After the failure the detector is gone, and preparing the same formats again doesn't make
  // another.
  expect(detect).toHaveBeenCalledOnce();
  expect(accepted.mock.calls).toEqual([[yerba.code], [yerba.code]]);
});

test('QR codes are read from the next picture on after they were allowed', async () => {
  const asked: (readonly string[])[] = [];
  window.BarcodeDetector = class {
    constructor(options: { formats: readonly string[] }) {
      asked.push(options.formats);
    }
    detect = async () => [];
  };
  let isAllowed = false;
  window.VarnoCameraQr = {
    enabled: () => isAllowed,
    formats: (given) => (isAllowed ? [...new Set([...given, 'qr_code'])] : given),
    prepare: async (frame) => frame,
    guideSize: (_width, _height, _target, size) => size,
  };
  await aimAt();
  // A list of its own: the one used above is remembered as failed, and no platform detector would
  // be made for it.
  await prepareBarcodeReading(['ean_13']);
  await scan();
  isAllowed = true;
  await scan();
  await scan();
  // The third scan adds qr_code to a list that has it already; the joined formats stay the same,
  // so the detector is kept.
  expect(asked).toEqual([['ean_13'], ['ean_13', 'qr_code']]);
});

test('what an earlier camera saw is dropped', async () => {
  await aimAt(yerba);
  await prepareBarcodeReading(formats);
  const scanning = scan();
  // The round has started with the old number and is waiting by now, so its result arrives for a
  // camera that is no longer current.
  generation += 1;
  await scanning;
  expect(accepted).not.toHaveBeenCalled();
});

test('a picture that can’t be used is said until the next one has been read', async () => {
  // A failure of the callback is treated like a failed reading: the message appears and the loop
  // goes on.
  const onCodes = vi.fn().mockRejectedValueOnce(new Error('no answer'));
  await aimAt(yerba);
  await prepareBarcodeReading(formats);
  await scan({ onCodes });
  const status = document.querySelector('#barcodeScannerStatus');
  expect(status?.textContent).toContain('正在继续扫描');
  await scan({ onCodes });
  expect(onCodes).toHaveBeenCalledTimes(2);
  expect(status?.textContent).toBe('');
});
