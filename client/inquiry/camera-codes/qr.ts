/*
 * Decides what QR codes in a camera frame count for and publishes these rules on window. For the
 * targets listed here, prepare reduces a frame to its barcodes, or to one QR code with a product
 * number, or to nothing; formats and guideSize fit the reader and the guide to the setting. Other
 * targets get back what they gave. The setting is read at each call, so a change needs no new
 * publishing.
 */
import { isBarcode } from '../../core/values/barcode';
import type { BarcodeDetection, CameraQr, GuideSize, ScanFrame } from '../barcode-reading/services';
import type { ScanTarget } from '../camera/services';
import { readsQrCodes } from '../qr-setting';

/** Beside barcodes the camera can read QR codes, where they hold nothing but a product's number. */

const format = 'qr_code';
const targets: readonly ScanTarget[] = ['inquiry', 'outage'];
const noProductNumber = '这个二维码里不是商品编号，请扫商品条码。';

/**
 * Readers spell the format differently: "qr_code" and "QRCode" both become QRCODE.
 */
const isQr = ({ format: name }: BarcodeDetection): boolean =>
  (name ?? '').replace(/[^a-z\d]/gi, '').toUpperCase() === 'QRCODE';

const codeOf = ({ rawValue, barcode }: BarcodeDetection): string => rawValue || barcode || '';

/**
 * Detections and codes are replaced together, so that they stay in the same order and number.
 */
const withOnly = (frame: ScanFrame, detections: readonly BarcodeDetection[]): ScanFrame => ({
  ...frame,
  detections,
  codes: detections.map(codeOf),
});

/** Beside a barcode a QR code counts for nothing: it is mostly advertising. */
const prepare: CameraQr['prepare'] = async (frame, { target, panel, signal, isCurrent }) => {
  if (!targets.includes(target)) return frame;
  const barcodes = frame.detections.filter((detection) => !isQr(detection));
  // Comes before the setting is looked at: barcodes are kept whether QR codes are allowed or not.
  if (barcodes.length > 0) return withOnly(frame, barcodes);
  const [first] = frame.detections;
  // Nothing is said in these cases: there was nothing to read, it isn't wanted, or the scanner has
  // moved on.
  if (!first || !readsQrCodes() || signal?.aborted || !isCurrent()) return withOnly(frame, []);
  // A set, so one number seen twice in the frame still counts as one; two different numbers leave
  // open which is meant and are refused.
  const codes = new Set(frame.detections.map(codeOf));
  if (codes.size === 1 && isBarcode(codeOf(first))) return withOnly(frame, [first]);
  panel?.querySelector('#barcodeScannerStatus')?.replaceChildren(noProductNumber);
  return withOnly(frame, []);
};

/** A QR code is square, a barcode's guide is a strip. */
function guideSize(width: number, height: number, target: ScanTarget, guide: GuideSize): GuideSize {
  if (!targets.includes(target) || !readsQrCodes()) return guide;
  // The square has to fit both ways: 400 by 800 gives min(328, 560), a side of 328.
  const side = Math.min(width * 0.82, height * 0.7);
  return { width: side, height: side };
}

function formats(given: readonly string[], target: ScanTarget): readonly string[] {
  if (!targets.includes(target)) return given;
  // Taken out first and put back at the end, so the format is never listed twice.
  const others = given.filter((name) => name !== format);
  return readsQrCodes() ? [...others, format] : others;
}

export function publishCameraQr(): void {
  window.VarnoCameraQr = { enabled: readsQrCodes, formats, prepare, guideSize };
}
