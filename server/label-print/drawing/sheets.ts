/*
 * Composes a sheet from packed pictures with eight dots to a byte. The sheet starts out white,
 * each label's corner is converted from millimetres to dots, and its rows are then laid down byte
 * by byte. Ink only clears bits, so labels that share a byte of the sheet don't erase each other.
 */
import { bytesInRow, type Dots } from '../../../client/label-print/drawing/dots';
import { type PaperSize, placesOnPaper } from '../../../client/label-print/drawing/on-paper';
import { dotsOf, type Resolution } from '../../../client/label-print/drawing/pen';
import type { LabelLayout } from '../../../contract/label-layout';

/** Puts labels on a sheet, each on its place; places that are left over stay white. */
export function sheetOf(labels: readonly Dots[], paper: PaperSize, layout: LabelLayout, resolution: Resolution): Dots {
  const width = dotsOf(paper.width_mm, resolution);
  const height = dotsOf(paper.height_mm, resolution);
  const sheet: Dots = { width, height, bits: new Uint8Array(bytesInRow(width) * height).fill(0xff) };
  const places = placesOnPaper(paper, layout);
  for (const [index, label] of labels.entries()) {
    const { x_mm = 0, y_mm = 0 } = places[index] ?? {};
    // Two roundings may bring a label a dot beyond the edge.
    const x = Math.max(0, Math.min(dotsOf(x_mm, resolution), width - label.width));
    const y = Math.max(0, Math.min(dotsOf(y_mm, resolution), height - label.height));
    lay(label, sheet, x, y);
  }
  return sheet;
}

function lay(label: Dots, sheet: Dots, x: number, y: number): void {
  const length = bytesInRow(label.width);
  const sheetLength = bytesInRow(sheet.width);
  // A label's byte may straddle two bytes of the sheet. At x = 11 it starts in byte 1 with shift
  // 3, so ink 0xff becomes 0x1f there and 0xe0 in byte 2.
  const shift = x & 7;
  for (let row = 0; row < Math.min(label.height, sheet.height - y); row += 1) {
    const from = row * length;
    const to = (y + row) * sheetLength + (x >> 3);
    const end = (y + row + 1) * sheetLength;
    for (let byte = 0; byte < length; byte += 1) {
      // White is 1: what is laid down can only darken.
      const ink = ~(label.bits[from + byte] ?? 0xff) & 0xff;
      if (ink === 0) continue;
      darken(sheet.bits, to + byte, ink >> shift, end);
      darken(sheet.bits, to + byte + 1, (ink << (8 - shift)) & 0xff, end);
    }
  }
}

/**
 * The end is that of the sheet's row: without it, a spill to the right would darken the start of
 * the next row.
 */
function darken(bits: Uint8Array, at: number, ink: number, end: number): void {
  if (at < end) bits[at] = (bits[at] ?? 0xff) & ~ink;
}
