/*
 * Fits the inquiry heading's title and keys into the row's width. Each run measures the label
 * texts off screen, passes the widths to `toolbarLayout` and writes the answer back as inline grid
 * styles. `startToolbarFit` sets up the observers; after that every run reads the DOM afresh and
 * keeps nothing between runs.
 */
import { $ } from '../../core/dom';
import { letterScale } from '../../ui/number-fit/letter-scale';
import { toolbarLayout } from './toolbar-rules';

/** The inquiry's title and the keys beside it, fitted to the phone. */

const heading = (): HTMLElement | null => $('#priceSearch .heading-with-help');
const title = (): HTMLElement | null => $('#priceSearch .inquiry-heading-title');

const labelOf = (key: HTMLElement): HTMLElement => key.querySelector('span') ?? key;

/** Who may not change products has fewer of them. */
function toolbarKeys(): HTMLElement[] {
  const all = heading()?.querySelectorAll<HTMLElement>(':scope > :is(label, button)') ?? [];
  // A hidden key must not take a column, since the columns and grid places below are counted from
  // this list.
  return [...all].filter((key) => key.checkVisibility());
}

const measuredAt = 100;

/** The width of each text at a size of one pixel. */
function measure(texts: readonly HTMLElement[]): number[] {
  const context = document.createElement('canvas').getContext('2d');
  return texts.map((element) => {
    const text = element.textContent?.trim() ?? '';
    if (!context) return text.length;
    const { fontStyle, fontWeight, fontFamily } = getComputedStyle(element);
    // Measured at 100 pixels and divided again: a text 340 wide there counts as 3.4 for each pixel
    // of font size.
    context.font = `${fontStyle} ${fontWeight} ${measuredAt}px ${fontFamily}`;
    return (context.measureText(text).width / measuredAt) * letterScale();
  });
}

function fitInquiryHeadingToolbar(): void {
  const row = heading();
  const name = title();
  const keys = toolbarKeys();
  // The client width is 0 while the row isn't displayed, and there is nothing to fit then.
  if (!row?.clientWidth || !name || keys.length === 0) return;
  // The client width includes the padding, so both sides are taken off. A gap of "normal" parses
  // to NaN and becomes 4, as does a gap of 0.
  const { columnGap, paddingLeft, paddingRight } = getComputedStyle(row);
  const { fontSize, wrapsFirst, isTwoRows, ...layout } = toolbarLayout({
    width: row.clientWidth - Number.parseFloat(paddingLeft) - Number.parseFloat(paddingRight),
    gap: Number.parseFloat(columnGap) || 4,
    title: name.getBoundingClientRect().width,
    labels: measure(keys.map(labelOf)),
  });
  const columns = layout.keys.map((width) => `${width.toFixed(3)}px`);
  row.classList.toggle('is-toolbar-wrapped-focus', wrapsFirst);
  row.style.setProperty('--inquiry-toolbar-font', `${fontSize}px`);
  row.style.gridTemplateColumns = [...(isTwoRows ? [] : ['max-content']), ...columns].join(' ');
  name.style.gridArea = isTwoRows ? '1 / 1 / auto / -1' : '1 / 1';
  // In one row the title holds column 1, so the first key goes to column 2; in two rows the keys
  // start at column 1 beneath it.
  for (const [index, key] of keys.entries()) key.style.gridArea = isTwoRows ? `2 / ${index + 1}` : `1 / ${index + 2}`;
}

export function startToolbarFit(): void {
  const row = heading();
  if (!row) return;
  row.classList.add('android-balanced-inquiry-toolbar');
  // An observer also reports once when it starts to observe, which brings about the first fit.
  const sizes = new ResizeObserver(fitInquiryHeadingToolbar);
  for (const element of [row, ...row.children]) sizes.observe(element);
  document.fonts.addEventListener('loadingdone', fitInquiryHeadingToolbar);
}
