import { editorField, editorForm, isEditorOpen } from '../../core/navigation/product-editor';
import { cartonQuantity, currentRate, isInDollars, readAmount, showAmount } from './amounts';
import { divide, dollarPrecisionAllowed, format, input, multiply } from './arithmetic';
import { controls } from './controls';
import { editorRate, pesoFields, redraw } from './editor-fields';
import { type DollarField, dollarFields, entry, markEdited } from './entry';
import { layoutCurrency, presentIntent } from './intent';
import { isRefusedRate } from './rate';
import { tooPrecise } from './record';
import { say, sayForAWhile } from './status';
import { switchCurrency } from './switching';

/** What happens in the editor while somebody types dollars, pesos or the rate between them. */

const isDollarField = (name: string): name is DollarField => dollarFields.some((field) => field === name);

/** Brings carton price and cost into step; the peso amounts follow. */
export function link(changed: string): boolean {
  if (!isInDollars()) return false;
  const form = editorForm();
  if (form && isDollarField(changed)) {
    form.dataset.posCartonPriceBasis = changed;
    entry.source = changed === 'carton_price' ? 'carton' : 'unit';
  }
  const quantity = cartonQuantity();
  const [cost, carton] = [readAmount('cost_price'), readAmount('carton_price')];
  // Nobody has typed a price yet: then the other one follows from the price that was given when the product was saved.
  const basis = form?.dataset.posCartonPriceBasis ?? (entry.source === 'carton' ? 'carton_price' : 'cost_price');
  if (quantity && quantity.n > 0n) {
    if (basis === 'cost_price' && cost) showAmount('carton_price', multiply(cost, quantity));
    else if (basis === 'carton_price' && carton) showAmount('cost_price', divide(carton, quantity));
  }
  redraw();
  return true;
}

export function formatField(field: HTMLInputElement, ungrouped = false): boolean {
  const { name } = field;
  if (!isInDollars() || !isDollarField(name) || field !== editorField(name)) return false;
  const amount = readAmount(name);
  if (amount || !field.value.trim()) showAmount(name, amount, !ungrouped);
  return true;
}

/** What a field would hold after the insertion. */
function textAfter({ data }: InputEvent, { value, selectionStart, selectionEnd }: HTMLInputElement): string {
  return value.slice(0, selectionStart ?? value.length) + (data ?? '') + value.slice(selectionEnd ?? value.length);
}

/** The fields take no more decimals than they may hold; here the user is told why. */
function explainPrecision(event: InputEvent): void {
  const { target: field, data, inputType } = event;
  if (!(field instanceof HTMLInputElement) || !isInDollars() || !isDollarField(field.name)) return;
  if (!data || !inputType.startsWith('insert')) return;
  const isGrouped = window.VarnoArgentinaNumbers?.groupsWhileEditing(field) === true;
  const [start, end] = [field.selectionStart ?? 0, field.selectionEnd ?? 0];
  const part = (text: string): string => (isGrouped ? text.replaceAll('.', '') : text);
  const typed = isGrouped && data === '.' ? ',' : data;
  if (dollarPrecisionAllowed(part(field.value.slice(0, start)) + typed + part(field.value.slice(end)))) return;
  event.preventDefault();
  sayForAWhile(tooPrecise);
}

const followed = ['cost_price', 'carton_price', 'carton_quantity', 'peso_cost_price', 'peso_carton_price'];

function follow({ target: field }: Event): void {
  if (!(field instanceof HTMLInputElement)) return;
  if (isEditorOpen() && (followed.includes(field.name) || field === editorRate.input)) markEdited();
  // From now on the text says all there is.
  if (isDollarField(field.name)) delete entry.exactUsd[field.name];
}

function takePesos(name: DollarField): void {
  const { input: field } = pesoFields[name];
  const dollars = editorField(name);
  if (!isInDollars() || field.readOnly || field.disabled || dollars?.readOnly || dollars?.disabled) return;
  const [pesos, rate] = [input(field.value), currentRate()];
  const isUnreadable = field.value.trim() !== '' && !pesos;
  field.setCustomValidity(rate ? (isUnreadable ? '请填写有效比索金额' : '') : '请先填写有效汇率');
  if (!rate) say('');
  if (!field.validity.valid) return;
  showAmount(name, divide(pesos, rate));
  link(name);
}

function bindPesoField(name: DollarField): void {
  const { input: field } = pesoFields[name];
  const show = (isGrouped: boolean): void => {
    if (field.validity.valid) field.value = format(input(field.value), 2, isGrouped);
  };
  field.addEventListener('input', () => takePesos(name));
  field.addEventListener('focus', () => {
    show(false);
    window.selectPosEditorFieldValue?.(field);
  });
  field.addEventListener('blur', () => show(true));
}

/** For both fields of the rate: what makes no rate can't be typed. */
export function bindRateField(field: HTMLInputElement, changed: () => void): void {
  let accepted = '';
  const accept = (): void => {
    accepted = isRefusedRate(field.value) ? '' : field.value;
  };
  field.addEventListener('focus', () => {
    field.value = format(input(field.value), 12, false);
    accept();
    window.selectPosEditorFieldValue?.(field);
  });
  field.addEventListener('beforeinput', (event) => {
    if (!isRefusedRate(field.value)) accepted = field.value;
    const isTyped = event.inputType.startsWith('insert') && Boolean(event.data);
    if (isTyped && isRefusedRate(textAfter(event, field))) event.preventDefault();
  });
  field.addEventListener('input', () => {
    if (isRefusedRate(field.value)) {
      field.value = accepted;
      return;
    }
    accepted = field.value;
    changed();
  });
  field.addEventListener('blur', () => {
    field.value = format(input(field.value));
  });
}

/** The rate typed here is the open product's own. */
function takeRate(): void {
  controls.rate.value = editorRate.input.value;
  controls.shared.checked = false;
  say('当前商品单独汇率，不会修改设备汇率。');
  redraw();
}

/** Who has asked for dollars before there was a rate gets them now. */
function useRate(): void {
  const isAwaited = layoutCurrency() === 'USD' && presentIntent().enabled === true && !isInDollars();
  if (!isAwaited || !currentRate() || window.VarnoAndroidDeferredSave?.protectsInputs()) return;
  switchCurrency(true);
  markEdited();
}

export function startTyping(form: HTMLFormElement): void {
  form.addEventListener('beforeinput', explainPrecision);
  // Before the fields' own rules, which already work with the new amount.
  form.addEventListener('input', follow, true);
  for (const name of dollarFields) bindPesoField(name);
  bindRateField(editorRate.input, takeRate);
  editorRate.input.addEventListener('change', useRate);
}
