import { createCanvas, GlobalFonts, setTextRenderer } from '@napi-rs/canvas';
import { encodeBars } from '../../../client/label-print/drawing/encode-bars';
import { type FontCut, fontsOf } from '../../../client/label-print/drawing/fonts';
import type { DrawingTools, Pen } from '../../../client/label-print/drawing/pen';
import type { LabelLayout } from '../../../contract/label-layout';
import { printFonts } from './font-files';
import { furtherFonts } from './rare-characters';

// Draws letters as a browser on the same system does, dot by dot.
setTextRenderer('system');

export const serverTools: DrawingTools = {
  newPen: (width, height): Pen => createCanvas(width, height).getContext('2d'),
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
