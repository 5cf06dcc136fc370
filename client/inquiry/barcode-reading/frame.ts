import { $ } from '../../core/dom';
import { isWindowsProductClient } from '../../core/host/mode';
import { state } from '../../core/state';
import { type Area, frameAreaUnder, guideSize, pictureSize, withMargin } from './frame-area';

const preview = (): HTMLVideoElement | null => $<HTMLVideoElement>('#barcodeScannerVideo');
/** Many codes at once: see `ScanOptions`. */
export const readsWholePicture = (): boolean => state.barcodeScanOptions?.wholePicture === true;

const guide = (): HTMLElement | null => $('.barcode-scan-guide');

/** The guide shows what is read, and grows where QR codes are. */
function layoutBarcodeScanGuide(): void {
  const video = preview();
  const strip = guide();
  if (!video?.videoWidth || !strip) return;
  const { width, height } = video.getBoundingClientRect();
  const flat = guideSize({ width, height });
  const size = window.VarnoCameraQr?.guideSize(width, height, state.barcodeScanTarget ?? 'inquiry', flat) ?? flat;
  Object.assign(strip.style, { width: `${size.width}px`, height: `${size.height}px` });
}

/** What is to be read, in the frame's own pixels. */
function wantedArea(video: HTMLVideoElement): Area {
  const frame = { width: video.videoWidth, height: video.videoHeight };
  if (readsWholePicture()) return { left: 0, top: 0, ...frame };
  const shown = video.getBoundingClientRect();
  // Nobody aims a desk's camera: the product is held before it.
  const wanted = isWindowsProductClient() ? withMargin(shown) : (guide()?.getBoundingClientRect() ?? shown);
  return frameAreaUnder(wanted, shown, frame);
}

/** Draws what is to be read of the camera's present frame, always onto the same sheet. */
export function barcodeFrameCanvas(): HTMLCanvasElement {
  layoutBarcodeScanGuide();
  state.barcodeFrameCanvasElement ??= document.createElement('canvas');
  const sheet = state.barcodeFrameCanvasElement;
  const video = preview();
  if (!video) return sheet;
  const area = wantedArea(video);
  const { width, height } = Object.assign(sheet, pictureSize(area, readsWholePicture() ? 1920 : undefined));
  const brush = sheet.getContext('2d', { alpha: false, willReadFrequently: true });
  brush?.drawImage(video, area.left, area.top, area.width, area.height, 0, 0, width, height);
  return sheet;
}
