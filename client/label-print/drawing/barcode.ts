/*
 * Draws a barcode with its caption into a room measured in dots. The value is first encoded to a
 * string of light and dark modules; their number, the quiet zones and the module width give the
 * total width. If that or the remaining height doesn't fit, the value is drawn as text where the
 * object allows it, and otherwise an error is thrown before anything is painted.
 */
import type { BarcodeObject } from '../../../contract/label-layout';
import { fontDescription } from './fonts';
import { dotsOf, dotsPerMm, type Pen, type Printing } from './pen';
import { drawTextBlock, type Room } from './text-block';

/** Light modules before and after the bars, without which a scanner doesn't find their ends. */
const quietZones: Readonly<Record<string, readonly [number, number]>> = { EAN13: [11, 7], EAN8: [7, 7] };
/**
 * For encodings that the table above doesn't list.
 */
const otherQuietZones = [10, 10] as const;
const lowestBarsMm = 3;
const captionGapMm = 0.5;
const usualCaptionPoints = 4;
const usualModuleMm = 0.25;
const unknownAscent = 8;

const encodingOf = (value: string, encoding: BarcodeObject['encoding'] = 'AUTO'): string =>
  encoding !== 'AUTO' ? encoding : /^\d{13}$/.test(value) ? 'EAN13' : 'CODE128';

/** Bars are whole dots wide and never squeezed: a code that can't be scanned is worse than none. */
export function drawBarcode(pen: Pen, object: BarcodeObject, value: string, room: Room, printing: Printing): void {
  const { resolution, encodeBars } = printing;
  if (!encodeBars) throw new Error('条码组件没有载入，请刷新页面后重试');
  const encoding = encodingOf(value, object.encoding);
  const modules = encodeBars(value, encoding);
  const [before, after] = quietZones[encoding] ?? otherQuietZones;
  // Rounded up, so modules don't get narrower than asked: at 8 dots per mm, 0.25 mm gives 2 dots
  // and 0.3 mm gives 2.4, so 3.
  const moduleWidth = Math.max(1, Math.ceil((object.min_module_mm ?? usualModuleMm) * dotsPerMm(resolution)));
  // An EAN13 has 95 modules; with 11 and 7 light ones and 2 dots each it takes 226 dots.
  const width = (before + modules.length + after) * moduleWidth;

  pen.font = fontDescription({}, object.font_size_pt ?? usualCaptionPoints, resolution);
  const caption = pen.measureText(value);
  const ascent = caption.actualBoundingBoxAscent ?? unknownAscent;
  const descent = caption.actualBoundingBoxDescent ?? 0;
  const position = object.text_position ?? 'below';
  const band = position === 'none' ? 0 : Math.ceil(ascent + descent) + dotsOf(captionGapMm, resolution);
  const height = room.height - band;
  if (width > room.width || height < dotsOf(lowestBarsMm, resolution)) {
    if (!object.may_be_text) throw new Error('条码放不下，请加大条码或标签');
    // Type and text are left out, while the other properties of the object carry over to the text
    // block.
    const { type: _type, text: _text, ...place } = object;
    const look = { align: 'center', vertical_align: 'middle', auto_fit: true, word_wrap: true } as const;
    drawTextBlock(pen, { ...place, ...look, type: 'text' }, value, room, printing);
    return;
  }

  // Nothing may shine through between the bars.
  pen.fillStyle = '#ffffff';
  pen.fillRect(0, 0, room.width, room.height);
  pen.fillStyle = '#000000';
  // Centred together with its quiet zones: 226 dots in a room of 300 leave 37 at the left, and 22
  // more for the zone put the first bar at 59.
  const firstBar = Math.floor((room.width - width) / 2) + before * moduleWidth;
  // Neighbouring dark modules become one rectangle: "1101" gives one of two modules at 0 and one
  // of a single module at 3.
  for (const bar of modules.matchAll(/1+/g))
    pen.fillRect(
      firstBar + bar.index * moduleWidth,
      position === 'above' ? band : 0,
      bar[0].length * moduleWidth,
      height,
    );
  if (position === 'none') return;
  const x = { left: 0, center: (room.width - caption.width) / 2, right: room.width - caption.width }[
    object.align ?? 'center'
  ];
  pen.fillText(value, Math.round(x), position === 'above' ? ascent : room.height - descent);
}
