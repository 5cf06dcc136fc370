/*
 * Gives headings that open something one common arrow and keeps it in step with their state. At
 * the start the controls in the page are decorated once; after that the page observer hands over
 * added and changed ones, and they go through the same decorate. That function can be repeated: it
 * adds a chevron only where none is, and writes a state only when it differs. State and motion are
 * left as data attributes on the control.
 */
import { html, setHtml, whenParsed } from '../../core/dom';
import { isAndroidApp, isNativeApp } from '../../core/host/mode';
import { followPage, type PageChanges } from '../page-observer';

const controlSelector = 'details > summary, button[aria-expanded]';
/**
 * Used twice, for what the observer watches and for what decorateChanged asks of it; the two have
 * to agree.
 */
const stateAttributes = ['open', 'aria-expanded'];
/** Keys that open something but are no heading of it. */
const keys =
  '[data-sales-custom-range], [data-sales-details-quick], [data-sales-range], [data-tax-month-range], #barcodeScannerTitle, .promo-editor-page .key, .category-edit, .batch-changes-opener, #openAndroidUsdPurchase';
const eligibleSummary = 'details:not(.help-popover) > summary';
/** Menus, lists to choose from and the history of a field open above the page. */
const eligibleButton =
  ':not([aria-haspopup], [role="combobox"], .tab, .search-history-toggle, .android-category-expand)';
const oldArrow = '.fold-toggle, .connection-record-history-toggle > .icon';
const oldGlyphs = new Set(['⌄', '⌃', '▼', '▲', '▾', '▴', '▶', '＋', '+', '−', '-']);

function isEligible(control: Element): boolean {
  if (control.matches(keys)) return false;
  if (isAndroidApp() && control.matches('.mapped-pos-edit-toggle, #togglePosRecentSales')) return false;
  // A summary and a button have different exceptions. A summary is left out only when it belongs
  // to a help popover.
  return control.matches(control.tagName === 'SUMMARY' ? eligibleSummary : eligibleButton);
}

function isOldGlyph(child: Element): boolean {
  if (child.matches(oldArrow)) return true;
  // The sign must be hidden from screen readers and be the whole text of the child: a lone "▼"
  // counts, "▼ 3" doesn't.
  return child.getAttribute('aria-hidden') === 'true' && oldGlyphs.has(child.textContent.trim());
}

function buildChevron(): Element {
  const chevron = document.createElement('span');
  chevron.className = 'varno-expand-chevron';
  chevron.ariaHidden = 'true';
  setHtml(
    chevron,
    html`<svg viewBox="0 0 24 24" aria-hidden="true" focusable="false"><path d="M4.5 8.5L12 15.5L19.5 8.5"/></svg>`,
  );
  return chevron;
}

function decorate(control: HTMLElement): void {
  if (!isEligible(control)) return;
  control.classList.add('varno-expand-control');
  // A copy, because control.children is live and would grow with the chevron appended below.
  const children = [...control.children];
  if (!children.some((child) => child.matches('.varno-expand-chevron'))) {
    // Old signs are marked with a class and stay in the page, so code that still writes to them
    // finds them.
    for (const child of children) if (isOldGlyph(child)) child.classList.add('varno-expand-old-glyph');
    control.append(buildChevron());
  }
  // Runs even when the chevron is already there, since a change of state comes through here as
  // well.
  showState(control);
}

function showState(control: HTMLElement): void {
  const { parentElement, dataset } = control;
  // For a summary the open property of its details counts, for anything else aria-expanded. A
  // missing attribute reads as closed.
  const isOpen =
    parentElement instanceof HTMLDetailsElement && control.tagName === 'SUMMARY'
      ? parentElement.open
      : control.getAttribute('aria-expanded') === 'true';
  const word = isOpen ? 'open' : 'closed';
  // An unchanged state leaves the motion attribute as it is, so repeated reports of the same
  // control don't start a turn.
  if (dataset.varnoExpandState === word) return;
  // What is drawn for the first time doesn't turn.
  if (dataset.varnoExpandState) dataset.varnoExpandMotion = word;
  dataset.varnoExpandState = word;
}

/**
 * The same control can be in more than one of these lists; a further pass finds the chevron and
 * the same state and adds nothing.
 */
function decorateChanged(changes: PageChanges): void {
  changes.added(controlSelector).forEach(decorate);
  changes.around(controlSelector).forEach(decorate);
  for (const element of changes.withAttribute(stateAttributes)) {
    // The open attribute changes on the details, but the arrow belongs to its summary. A details
    // without one gives null and is skipped below.
    const control = element instanceof HTMLDetailsElement ? element.querySelector(':scope > summary') : element;
    if (control instanceof HTMLElement && control.matches(controlSelector)) decorate(control);
  }
}

/** A help sign in a heading explains it and leaves it as it is. */
function keepSection(event: MouseEvent): void {
  const help = event.target instanceof Element ? event.target.closest('.account-help-button') : null;
  // Cancels only the default action, the opening or closing of the section. The click still
  // reaches the help button's own listeners.
  if (help?.closest('summary.varno-expand-control')) event.preventDefault();
}

/** In the phone app and the desktop shell every heading that opens something has the same arrow at its end. */
export function startExpandChevrons(): void {
  if (!isNativeApp()) return;
  whenParsed(() => {
    document.documentElement.classList.add(
      'varno-native-expand',
      isAndroidApp() ? 'varno-android-expand' : 'varno-windows-expand',
    );
    document.addEventListener('click', keepSection, true);
    for (const control of document.querySelectorAll<HTMLElement>(controlSelector)) decorate(control);
    // Followed after the first round, which has to cover what was in the page before.
    followPage(decorateChanged, stateAttributes);
  });
}
