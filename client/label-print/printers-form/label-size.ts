/*
 * Offers label sizes as buttons drawn to scale and keeps them in step with the width and height
 * fields. Choosing a size fills both fields and sends a change event, so it takes the same way as
 * an entry by hand: the form's handler fits the fonts and then marks the button whose size stands
 * in the fields.
 */
import { $, html, type Markup } from '../../core/dom';
import { parseNumber } from '../../ui/numbers/argentine-numbers';
import { plainFonts } from '../drawing/plain-layout';
import { fillPrinterForm } from '../workbench-printer/profile-choice';
import { printerField, textIn } from './form';
import { sizeText } from './sizes';
import { drawOnce } from './views';

/**
 * A label of 60 × 40 mm is drawn with 54 × 36 pixels.
 */
const pixelsPerMm = 0.9;

/** The labels in their sizes beside each other: who holds one in the hand finds it. */
function card([width_mm, height_mm]: readonly [number, number]): Markup {
  const size = `width:${width_mm * pixelsPerMm}px;height:${height_mm * pixelsPerMm}px`;
  return html`<button type="button" data-label-size="${width_mm}x${height_mm}"><i style="${size}"></i><b>${sizeText({ width_mm, height_mm })}</b></button>`;
}

export const drawSizes = (sizes: readonly (readonly [width: number, height: number])[]): void =>
  drawOnce($('#lpPaperPreset'), html`${sizes.map(card)}`);

/**
 * An empty or unreadable side counts as 0, which keeps fitFonts from working with half a size.
 */
const sideIn = (id: string): number => parseNumber(textIn(id)) ?? 0;

export function showSize(): void {
  // Built from numbers, not from the texts, to match what card writes: 57,5 and 40 give 57.5x40.
  const size = `${sideIn('lpWidth')}x${sideIn('lpHeight')}`;
  for (const button of document.querySelectorAll<HTMLElement>('#lpPaperPreset [data-label-size]'))
    button.ariaPressed = String(button.dataset.labelSize === size);
}

export function chooseSize(size: string): void {
  const [lpWidth, lpHeight] = size.split('x');
  fillPrinterForm({ lpWidth, lpHeight });
  // Values set by a script cause no change event of their own. It has to bubble because the
  // listener sits on the form, and one is enough for both sides, since fitFonts reads the two
  // fields.
  printerField('lpWidth')?.dispatchEvent(new Event('change', { bubbles: true }));
}

/** Larger labels have larger letters. */
export function fitFonts(): void {
  const [width_mm, height_mm] = [sideIn('lpWidth'), sideIn('lpHeight')];
  if (!(width_mm > 0 && height_mm > 0)) return;
  const { name, price, specification } = plainFonts({ width_mm, height_mm });
  fillPrinterForm({ lpNameFont: name, lpPriceFont: price, lpSpecFont: specification });
}
