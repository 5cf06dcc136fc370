/*
 * Shrinks the font of marked elements until their text fits, and lets it grow back up to the first
 * size. Resized elements are collected and fitted together in one animation frame, text changes
 * are fitted as soon as they are reported, and a new window width or loaded fonts refit the whole
 * page. What an element was last fitted for is remembered, so a fit does not set off the next one.
 * All watching runs between bind and stop, which follow whether the page is visible.
 */
import { whenParsed } from '../../core/dom';
import { followPage } from '../page-observer';
import { letterScale } from './letter-scale';

const marked = '[data-auto-fit-number], [data-auto-fit-text], [data-rate-amount]';
const step = 0.5;
const rateSizes = { smallest: 12, largest: 28 };

/** What an element was last fitted for; the same measures need no second fit. */
let fittedFor = new WeakMap<HTMLElement, string>();
const pending = new Set<HTMLElement>();
let refitAll = false;
let frame = 0;
let running: AbortController | null = null;

/**
 * Missing, empty, zero, negative and non-numeric text all give null, so callers can fall back.
 */
const positive = (text: string | undefined): number | null => (Number(text) > 0 ? Number(text) : null);
const fontSizeOf = (element: Element): number =>
  (Number.parseFloat(getComputedStyle(element).fontSize) || 16) / letterScale();

/** The largest size in half-pixel steps at which the text fits, else the smallest. */
function largestFitting(smallest: number, largest: number, fits: (size: number) => boolean): number {
  // Binary search over step counts, which relies on every size below a fitting one fitting too.
  // From 8 to 20 there are 24 steps: the first try is step 12, or 14 pixels, and if that fits the
  // next is step 18, or 17 pixels. The smallest size is returned untested when nothing larger
  // fits.
  let low = 0;
  let high = Math.floor((largest - smallest) / step);
  while (low < high) {
    // Rounded up, because with low and high one apart a rounded-down middle would equal low and
    // the loop would never end.
    const middle = Math.ceil((low + high) / 2);
    if (fits(smallest + middle * step)) low = middle;
    else high = middle - 1;
  }
  return smallest + low * step;
}

function measures(element: HTMLElement): string {
  const { autoFitBaseSize, autoFitMinimumSize, autoFitWrap } = element.dataset;
  const { clientWidth, clientHeight, textContent, className } = element;
  // A wrapping total takes its base size from the style sheet each time, and that may depend on
  // the window width.
  const windowWidth = autoFitWrap === undefined ? 0 : innerWidth;
  return [clientWidth, clientHeight, textContent, className, autoFitBaseSize, autoFitMinimumSize, windowWidth].join(
    ':',
  );
}

function fit(element: Element): void {
  if (!(element instanceof HTMLElement)) return;
  if (element.dataset.rateAmount !== undefined) fitRateAmount(element);
  else if (element.clientWidth && element.clientHeight && fittedFor.get(element) !== measures(element)) {
    fitText(element);
    // Measured again after the fit, since fitting can change the height and records the base size;
    // the measures from before would not match next time.
    fittedFor.set(element, measures(element));
  }
}

function baseSizeOf(element: HTMLElement, wraps: boolean): number {
  if (wraps) {
    // The inline values of the last fit have to go first, or they would be read back as the base.
    element.style.removeProperty('font-size');
    element.style.removeProperty('white-space');
    return fontSizeOf(element);
  }
  const own = positive(element.dataset.autoFitBaseSize);
  if (own) return own;
  // Kept, because the size that is computed later is one that was fitted.
  const base = Math.max(8, fontSizeOf(element));
  element.dataset.autoFitBaseSize = String(base);
  return base;
}

function fitText(element: HTMLElement): void {
  const { dataset, style } = element;
  const wraps = dataset.autoFitWrap !== undefined;
  const priority = dataset.autoFitImportant === undefined ? '' : 'important';
  const base = baseSizeOf(element, wraps);
  const apply = (size: number): void => style.setProperty('font-size', `${size}px`, priority);
  const fits = (): boolean =>
    element.scrollWidth <= element.clientWidth + 0.5 && (wraps || element.scrollHeight <= element.clientHeight + 0.5);
  // Trying the base size first is also what lets a text grow back when it has room again.
  apply(base);
  style.removeProperty('letter-spacing');
  if (!element.clientWidth || fits()) return;
  // Without a minimum it is half the base but at least 8: a base of 20 gives 10, a base of 12
  // gives 8. It never exceeds the base.
  const smallest = Math.min(base, Math.max(8, positive(dataset.autoFitMinimumSize) ?? base / 2));
  const size = largestFitting(smallest, base, (tried) => {
    apply(tried);
    return fits();
  });
  // The search may have ended on a size that did not fit, so the result is applied once more.
  apply(size);
  if (wraps && !fits()) style.whiteSpace = 'normal';
}

