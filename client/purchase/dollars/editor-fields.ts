/*
 * Adds peso twins of the dollar prices, a rate input, currency marks and a status line to the
 * product form, and redraws them from state kept elsewhere. addEditorFields has to run before the
 * first redraw in dollars, since it records the form's own captions and creates the marks. From
 * then on redraw takes the currency from isInDollars, puts moved elements back, and fills the rate
 * from the panel's control and the pesos from conversion. Text goes one way here: what is typed
 * into the added inputs isn't read back.
 */
import { $, html, setHtml } from '../../core/dom';
import { editorField, editorForm } from '../../core/navigation/product-editor';
import { services } from '../../core/services';
import { conversion, isInDollars } from './amounts';
import { format, input } from './arithmetic';
import { controls, isAndroidHost } from './controls';
import { type DollarField, dollarFields } from './entry';
import { layoutCurrency, panelMode, phoneMode } from './intent';

/** What the editor has for products bought in dollars: both currencies side by side, and the rate between them. */

interface AddedField {
  label: HTMLElement;
  input: HTMLInputElement;
}

/**
 * The caller's attributes are spread last, so they win over a common one of the same name. The
 * label stays hidden until it is drawn.
 */
function addedField(className: string, caption: string, attributes: Record<string, string>): AddedField {
  const label = document.createElement('label');
  label.className = `field ${className}`;
  label.hidden = true;
  setHtml(label, html`<span class="cap">${caption}</span>`);
  const field = document.createElement('input');
  const common = { inputmode: 'decimal', enterkeyhint: 'next', autocomplete: 'off', 'aria-label': caption };
  for (const [name, value] of Object.entries({ ...common, ...attributes })) field.setAttribute(name, value);
  label.append(field);
  return { label, input: field };
}

const peso = (caption: string, attributes: Record<string, string>): AddedField => {
  const field = addedField('usd-peso-field', caption, {
    class: 'box pos-money-input',
    'data-pos-money': '',
    ...attributes,
  });
  field.label.dataset.sign = '=';
  return field;
};

export const pesoFields: Readonly<Record<DollarField, AddedField>> = {
  carton_price: peso('比索整箱价', { id: 'posPesoCartonPrice', name: 'peso_carton_price' }),
  cost_price: peso('比索成本价', { name: 'peso_cost_price' }),
};

export const editorRate = addedField('usd-editor-rate', '美元汇率', {
  id: 'posEditorUsdRate',
  class: 'box pos-numeric-input',
  'data-decimals': '2',
});

export const editorStatus = document.createElement('p');
editorStatus.className = 'usd-editor-status';
editorStatus.role = 'status';
editorStatus.hidden = true;

const calculation = document.createElement('div');
calculation.id = 'posUsdCalculationRow';
calculation.className = 'sum usd-calculation-row';

const dollarCaptions: Readonly<Record<DollarField, string>> = {
  carton_price: '美元整箱价 ',
  cost_price: '美元成本价 ',
};
const ownCaptions = new Map<DollarField, string>();
const marks = new Map<string, HTMLElement>();
/**
 * The keys also decide which fields get a mark; the one for total_fee_percent stays blank in
 * dollars too.
 */
const currencies: Readonly<Record<string, string>> = {
  carton_price: 'US$',
  cost_price: 'US$',
  total_fee_percent: '',
  after_tax_price: 'ARS',
  suggested_retail_price: 'ARS',
  retail_price: 'ARS',
};

const cell = (name: string): HTMLElement | null => $(`#posProductEditForm [data-pos-field="${name}"]`);
/**
 * The first node is the caption's text: writing to it alone leaves the mark behind it in place.
 */
const captionOf = (name: string): ChildNode | null => cell(name)?.querySelector('.cap')?.firstChild ?? null;

export function addEditorFields(): void {
  for (const name of Object.keys(currencies)) {
    const mark = document.createElement('small');
    mark.className = 'usd-currency';
    captionOf(name)?.after(mark);
    marks.set(name, mark);
  }
  // Read while the form still has its own texts; after a redraw in dollars this would record the
  // dollar captions.
  for (const name of dollarFields) ownCaptions.set(name, captionOf(name)?.textContent ?? '');
  $('#posProductEditForm .pos-editor-spec-unit')?.append(editorRate.label);
  arrange();
}

