/*
 * Draws a single label with the server's canvas tools and returns its packed dots as text. The
 * layout's fonts are opened before the drawing that needs them, and no paper or sheet is involved.
 */
import { dotsIn } from '../../../client/label-print/drawing/dots';
import type { FieldTexts } from '../../../client/label-print/drawing/field-texts';
import { drawLabel, type PrintableBand } from '../../../client/label-print/drawing/label';
import type { LabelLayout } from '../../../contract/label-layout';
import { openFonts, serverTools } from './canvas';

/** A label's dots as Base64. */
export function whiteBitsOf(layout: LabelLayout, texts: FieldTexts, printable: PrintableBand | null = null): string {
  openFonts(layout);
  const { pen, width, height } = drawLabel(layout, texts, serverTools, { printable });
  return Buffer.from(dotsIn(pen, width, height).bits).toString('base64');
}
