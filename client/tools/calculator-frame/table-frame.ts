/*
 * Puts a scrollbar below and one beside the calculator's table, and scrolls the column of the
 * focused field to the middle. Scrolling, resizing and changes in the table ask for the bars to be
 * drawn; focus and resizing also ask for centring, which waits a further frame and then has the
 * bars drawn too. A press on the table or the loss of focus calls off a centring that has not run
 * yet.
 */
import { $ } from '../../core/dom';
import { isEditable, isTextField, oncePerFrame } from './fields';
import { scrollbarFor } from './scrollbar';

/**
 * The part of the scroller, without its border, that also lies within the visual viewport. When
 * the two don't overlap, to is not greater than from.
 */
function visibleSpan(scroller: HTMLElement): { from: number; to: number } {
  const left = scroller.getBoundingClientRect().left + scroller.clientLeft;
  const viewport = window.visualViewport;
  const viewportLeft = viewport?.offsetLeft ?? 0;
  return {
    from: Math.max(left, viewportLeft),
    to: Math.min(left + scroller.clientWidth, viewportLeft + (viewport?.width ?? innerWidth)),
  };
}

/**
 * The entry layout is asked first. Where there is none, or it doesn't take the request, the
 * position is set directly.
 */
function scrollSideways(scroller: HTMLElement, left: number): void {
  if (!window.VarnoCalculatorEntryLayout?.alignTableLeft(left)) scroller.scrollLeft = left;
}

/** The column in hand comes to the middle of what is seen of the table. */
function centreField(scroller: HTMLElement): void {
  const field = document.activeElement;
  const cell = field?.closest('td');
  if (!isTextField(field) || !isEditable(field) || !cell || !scroller.contains(field)) return;
  const { from, to } = visibleSpan(scroller);
  if (to <= from) return;
  const { left, width } = cell.getBoundingClientRect();
  // In a view from 0 to 390 that is not scrolled, a cell at 612 with a width of 204 has its middle
  // at 714, so the table has to scroll to 519.
  const wanted = scroller.scrollLeft + left + width / 2 - (from + to) / 2;
  const target = Math.min(Math.max(0, wanted), scroller.scrollWidth - scroller.clientWidth);
  if (Math.abs(target - scroller.scrollLeft) > 0.5) scrollSideways(scroller, target);
}

function frameScroller(scroller: HTMLElement): () => void {
  scroller.id ||= 'boxCalculatorTableScroll';
  const horizontal = scrollbarFor(scroller, 'horizontal');
  const vertical = scrollbarFor(scroller, 'vertical');
  const frame = document.createElement('div');
  frame.className = 'android-calculator-scroll-frame';
  // The frame takes the scroller's place first and then takes the scroller in; the other way round
  // there would be no place left to put it.
  scroller.replaceWith(frame);
  frame.append(scroller, vertical.element);
  frame.after(horizontal.element);
  return () => {
    vertical.update();
    const overflows = horizontal.update();
    // A table that has come to fit goes back to its start, as there is no bar left to bring it
    // there.
    if (!overflows && scroller.scrollLeft > 0.5) scrollSideways(scroller, 0);
  };
}

/** A table wider than the phone shows where one is in it, and follows the field in hand. */
export function startTableFrame(): void {
  const scroller = $('#boxCalculator .box-calculator-table-scroll');
  const table = scroller?.querySelector('table');
  if (!scroller || !table) return;
  const bars = oncePerFrame(frameScroller(scroller));
  // The frame after the next one: by then the page has been laid out for the field.
  const centring = oncePerFrame(() => {
    centreField(scroller);
    bars.request();
  });
  const centringSoon = oncePerFrame(centring.request);
  const cancelCentring = (): void => {
    centringSoon.cancel();
    centring.cancel();
  };
  const centre = (): void => {
    cancelCentring();
    centringSoon.request();
  };

  scroller.addEventListener('scroll', bars.request);
  scroller.addEventListener('focusin', centre);
  scroller.addEventListener('focusout', cancelCentring);
  scroller.addEventListener('pointerdown', cancelCentring);
  const resized = (): void => {
    bars.request();
    centre();
  };
  window.addEventListener('resize', resized);
  window.visualViewport?.addEventListener('resize', resized);
  const sizes = new ResizeObserver(bars.request);
  sizes.observe(scroller);
  sizes.observe(table);
  // Both bars are outside the scroller, so drawing them doesn't set this observer off again.
  new MutationObserver(bars.request).observe(scroller, {
    subtree: true,
    childList: true,
    characterData: true,
    attributeFilter: ['style', 'class', 'hidden'],
  });
  bars.request();
}
