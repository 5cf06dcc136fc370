/*
 * Shrinks the figures in the product editor's number inputs until their values fit, and marks in a
 * data attribute whether a value is still too wide at the smallest size. Events of the page ask
 * for a fit, and requests made before the next frame share a single run over the matching inputs.
 * A run measures on a shared canvas first and then writes the sizes. Two weak maps remember the
 * starting size of an input and what was last measured for it, so that a shortened value can grow
 * back and an unchanged one costs no write.
 */
import { whenParsed } from '../../core/dom';
import { isEditorOpen } from '../../core/navigation/product-editor';
import { followPage } from '../page-observer';
import { letterScale } from './letter-scale';

const smallest = 12;
const fitted = [
  ...['.pos-money-input', '.pos-numeric-input', '[inputmode="decimal"]', '[inputmode="numeric"]'].map(
    (mark) => `#posProductEditor input${mark}`,
  ),
  'input#posUsdPurchaseRate',
].join(', ');

interface Fit {
  fontSize: number;
  overflows: boolean;
}

/**
 * Read before the first shrink and then kept: a later reading would take the shrunken size for the
 * base, and the figures could never grow again.
 */
const baseSizes = new WeakMap<HTMLInputElement, number>();
const lastFits = new WeakMap<HTMLInputElement, string>();
let canvas: CanvasRenderingContext2D | null = null;
let frame = 0;

export const isFittedInput = (element: unknown): element is HTMLInputElement =>
  element instanceof HTMLInputElement && element.matches(fitted);

/** Measured on a canvas, so that the page needn't be laid out for every size that is tried. */
function measureNumericInput(input: HTMLInputElement): Fit | null {
  canvas ??= document.createElement('canvas').getContext('2d');
  const picture = canvas;
  if (!picture || !input.clientWidth) return null;
  const style = getComputedStyle(input);
  const scale = letterScale();
  const base = baseSizes.get(input) ?? Math.max(smallest, (Number.parseFloat(style.fontSize) || 16) / scale);
  baseSizes.set(input, base);
  const padding = Number.parseFloat(style.paddingLeft) + Number.parseFloat(style.paddingRight);
  const spinButtons = input.type === 'number' && style.appearance !== 'textfield' ? 18 : 0;
  // A clientWidth of 80 with 4 of padding on either side leaves 70 at scale 1. The width is
  // divided by the scale because the sizes are tried unscaled.
  const available = (input.clientWidth - padding - spinButtons - 2) / scale;
  if (!(available > 0)) return null;
  const { value } = input;
  const { fontWeight, fontFamily, letterSpacing } = style;
  const key = [value, available, fontWeight, fontFamily, letterSpacing].join('|');
  if (lastFits.get(input) === key) return null;
  lastFits.set(input, key);
  // The canvas font carries no letter spacing, so it is added by hand; "normal" parses to NaN and
  // counts as 0.
  const spacing = (Number.parseFloat(letterSpacing) || 0) * Math.max(0, value.length - 1);
  const widthAt = (size: number): number => {
    picture.font = `${fontWeight} ${size}px ${fontFamily}`;
    return picture.measureText(value).width + spacing;
  };
  // At scale 1.3 this is about 9.23, which shows as 12 again once the letters are enlarged.
  const least = smallest / Math.max(1, scale);
  let fontSize = base;
  while (fontSize > least && widthAt(fontSize) > available) fontSize = Math.max(least, fontSize - 0.5);
  return { fontSize, overflows: widthAt(fontSize) > available };
}

function apply(input: HTMLInputElement, { fontSize, overflows }: Fit): void {
  input.style.setProperty('font-size', `${fontSize}px`, 'important');
  input.dataset.numericInputOverflow = String(overflows);
}

export function fitInput(input: HTMLInputElement): void {
  const fit = isFittedInput(input) ? measureNumericInput(input) : null;
  if (fit) apply(input, fit);
}

/** All measurements come before the first change. */
function fitAll(): void {
  const fits = [...document.querySelectorAll<HTMLInputElement>(fitted)].map(
    (input) => [input, measureNumericInput(input)] as const,
  );
  for (const [input, fit] of fits) if (fit) apply(input, fit);
}

export function scheduleFit(): void {
  // Hidden pages get no frames; `visibilitychange` asks again when the page is back.
  if (frame || document.hidden) return;
  frame = requestAnimationFrame(() => {
    // Cleared first, so that a run that throws doesn't block later requests.
    frame = 0;
    fitAll();
  });
}

/** Long amounts of the product editor get smaller figures until they fit; `number-overflow` shows those that don't. */
export function startNumberInputFit(): void {
  window.VarnoNumericInputFit = { fit: fitInput, fitAll, schedule: scheduleFit };
  // What is typed in the editor changes other fields of it.
  const fitChanged = ({ target }: Event): void => {
    if (isEditorOpen() || isFittedInput(target)) scheduleFit();
  };
  for (const type of ['input', 'change']) document.addEventListener(type, fitChanged, true);
  window.addEventListener('resize', scheduleFit);
  document.addEventListener('visibilitychange', scheduleFit);
  followPage(() => {
    if (!document.hidden && isEditorOpen()) fitAll();
  }, ['open', 'hidden', 'class']);
  whenParsed(fitAll);
}
