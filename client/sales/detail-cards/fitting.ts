import { fitWidths } from '../receipt-cards/fitting';

const rounds = 9;
const mostLines = 2;

const styleNumber = (element: Element, name: 'fontSize' | 'lineHeight'): number =>
  Number.parseFloat(getComputedStyle(element)[name]);
const isTooTall = (name: HTMLElement): boolean => name.scrollHeight > mostLines * styleNumber(name, 'lineHeight') + 1;
const fits = (name: HTMLElement): boolean => !isTooTall(name) && name.scrollWidth <= name.clientWidth + 1;

/** The largest sizes at which these names take no more than two lines: tried together, so that a page full of them is laid out a few times only. */
function shrink(names: readonly HTMLElement[]): void {
  const tried = names.map((name) => ({ name, least: 0.5, greatest: styleNumber(name, 'fontSize') }));
  for (let round = 0; round < rounds; round += 1) {
    for (const { name, least, greatest } of tried) name.style.fontSize = `${(least + greatest) / 2}px`;
    const results = names.map(fits);
    for (const [index, limits] of tried.entries()) {
      limits[results[index] ? 'least' : 'greatest'] = (limits.least + limits.greatest) / 2;
    }
  }
  for (const { name, least } of tried) name.style.fontSize = `${least}px`;
}

export function fitDetailTexts(panel: HTMLElement | null): void {
  const names = [...(panel?.querySelectorAll<HTMLElement>('.detail-product-name') ?? [])];
  for (const { style } of names) style.removeProperty('font-size');
  shrink(names.filter(isTooTall));
  fitWidths(panel, '[data-detail-fit]');
}