/** Only what stands elsewhere is moved: a field that is moved loses the cursor. */
function standsAfter(element: Element, place: Element | null | undefined): void {
  if (place && place.nextElementSibling !== element) place.after(element);
}

/**
 * One cell that stands elsewhere is enough to append them all, which keeps the order of names;
 * appending just that one would put it last.
 */
function contains(row: Element | null, names: readonly string[]): void {
  const cells = names.map(cell).filter((element) => element !== null);
  if (row && cells.some((element) => element.parentElement !== row)) row.append(...cells);
}

/** The editor puts its own cells back in their places whenever it turns to another product. */
export function arrange(): void {
  const [taxRow, saleRow] = [$('#posEditorTaxRow'), $('#posEditorSaleRow')];
  for (const name of dollarFields) standsAfter(pesoFields[name].label, cell(name));
  if (isAndroidHost()) gatherCalculation(taxRow, saleRow);
  // Comes after gatherCalculation, which may append cells to the tax row behind the status line.
  if (taxRow?.lastElementChild !== editorStatus) taxRow?.append(editorStatus);
}

/** Four amounts fill the phone's row: what follows from them gets one of its own. */
function gatherCalculation(taxRow: Element | null, saleRow: Element | null): void {
  const isOn = isInDollars();
  standsAfter(calculation, taxRow);
  calculation.hidden = !isOn;
  if (isOn) {
    contains(calculation, ['total_fee_percent', 'after_tax_price', 'profit_percent']);
    return;
  }
  // In pesos the cells must leave the calculation row, which is hidden now and would hide them
  // too.
  contains(taxRow, ['total_fee_percent', 'after_tax_price']);
  const profit = cell('profit_percent');
  if (profit && profit.parentElement !== saleRow) saleRow?.prepend(profit);
}

function drawRate(isOn: boolean): void {
  const { label, input: field } = editorRate;
  // Example: in pesos with the layout at USD, the rate shows while choice is null or 'on', and
  // hides at 'off'.
  label.hidden = !isOn && !(layoutCurrency() === 'USD' && phoneMode.choice !== 'off');
  field.disabled = controls.rate.disabled;
  // A field with the cursor keeps its text, since reformatting would disturb the typing.
  if (document.activeElement !== field) field.value = format(input(controls.rate.value));
}

function drawCaptions(isOn: boolean): void {
  for (const [name, mark] of marks) mark.textContent = isOn ? (currencies[name] ?? '') : '';
  for (const name of dollarFields) {
    const caption = captionOf(name);
    const text = isOn ? dollarCaptions[name] : ownCaptions.get(name);
    if (caption && text !== undefined && caption.textContent !== text) caption.textContent = text;
  }
}

function drawPesos(isOn: boolean): void {
  const { costARS, cartonARS } = conversion();
  const amounts = { cost_price: costARS, carton_price: cartonARS };
  for (const name of dollarFields) {
    const { label, input: field } = pesoFields[name];
    const dollars = editorField(name);
    label.hidden = !isOn || cell(name)?.hidden === true;
    field.disabled = dollars?.disabled ?? false;
    field.readOnly = dollars?.readOnly ?? false;
    // In pesos even a focused field goes on to be emptied, so no converted amount stays behind.
    if (isOn && document.activeElement === field) continue;
    field.setCustomValidity('');
    field.value = isOn ? format(amounts[name], 2) : '';
  }
}

export function redraw(): void {
  // In panel mode the controls don't speak for a product, so load turns it off before its own
  // redraw.
  if (panelMode.isOn) return;
  const isOn = isInDollars();
  editorForm()?.classList.toggle('usd-dual-prices', isOn);
  arrange();
  drawRate(isOn);
  drawCaptions(isOn);
  drawPesos(isOn);
  // In pesos the calculated prices aren't asked for here, so resumePrices does that itself.
  if (isOn) services.updatePosCalculatedPrices();
}
