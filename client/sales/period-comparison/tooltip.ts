import { $, html, setHtml } from '../../core/dom';
import { dotOf } from '../charts/points';
import { placeTooltip } from '../charts/tooltip-place';
import type { PointTexts } from './series';

/** What one point of a period says. It lies in the card, so that it may reach beyond the chart. */

const shownFor = 10_000;
const card = (): HTMLElement | null => $('#salesComparisonDetails');
const tooltip = (): HTMLElement | null => $('#salesComparisonTooltip');
let hiding: ReturnType<typeof setTimeout> | undefined;

const isShown = (): boolean => tooltip()?.classList.contains('hidden') === false;

function mark(point: Element | null): void {
  for (const active of document.querySelectorAll('.sales-comparison-point.active')) active.classList.remove('active');
  point?.classList.add('active');
}

export function hideComparisonTooltip(): void {
  clearTimeout(hiding);
  tooltip()?.classList.add('hidden');
  mark(null);
}

/** By a press, which takes the same point back too, or by moving along the axis. */
export function showComparisonTooltip(point: Element, selection: 'press' | 'scrub'): void {
  if (point.classList.contains('active') && isShown()) {
    if (selection === 'press') hideComparisonTooltip();
    return;
  }
  const [element, frame, dot] = [tooltip(), card(), dotOf(point)];
  const texts = point.getAttribute('data-texts');
  if (!element || !frame || !dot || !texts) return;
  clearTimeout(hiding);
  mark(point);
  const { period, date, time, notes, value }: PointTexts = JSON.parse(texts);
  const lines = [date, time, notes].filter(Boolean).map((line) => html`<span>${line}</span>`);
  setHtml(element, html`<b>${period}</b>${lines}<b>${value}</b>`);
  element.classList.remove('hidden');
  const offset = placeTooltip(element, dot, frame, 12);
  element.style.setProperty('--sales-comparison-anchor-offset', `${offset}px`);
  hiding = setTimeout(hideComparisonTooltip, shownFor);
}
