/*
 * Measures the shown parts of the sidebar's tabs and hands the result to the stylesheet as
 * `--tab-width`. A pass starts from a resize, through a shared animation frame, or directly from a
 * relevant change of the page. Outside the desktop shell nothing is set up, while the phone layout
 * is checked anew at each pass.
 */
import { $, whenParsed } from '../../core/dom';
import { isWindowsProductClient } from '../../core/host/mode';
import { followPage } from '../page-observer';
import { isPhoneLayout } from '../phone-layout';

/** In the desktop shell a tab of the sidebar is as wide as its words need, with some air. */

const air = 1.3;
/**
 * Attributes that can show or hide a tab or one of its parts.
 */
const marks = ['class', 'hidden'];
const shownWidth = (element: Element): number => element.getBoundingClientRect().width;

/** Whole pixels for a tab whose shown parts have these widths. */
function tabWidth(parts: readonly number[], gap: number, available: number): number {
  // Gaps lie between parts, so there is one fewer than parts; without parts the maximum keeps the
  // sum at 0 instead of minus one gap.
  const content = parts.reduce((sum, width) => sum + width, 0) + gap * Math.max(0, parts.length - 1);
  return Math.round(Math.min(available, air * content));
}

function applyWindowsSidebarCardWidths(): void {
  const sidebar = $('.sidebar');
  if (!sidebar || !isWindowsProductClient() || isPhoneLayout()) return;
  const { paddingLeft, paddingRight } = getComputedStyle(sidebar);
  // `clientWidth` includes the padding, which tabs can't use.
  const available = Math.max(0, sidebar.clientWidth - Number.parseFloat(paddingLeft) - Number.parseFloat(paddingRight));
  // Hidden tabs measure 0 and drop out, keeping the width they had. Measuring is finished before
  // the first width is written, so that no write forces a new layout between two measurements.
  const widths = [...sidebar.querySelectorAll<HTMLElement>('.tab')].filter(shownWidth).map((tab) => {
    const { columnGap } = getComputedStyle(tab);
    const parts = [...tab.children].map(shownWidth).filter(Boolean);
    // A gap of `normal` parses to NaN and counts as 0.
    return [tab, tabWidth(parts, Number.parseFloat(columnGap) || 0, available)] as const;
  });
  for (const [tab, width] of widths) tab.style.setProperty('--tab-width', `${width}px`);
}

export function initializeWindowsSidebarCardWidths(): void {
  const sidebar = $('.sidebar');
  if (!sidebar || !isWindowsProductClient()) return;
  let frame = 0;
  const request = (): void => {
    // Several requests before the next frame end in one pass.
    cancelAnimationFrame(frame);
    frame = requestAnimationFrame(applyWindowsSidebarCardWidths);
  };
  new ResizeObserver(request).observe(sidebar);
  followPage((changes) => {
    const isMarked = [...changes.withAttribute(marks)].some((element) => sidebar.contains(element));
    if (isMarked || changes.around('.sidebar').size) applyWindowsSidebarCardWidths();
  }, marks);
  window.addEventListener('resize', request, { passive: true });
  request();
}

export function startSidebarWidths(): void {
  whenParsed(initializeWindowsSidebarCardWidths);
}
