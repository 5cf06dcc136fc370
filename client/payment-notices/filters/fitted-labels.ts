import { $ } from '../../core/dom';

/**
 * The selects of a wide page share one size of letters, the largest at which what each says while nothing is chosen fits.
 * The way to pay shows a shorter word than its list.
 */

const shortCaptions: Readonly<Record<string, string>> = {
  cards: '银行卡',
  mercado_cards: 'MP银行卡',
  account_money: '可用余额',
  consumer_credits: 'MP信用额度',
};

const sizes = { wide: 16, narrow: 13, smallest: 9 };

let surface: CanvasRenderingContext2D | null = null;

const captionOf = (select: HTMLSelectElement): HTMLElement | null =>
  select.closest('.mp-filter-label-field')?.querySelector('.mp-filter-label-text') ?? null;

function showCaption(select: HTMLSelectElement): void {
  const caption = captionOf(select);
  const text = shortCaptions[select.value] ?? select.selectedOptions[0]?.text ?? '';
  if (caption && caption.textContent !== text) caption.textContent = text;
  select.title = select.options[0]?.text ?? '';
  select.closest('.mp-filter-label-field')?.classList.toggle('is-disabled', select.disabled);
}

/** The size at which the select's words fit, when it is smaller than `size`. */
function fittingSize(select: HTMLSelectElement, size: number): number {
  const caption = captionOf(select);
  const text = caption ? caption.textContent : select.options[0]?.text;
  const { paddingLeft, paddingRight, fontWeight, fontFamily } = getComputedStyle(caption ?? select);
  const width = (caption ?? select).clientWidth - Number.parseFloat(paddingLeft) - Number.parseFloat(paddingRight);
  surface ??= document.createElement('canvas').getContext('2d');
  if (!surface || width <= 0 || !text) return size;
  surface.font = `${fontWeight} ${size}px ${fontFamily}`;
  return Math.min(size, (size * Math.max(0, width - 1)) / Math.max(1, surface.measureText(text).width));
}

/** After every change of what the selects offer or hold. */
export function fitFilterLabels(): void {
  const row = $('.mp-report-selects');
  if (!row || row.classList.contains('mp-channel-funding-ready')) return;
  const selects = [...row.querySelectorAll('select')];
  selects.forEach(showCaption);
  const largest = matchMedia('(width < 701px)').matches ? sizes.narrow : sizes.wide;
  const size = selects.reduce((fitting, select) => fittingSize(select, fitting), largest);
  row.style.setProperty('--mp-filter-size', `${Math.max(sizes.smallest, Math.floor(size * 10) / 10)}px`);
}

export function startFittedLabels(row: HTMLElement): void {
  row.addEventListener('change', fitFilterLabels);
  new ResizeObserver(fitFilterLabels).observe(row);
}
