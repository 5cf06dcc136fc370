/*
 * Reads and writes the purchase prices in the product editor and changes them from one currency to
 * the other. What showAmount rounds for the eye it also keeps exactly, together with the text
 * shown, and readAmount takes the exact value while that text still stands. A conversion thus
 * starts from full fractions, not from three decimals. Both changes of currency read the old
 * amounts before setInDollars alters the fields' rules.
 */
import { editorField } from '../../core/navigation/product-editor';
import { services } from '../../core/services';
import { writeShownText } from '../../ui/numbers/shown-text';
import type { DollarConversion } from '../services';
import { convert, decimal, divide, format, input, stored } from './arithmetic';
import { controls } from './controls';
import { type DollarField, dollarFields, type Exact, entry } from './entry';
import { panelMode } from './intent';
import { rateOf } from './rate';

/** The purchase prices in the editor's fields: in dollars with all their digits, or in pesos to the cent. */

export const isInDollars = (): boolean => !panelMode.isOn && controls.enabled.checked;

export const currentRate = (): Exact => rateOf(controls.rate.value);

/**
 * Ten dollars shared by three pieces show as 3,333 but stay 10/3, so at a rate of 1500 the piece
 * costs 5000 pesos and not 4999.5. Once somebody types, the text differs and is read as typed.
 */
export function readAmount(name: DollarField): Exact {
  const text = editorField(name)?.value;
  const kept = entry.exactUsd[name];
  return kept && kept.shown === text ? kept.value : input(text);
}

/** Shows three decimals and keeps them all. */
export function showAmount(name: DollarField, value: Exact, isGrouped = true): void {
  const field = editorField(name);
  if (!field) return;
  const text = format(value, 3, isGrouped);
  if (isGrouped) writeShownText(field, text);
  else if (field.value !== text) field.value = text;
  // The text is read back from the field, because readAmount compares with what the field really
  // holds.
  entry.exactUsd[name] = { value, shown: field.value };
}

export const cartonQuantity = (): Exact => input(editorField('carton_quantity')?.value);

export function conversion(): DollarConversion {
  return convert({
    cost: readAmount('cost_price'),
    carton: readAmount('carton_price'),
    quantity: cartonQuantity(),
    rate: currentRate(),
    source: entry.source,
  });
}

/** Pesos as they are saved. */
export const toCents = (pesos: Exact): number | null => (pesos ? Number(decimal(pesos, 2)) : null);

/** The fields' own rules follow the currency: dollars have three decimals. */
export function setInDollars(isOn: boolean): void {
  controls.enabled.checked = isOn;
  // Kept dollars must not outlive the change: a peso text that happened to look the same would be
  // read as the old dollar value.
  if (!isOn) entry.exactUsd = {};
  for (const name of dollarFields) {
    const field = editorField(name);
    if (isOn) field?.setAttribute('step', '0.001');
    else field?.removeAttribute('step');
    if (isOn) field?.setAttribute('data-decimals', '3');
    else field?.removeAttribute('data-decimals');
  }
}

export function pesosToDollars(): void {
  const rate = currentRate();
  const pesos = dollarFields.map((name) => [name, stored(services.getPosMoneyNumber(editorField(name)))] as const);
  setInDollars(true);
  // Without a rate, or with a rate of zero, the division gives null and the amount is shown as
  // empty text.
  for (const [name, amount] of pesos) showAmount(name, divide(amount, rate));
}

export function dollarsToPesos(): void {
  // Reckoned before the change, which throws the exact dollars away.
  const { costARS, cartonARS } = conversion();
  setInDollars(false);
  services.setPosMoneyField(editorField('cost_price'), toCents(costARS));
  services.setPosMoneyField(editorField('carton_price'), toCents(cartonARS));
}
