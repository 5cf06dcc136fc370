import { Maskito, type MaskitoPreprocessor } from '@maskito/core';
import { maskitoNumberOptionsGenerator } from '@maskito/kit';
import { quantity } from '../numbers/amounts';
import { editingNumber, parseNumber } from '../numbers/argentine-numbers';

/** Fields in which an amount takes its form while it is typed: "1.234,50". */

export interface AmountMask {
  decimals?: number;
  max?: number;
}

/** Typed points only group, but a pasted "1234.50" comes from where they divide. */
const readPasted: MaskitoPreprocessor = ({ elementState, data }) => ({
  elementState,
  data: data.length > 1 && data.includes('.') ? editingNumber(data) || data : data,
});

export function maskAmount(field: HTMLInputElement, { decimals = 2, max = 999_999_999 }: AmountMask = {}): void {
  field.type = 'text';
  field.inputMode = 'decimal';
  field.autocomplete = 'off';
  // Where nothing can be grouped, as in a percentage, a point divides like the comma.
  const points = max < 1000 ? { thousandSeparator: '', decimalPseudoSeparators: ['.'] } : { thousandSeparator: '.' };
  const options = maskitoNumberOptionsGenerator({
    min: 0,
    max,
    maximumFractionDigits: decimals,
    decimalSeparator: ',',
    decimalPseudoSeparators: [],
    ...points,
  });
  new Maskito(field, { ...options, preprocessors: [readPasted, ...(options.preprocessors ?? [])] });
}

/** The amount that the field shows; NaN while it is empty. */
export const amountIn = (field: HTMLInputElement): number => parseNumber(field.value) ?? Number.NaN;

/** Shows an amount with at least so many decimals; nothing for none. */
export function showAmount(field: HTMLInputElement, amount: unknown, atLeast = 0): void {
  const number = amount === '' ? null : parseNumber(amount);
  field.value = number === null ? '' : quantity(number, { atLeast, atMost: 2 });
}
