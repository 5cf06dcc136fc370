import { type FrameDecodeReply, inquiryPaths } from '../../../contract/inquiry';
import { isAndroidApp } from '../../core/host/mode';
import { loadOnDemand } from '../../core/on-demand';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { barcodeFrameCanvas, readsWholePicture } from './frame';
import { mount } from './lens-hint';
import type { BarcodeDetection, LocalBarcodeDecoder, PlatformBarcodeDetector, ScanFrame } from './services';

/** Formats for which the platform's reader has failed once. */
let failedFormats: string | undefined;

/** The platform reads faster than we do, but for the phone app: there our own reader is the better one. */
function platformDetector(formats: string): PlatformBarcodeDetector | null {
  if (isAndroidApp() || !window.BarcodeDetector || formats === failedFormats) return null;
  try {
    return new window.BarcodeDetector({ formats: formats.split(',') });
  } catch {
    return null;
  }
}

function useFormats(formats: readonly string[]): void {
  const joined = formats.join(',');
  if (joined === state.barcodeScanFormats) return;
  state.barcodeScanFormats = joined;
  state.barcodeDetector = platformDetector(joined);
}

/** The script, which is small, reads one product at a time and can't tell where its code ends. */
const needsCompiled = (): boolean => isAndroidApp() || readsWholePicture();

function presentDecoder(): LocalBarcodeDecoder | undefined {
  const decoder = window.VarnoLocalBarcodeDecoder;
  return needsCompiled() && decoder?.engine !== 'compiled' ? undefined : decoder;
}

let loading: { readonly name: string; readonly done: Promise<unknown> } = { name: '', done: Promise.resolve() };

/** Undefined when it can't be loaded; the next scanner tries again. */
async function localBarcodeDecoder(): Promise<LocalBarcodeDecoder | undefined> {
  const name = needsCompiled() ? 'compiled-barcode-decoder' : 'script-barcode-decoder';
  if (!presentDecoder() && loading.name !== name) {
    // The one that was asked for last has to come last.
    loading = { name, done: loading.done.then(() => loadOnDemand(name)).catch(() => {}) };
  }
  await loading.done;
  return presentDecoder();
}

/** Doesn't wait for the reader: the camera needs longer. */
export async function prepareBarcodeReading(formats: readonly string[]): Promise<void> {
  window.VarnoBarcodeScanHint ??= mount();
  useFormats(formats);
  if (!presentDecoder()) loading = { ...loading, name: '' };
  if (!state.barcodeDetector) void localBarcodeDecoder();
}

/** The setting for QR codes may change while the scanner is open. */
function followQrSetting(): void {
  const formats = (state.barcodeScanFormats ?? '').split(',');
  useFormats(window.VarnoCameraQr?.formats(formats, state.barcodeScanTarget ?? 'inquiry') ?? formats);
}

export async function decodeBarcodeFrame(generation: number): Promise<ScanFrame | undefined> {
  followQrSetting();
  const picture = barcodeFrameCanvas();
  const { width: frameWidth, height: frameHeight } = picture;
  const detections = await detectionsIn(picture, generation);
  if (!detections || !services.barcodeCameraIsCurrent(generation)) return undefined;
  const codes = detections.map(({ rawValue, barcode }) => rawValue || barcode || '');
  return { detections, frameWidth, frameHeight, codes };
}

async function detectionsIn(
  picture: HTMLCanvasElement,
  generation: number,
): Promise<readonly BarcodeDetection[] | undefined> {
  if (state.barcodeDetector) {
    try {
      return await state.barcodeDetector.detect(picture);
    } catch {
      if (!services.barcodeCameraIsCurrent(generation)) return undefined;
      failedFormats = state.barcodeScanFormats;
      state.barcodeDetector = null;
    }
  }
  const decoder = await localBarcodeDecoder();
  if (!decoder && readsWholePicture()) throw new Error('The reader could not be loaded.');
  if (!decoder) return detectionsOfServer(picture, generation);
  const formats = (state.barcodeScanFormats ?? '').split(',');
  return decoder.decode(picture, formats, { geometry: true, includeFormat: true });
}

async function detectionsOfServer(
  picture: HTMLCanvasElement,
  generation: number,
): Promise<readonly BarcodeDetection[] | undefined> {
  const image = await new Promise<Blob | null>((done) => picture.toBlob(done, 'image/jpeg', 0.85));
  if (!image || !services.barcodeCameraIsCurrent(generation)) return undefined;
  const body = new FormData();
  body.set('image', image, 'frame.jpg');
  const { signal } = state.barcodeScanAbort ?? {};
  const request = { method: 'POST', body, signal, changesNothing: true };
  const reply = await services.api<FrameDecodeReply>(inquiryPaths.decodeFrame, request);
  return reply.detections;
}
