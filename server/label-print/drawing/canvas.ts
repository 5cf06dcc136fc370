import { createCanvas, GlobalFonts, setTextRenderer } from '@napi-rs/canvas';
import { encodeBars } from '../../../client/label-print/drawing/encode-bars';
import { type FontCut, fontsOf } from '../../../client/label-print/drawing/fonts';
import type { DrawingTools, Pen } from '../../../client/label-print/drawing/pen';
import type { LabelLayout } from '../../../contract/label-layout';
import { printFonts } from './font-files';
import { furtherFonts } from './rare-characters';

// Draws letters as a browser on the same system does, dot by dot.
setTextRenderer('system');

/**
 * How often a label may measure a text. That takes seconds, and memory until it is drawn; twenty long names that shrink from the
 * largest size to a small box need half of it.
 */
const mostMeasured = 400_000;

export const serverTools: DrawingTools = {
  newPen(width, height): Pen {
    const pen = createCanvas(width, height).getContext('2d');
    const measure = pen.measureText.bind(pen);
    let left = mostMeasured;
    pen.measureText = (text) => {
      left -= 1;
      if (left < 0) throw new Error('价签上的文字太多，画不完。请减少文字，或关闭“放不下时缩小”');
      return measure(text);
    };
    return pen;
  },
  encodeBars,
  furtherFonts,
};

const opened = new Set<string>();

/** Fails for a font that isn't there: another one would be wider or narrower than the label was designed for. */
export function openFonts({ objects }: LabelLayout): void {
  for (const cut of fontsOf(objects)) openFont(cut);
}

function openFont({ id, file, family, weight }: FontCut): void {
  if (opened.has(family + weight)) return;
  const path = printFonts.get(file);
  if (!path || !GlobalFonts.registerFromPath(path, family, { weight })) throw new Error(`打印字体没有载入：${id}`);
  opened.add(family + weight);
}
