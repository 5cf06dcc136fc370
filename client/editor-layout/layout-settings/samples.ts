/*
 * Builds a still picture of one group of the product editor by cloning the live elements that the
 * group's selectors find, so the form itself is only read. sampleOf picks the elements and copyOf
 * takes each clone through fixed steps: drop unwanted parts, disable and fill the controls, blank
 * the figures, set the currency, then cut what ties it to the page. The cutting comes last because
 * unwanted parts are found by ids that it removes.
 */
import { editorForm } from '../../core/navigation/product-editor';
import { elementsOf } from '../layout/groups';
import type { EditorLayoutGroup, EditorLayoutRecord } from '../services';
import { sampleCategory, sampleValue } from './sample-values';

/** Parts of the editor as pictures of themselves: nothing of the last product, nothing that can be worked. */

type Currency = EditorLayoutRecord['previewCurrency'];

/**
 * These are dropped as whole elements of a group. The list below can't do that, since copyOf looks
 * for it only inside a clone.
 */
const notShown = '#posEditorBarcodeField, #posEditorAdvancedTitle, #posUsdPurchasePanel, #posEditorPromotionSummary';
/** What opens, explains or loads, and lists that other fields stand in for. */
const leftOut = [
  'input[type="file"]',
  'kbd',
  '#posProductNamePreview',
  '.help-popover',
  '.pos-fold-body',
  '.pos-price-panel',
  '.pos-price-warning',
  '.pos-sales-custom',
  '.pos-cap-key',
  '.account-help-button',
  '#removePosProductImage',
  '.replaced-on-phone',
  '.pos-product-status-source',
  '.varno-expand-chevron',
  '[role="listbox"]',
].join();
/**
 * These attributes hold or point to ids. If a copy kept them, the page would have ids twice and a
 * label in the copy could act on the live field.
 */
const links = ['id', 'for', 'form', 'list', 'aria-controls', 'aria-labelledby', 'aria-describedby', 'aria-owns'];
/**
 * applyLayout sets two of these, so a group that is hidden or narrow in the editor doesn't bring
 * that mark into its sample.
 */
const passingClasses = [
  'hidden',
  'not-for-new-products',
  'ael-hidden-group',
  'ael-compact-group',
  'is-sales-loading',
  'is-sales-query-prompt',
  'is-sales-error',
  'date-preset-loading-select',
  'loading',
  'prompt',
  'failed',
  'varno-expand-control',
  'has-clamped-preview',
];

/**
 * querySelectorAll finds descendants only, so the root is tested by itself: an element of a group
 * can be a button or a field on its own.
 */
const within = <T extends Element = HTMLElement>(copy: HTMLElement, selector: string): T[] => [
  ...(copy.matches(selector) ? [copy as Element as T] : []),
  ...copy.querySelectorAll<T>(selector),
];

function unlink(copy: HTMLElement): void {
  for (const part of within(copy, '*')) {
    for (const link of links) part.removeAttribute(link);
    part.classList.remove(...passingClasses);
    // Also the size of letters fitted to the last product's numbers.
    part.removeAttribute('style');
  }
  // Shows the root alone; parts inside that showCurrency has hidden stay hidden.
  copy.hidden = false;
  copy.ariaHidden = null;
  copy.removeAttribute('data-ael-group');
}

function fillField(field: HTMLInputElement | HTMLTextAreaElement, currency: Currency): void {
  const name = field.dataset.aelDemoName ?? '';
  if (field instanceof HTMLInputElement) {
    if (['checkbox', 'radio'].includes(field.type)) return;
    // Read before the type becomes text, since it decides the filler: a number field without a
    // sample shows 0, another field a dash.
    const isNumber = field.type === 'number';
    // A number field would read the points as decimals.
    field.type = 'text';
    // A category shows as a placeholder, chosen by whether the label names the first level. It
    // returns early because the lines below would blank it.
    if (field.matches('.android-category-picker-trigger')) {
      field.value = '';
      field.placeholder = sampleCategory(field.ariaLabel?.includes('一级') ?? false);
      return;
    }
    field.placeholder = '';
    field.value = sampleValue(name, currency) ?? (isNumber ? '0' : '—');
  } else field.value = sampleValue(name, currency) ?? '—';
}

