import { mkdirSync, writeFileSync } from 'node:fs';
import { dirname } from 'node:path';
import { barsOf } from '../client/inquiry/barcode-decoder/drawn-codes-under-test.ts';

const width = 1280;
const height = 720;
const stripWidth = 3;
const label = { height: 200, margin: 40 };

/** One frame without colours: a white label with an EAN-13 in the middle, or nothing but the shelf. */
function frameOf(barcode: string | null): Buffer {
  const brightness = Buffer.alloc(width * height, 120);
  const bars = barcode ? barsOf.ean_13(barcode) : '';
  const labelWidth = bars.length * stripWidth + 2 * label.margin;
  const left = Math.floor((width - labelWidth) / 2);
  for (let y = (height - label.height) / 2; barcode && y < (height + label.height) / 2; y += 1) {
    brightness.fill(235, y * width + left, y * width + left + labelWidth);
    for (const { index } of bars.matchAll(/1/g)) {
      const bar = y * width + left + label.margin + index * stripWidth;
      brightness.fill(16, bar, bar + stripWidth);
    }
  }
  return Buffer.concat([Buffer.from('FRAME\n'), brightness, Buffer.alloc((width * height) / 2, 128)]);
}

/**
 * What Chromium's camera sees, over and over: each product for a second, null for an empty shelf. Start the browser with
 * `cameraArguments(file)`.
 */
export function writeCameraVideo(file: string, barcodes: readonly (string | null)[]): void {
  const framesASecond = 5;
  const head = Buffer.from(`YUV4MPEG2 W${width} H${height} F${framesASecond}:1 Ip A1:1 C420\n`);
  const frames = barcodes.flatMap((barcode) => Array<Buffer>(framesASecond).fill(frameOf(barcode)));
  mkdirSync(dirname(file), { recursive: true });
  writeFileSync(file, Buffer.concat([head, ...frames]));
}

export const cameraArguments = (file: string): string[] => [
  '--use-fake-device-for-media-stream',
  '--use-fake-ui-for-media-stream',
  `--use-file-for-fake-video-capture=${file}`,
];
