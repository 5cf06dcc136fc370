import { $ } from '../../core/dom';
import { isWindowsProductClient } from '../../core/host/mode';
import { state } from '../../core/state';
import { frameAreaUnder, guideSize, pictureSize, withMargin } from './frame-area';

const preview = (): HTMLVideoElement | null => $<HTMLVideoElement>('#barcodeScannerVideo');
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

/** Draws what is to be read of the camera's present frame, always onto the same sheet. */
export function barcodeFrameCanvas(): HTMLCanvasElement {
  layoutBarcodeScanGuide();
  state.barcodeFrameCanvasElement ??= document.createElement('canvas');
  const sheet = state.barcodeFrameCanvasElement;
  const video = preview();
  if (!video) return sheet;
  const shown = video.getBoundingClientRect();
  // Nobody aims a desk's camera: the product is held before it.
  const wanted = isWindowsProductClient() ? withMargin(shown) : (guide()?.getBoundingClientRect() ?? shown);
  const area = frameAreaUnder(wanted, shown, { width: video.videoWidth, height: video.videoHeight });
  const { width, height } = Object.assign(sheet, pictureSize(area));
  const brush = sheet.getContext('2d', { alpha: false, willReadFrequently: true });
  brush?.drawImage(video, area.left, area.top, area.width, area.height, 0, 0, width, height);
  return sheet;
}