function stillControls(copy: HTMLElement, currency: Currency): void {
  // The type stands for what the four kinds of control share; fillField asks for the real class
  // before it touches what only an input has.
  for (const control of within<HTMLInputElement>(copy, 'input, select, textarea, button')) {
    // Kept as data before the name goes, because fillField looks up the sample by it.
    if (control.name) control.dataset.aelDemoName = control.name;
    control.removeAttribute('name');
    control.disabled = true;
    control.tabIndex = -1;
    if (control.matches('input, textarea')) fillField(control, currency);
  }
  for (const picture of within<HTMLImageElement>(copy, 'img')) {
    picture.removeAttribute('src');
    picture.hidden = true;
  }
  for (const control of within(copy, '[aria-expanded]')) control.removeAttribute('aria-expanded');
  for (const fold of within<HTMLDetailsElement>(copy, 'details')) fold.open = false;
}

function emptyFigures(copy: HTMLElement): void {
  for (const gist of within(copy, '.pos-fold-gist')) gist.textContent = '';
  for (const figure of within(copy, 'output:not(.pos-fold-gist), strong')) {
    // Elements with children are passed over, as setting their text would delete the children.
    if (figure.childElementCount === 0) figure.textContent = '—';
  }
}

const dollarCaptions: Readonly<Record<string, string>> = { cost_price: '美元成本价 ', carton_price: '美元整箱价 ' };

/** Who buys in dollars has both currencies in the editor. */
function showCurrency(copy: HTMLElement, currency: Currency): void {
  const isDollars = currency === 'USD';
  for (const part of within(copy, '.usd-peso-field, .usd-editor-rate')) part.hidden = !isDollars;
  for (const field of within(copy, '[data-pos-field]')) {
    const name = field.dataset.posField ?? '';
    const mark = field.querySelector('.usd-currency');
    // In dollars the cost and carton prices are marked US$, the fee percentage not at all and
    // other marked fields ARS. In pesos the marks are blank.
    if (mark)
      mark.textContent = isDollars && name !== 'total_fee_percent' ? (dollarCaptions[name] ? ' US$' : ' ARS') : '';
    const caption = field.querySelector('.cap')?.firstChild;
    if (isDollars && caption && dollarCaptions[name]) caption.textContent = dollarCaptions[name];
  }
}

function copyOf(element: HTMLElement, currency: Currency): HTMLElement {
  const copy = element.cloneNode(true) as HTMLElement;
  for (const part of copy.querySelectorAll(leftOut)) part.remove();
  stillControls(copy, currency);
  emptyFigures(copy);
  showCurrency(copy, currency);
  unlink(copy);
  return copy;
}

/** In dollars what is worked out stands in a row of its own. */
function gatherCalculation(sample: HTMLElement): void {
  const cost = sample.querySelector('[data-pos-field="cost_price"]')?.parentElement;
  const row = document.createElement('div');
  row.className = 'sum usd-calculation-row';
  for (const name of ['total_fee_percent', 'after_tax_price', 'profit_percent']) {
    const field = sample.querySelector(`[data-pos-field="${name}"]`);
    // append moves the field instead of copying it, so it stands in the sample once, in the order
    // of these names.
    if (field) row.append(field);
  }
  cost?.after(row);
}

export function sampleOf(group: EditorLayoutGroup, currency: Currency): HTMLElement {
  const sample = document.createElement('div');
  sample.className = 'ael-sample';
  sample.inert = true;
  const form = editorForm();
  const elements = form ? elementsOf(group, form).filter((element) => !element.matches(notShown)) : [];
  sample.append(...elements.map((element) => copyOf(element, currency)));
  // Without the form, or with nothing of the group in it, the sample is just the group's name.
  if (elements.length === 0) {
    const line = document.createElement('p');
    line.textContent = group.label;
    sample.append(line);
  }
  // Runs once the copies are together, because the fields it gathers can come from different
  // elements of the group.
  if (group.key === 'prices' && currency === 'USD') gatherCalculation(sample);
  return sample;
}
