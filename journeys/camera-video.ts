import { mkdirSync, writeFileSync } from 'node:fs';
import { dirname } from 'node:path';
import { barsOf } from '../client/inquiry/barcode-decoder/drawn-codes-under-test.ts';

const width = 1280;
const height = 720;

interface Label {
  barcode: string;
  /** Of its middle, in pixels. */
  x: number;
  y: number;
  height: number;
  /** Of its thinnest bar. */
  stripWidth: number;
}

/** One frame without colours: white labels with an EAN-13 each, on a shelf. */
function frameOf(labels: readonly Label[]): Buffer {
  const brightness = Buffer.alloc(width * height, 120);
  for (const { barcode, x, y, height: labelHeight, stripWidth } of labels) {
    const bars = barsOf.ean_13(barcode);
    const margin = 13 * stripWidth;
    const labelWidth = bars.length * stripWidth + 2 * margin;
    const left = Math.floor(x - labelWidth / 2);
    for (let row = y - labelHeight / 2; row < y + labelHeight / 2; row += 1) {
      brightness.fill(235, row * width + left, row * width + left + labelWidth);
      for (const { index } of bars.matchAll(/1/g)) {
        const bar = row * width + left + margin + index * stripWidth;
        brightness.fill(16, bar, bar + stripWidth);
      }
    }
  }
  return Buffer.concat([Buffer.from('FRAME\n'), brightness, Buffer.alloc((width * height) / 2, 128)]);
}

const oneLabel = (barcode: string): Label => ({ barcode, x: width / 2, y: height / 2, height: 200, stripWidth: 3 });

/** Four beside each other, in up to four rows. */
const labelsOnTray = (barcodes: readonly string[]): Label[] =>
  barcodes.map((barcode, place) => ({
    barcode,
    x: 160 + 320 * (place % 4),
    y: 90 + 180 * Math.floor(place / 4),
    height: 70,
    stripWidth: 2,
  }));

function writeVideo(file: string, scenes: readonly (readonly Label[])[]): void {
  const framesASecond = 5;
  const head = Buffer.from(`YUV4MPEG2 W${width} H${height} F${framesASecond}:1 Ip A1:1 C420\n`);
  const frames = scenes.flatMap((labels) => Array<Buffer>(framesASecond).fill(frameOf(labels)));
  mkdirSync(dirname(file), { recursive: true });
  writeFileSync(file, Buffer.concat([head, ...frames]));
}

/**
 * What Chromium's camera sees, over and over: each product for a second, null for an empty shelf. Start the browser with
 * `cameraArguments(file)`.
 */
export function writeCameraVideo(file: string, barcodes: readonly (string | null)[]): void {
  writeVideo(
    file,
    barcodes.map((barcode) => (barcode ? [oneLabel(barcode)] : [])),
  );
}

/** The same for whole trays of labels; one without labels is the table between them. */
export function writeTrayVideo(file: string, trays: readonly (readonly string[])[]): void {
  writeVideo(file, trays.map(labelsOnTray));
}

export const cameraArguments = (file: string): string[] => [
  '--use-fake-device-for-media-stream',
  '--use-fake-ui-for-media-stream',
  `--use-file-for-fake-video-capture=${file}`,
];