/** Exchange-rate results: one measurement tells the size. */
function fitRateAmount(element: HTMLElement): void {
  const { clientWidth, textContent, style } = element;
  const key = `${clientWidth}:${textContent}`;
  if (!clientWidth || fittedFor.get(element) === key) return;
  const { smallest, largest } = rateSizes;
  style.fontSize = `${largest}px`;
  // A range measures the text itself; the element's own width would say nothing about a text
  // shorter than its box.
  const contents = document.createRange();
  contents.selectNodeContents(element);
  const width = Math.max(1, contents.getBoundingClientRect().width);
  // Width grows in proportion to the font size. With 100 pixels of room and a text 154 wide at 28,
  // 28 × 99 / 154 gives 18. One pixel is kept spare, and the result is rounded down to a tenth
  // before the limits apply.
  const size = Math.floor(((largest * (clientWidth - 1)) / width) * 10) / 10;
  style.fontSize = `${Math.min(largest, Math.max(smallest, size))}px`;
  fittedFor.set(element, key);
}

function fitAll(root: ParentNode = document): void {
  if (root instanceof Element && root.matches(marked)) fit(root);
  for (const element of root.querySelectorAll(marked)) fit(element);
}

function requestFit(): void {
  // One frame serves all requests made before it. A hidden page needs none, as bind fits
  // everything on return.
  if (frame || document.hidden) return;
  frame = requestAnimationFrame(() => {
    frame = 0;
    fitPending();
  });
}

function fitPending(): void {
  const elements = [...pending];
  const all = refitAll;
  pending.clear();
  refitAll = false;
  if (all) fitAll();
  else for (const element of elements) if (element.isConnected) fit(element);
}

function scheduleFit(): void {
  refitAll = true;
  requestFit();
}

function watchSizes(signal: AbortSignal): ResizeObserver {
  const root = document.documentElement;
  // Observing brings a first report without any change, and the root's height varies with the
  // content, so only a different width refits everything.
  let rootWidth = root.clientWidth;
  const sizes = new ResizeObserver((entries) => {
    for (const { target } of entries) {
      if (!target.isConnected) sizes.unobserve(target);
      else if (target !== root && target instanceof HTMLElement) pending.add(target);
      else if (root.clientWidth !== rootWidth) {
        rootWidth = root.clientWidth;
        refitAll = true;
      }
    }
    // Fitting waits for a frame, because changing sizes inside the observer's callback could set
    // off further reports in the same round.
    if (pending.size || refitAll) requestFit();
  });
  sizes.observe(root);
  for (const element of document.querySelectorAll(marked)) sizes.observe(element);
  signal.addEventListener('abort', () => sizes.disconnect());
  return sizes;
}

function watchTexts(sizes: ResizeObserver, signal: AbortSignal): void {
  followPage(
    (changes) => {
      for (const element of [...changes.added(marked), ...changes.around(marked)]) {
        pending.add(element);
        // Observing leads to a report of its own, which ends at the remembered measures if nothing
        // differs.
        sizes.observe(element);
      }
      fitPending();
    },
    [],
    signal,
  );
}

function bind(): void {
  // Several events lead here, and a second start would double the listeners and observers.
  if (running) return;
  running = new AbortController();
  const { signal } = running;
  fitAll();
  window.addEventListener('resize', scheduleFit, { signal });
  watchTexts(watchSizes(signal), signal);
  void document.fonts.ready.then(() => {
    if (signal.aborted) return;
    // A loaded font changes the width of letters while text and box stay the same, so the
    // remembered measures no longer prove a fit.
    fittedFor = new WeakMap();
    scheduleFit();
  });
}

function stop(): void {
  running?.abort();
  running = null;
  cancelAnimationFrame(frame);
  // Left at its old number, it would make requestFit refuse every later request.
  frame = 0;
  pending.clear();
  refitAll = false;
}

/** Figures and short labels that must stay on one line get smaller until they fit, and grow back. */
export function startNumberFit(): void {
  window.VarnoNumericFit = { fit, fitAll, scheduleFit, bind };
  whenParsed(bind);
  document.addEventListener('visibilitychange', () => (document.hidden ? stop() : bind()));
  window.addEventListener('pagehide', stop);
  // A page restored from the back/forward cache does not run its scripts again, so what pagehide
  // stopped is started here.
  window.addEventListener('pageshow', () => {
    if (!document.hidden) whenParsed(bind);
  });
}
