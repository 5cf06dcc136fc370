/*
 * Draws labels in the browser and publishes two ways to do it: render packs a supported template
 * into bits for a phone's printer, draw leaves a layout in colour on a canvas. Both give drawLabel
 * the same tools, so texts and bars come out alike. They differ over what doesn't fit: render
 * rejects, while draw goes on and gathers a message by object id. Neither loads fonts, so prepare
 * or loadFonts has to finish first.
 */
import type { LabelLayout } from '../../../contract/label-layout';
import { toBase64 } from '../../core/bytes';
import { dotsIn, type InkBounds, inkWithin } from '../drawing/dots';
import { encodeBars } from '../drawing/encode-bars';
import { fieldTexts } from '../drawing/field-texts';
import { fontsOf } from '../drawing/fonts';
import { drawLabel } from '../drawing/label';
import { type DrawingTools, type Pen, usualResolution } from '../drawing/pen';
import { plainFonts, plainLayout } from '../drawing/plain-layout';
import { problemText } from '../drawing/problem-text';
import { loadFonts } from './loaded-fonts';
import type { ImmediateLabel, LabelDrawing, LabelRaster } from './services';
import { isSupported } from './supported';

const tools: DrawingTools = {
  newPen(width, height): Pen {
    const canvas = Object.assign(document.createElement('canvas'), { width, height });
    // The pixels are read back to make the bits, and this option asks the browser for a canvas
    // that is quick to read.
    const pen = canvas.getContext('2d', { willReadFrequently: true });
    if (!pen) throw new Error('这个浏览器不能绘制价签');
    return pen;
  },
  encodeBars,
  // Every device that shows our pages has Chinese characters of its own.
  furtherFonts: () => 'sans-serif',
};

/** By the layout's text. */
const prepared = new Map<string, Promise<true>>();

const prepare: ImmediateLabel['prepare'] = async (template) => {
  if (!isSupported(template)) return false;
  // The key is the layout and not the template's id: an edited template is prepared anew, and
  // equal layouts share one preparation.
  const key = JSON.stringify(template.design_layout);
  const known = prepared.get(key);
  if (known) return known;
  const preparation = loadFonts(fontsOf(template.design_layout.objects)).then(
    () => true as const,
    (error: unknown) => {
      // The rejected promise must go, or a later prepare of this layout would get the old failure
      // without asking loadFonts again.
      prepared.delete(key);
      throw error;
    },
  );
  prepared.set(key, preparation);
  return preparation;
};

const render: ImmediateLabel['render'] = async (
  template,
  context,
  overrides = {},
  timestamp = '',
  printable = null,
  { includeInkBounds = true } = {},
): Promise<LabelRaster> => {
  // Checked here too, for a caller may have passed over the false from prepare. It also assures
  // the compiler that design_layout is there.
  if (!isSupported(template)) throw new Error('本机不支持打印这个价签模板');
  const fields = fieldTexts(context, overrides, timestamp);
  const layout_ink: Record<string, InkBounds | null> = {};
  const { pen, width, height } = drawLabel(template.design_layout, fields, tools, {
    printable,
    onDrawn(object, box, pen) {
      // With includeInkBounds off the canvas isn't searched for ink and layout_ink stays empty.
      if (includeInkBounds) layout_ink[object.type === 'barcode' ? 'barcode' : object.id] = inkWithin(pen, box);
    },
  });
  const { bits } = dotsIn(pen, width, height);
  return {
    width,
    height,
    dpi: usualResolution.dotsPerInch,
    white_bits_base64: inSlices(bits),
    fields,
    layout_ink,
  };
};

/** A whole label has too many bytes for one call. A slice divisible by three ends without padding. */
function inSlices(bytes: Uint8Array<ArrayBuffer>): string {
  // 8190 = 3 × 2730, which gives 10,920 characters without "=". A label of 464 × 280 dots has 58 ×
  // 280 = 16,240 bytes, so slices of 8190 and 8050; only the last may be padded, and the joined
  // text stays valid Base64.
  const length = 8190;
  let text = '';
  for (let at = 0; at < bytes.length; at += length) text += toBase64(bytes.slice(at, at + length));
  return text;
}

const draw: LabelDrawing['draw'] = (layout, fields, dotsPerInch = usualResolution.dotsPerInch) => {
  const problems = new Map<string, string>();
  const { pen } = drawLabel(layout, fields, tools, {
    resolution: { dotsPerInch },
    onProblem: (object, error) => problems.set(object.id, problemText(object, error)),
  });
  // The cast holds because newPen above makes its pens from a canvas.
  return { canvas: (pen as CanvasRenderingContext2D).canvas, problems };
};

export function publishLabelDrawing(): void {
  window.VarnoImmediateLabel = { supports: isSupported, prepare, render, fields: fieldTexts };
  window.VarnoLabelDrawing = {
    loadFonts: ({ objects }: LabelLayout) => loadFonts(fontsOf(objects)),
    fields: fieldTexts,
    plainFonts,
    plainLayout,
    draw,
  };
}
