import { Maskito, type MaskitoPreprocessor } from '@maskito/core';
import { maskitoNumberOptionsGenerator } from '@maskito/kit';
import { quantity } from '../numbers/amounts';
import { editingNumber, parseNumber } from '../numbers/argentine-numbers';
import { withoutPoints } from '../numbers/decimal-text';
import { refuseNoNumber } from '../numbers/number-signs';
import { amountReadings, type Typing, typeOn } from '../numbers/typed-keys';

/** Fields in which an amount takes its form while it is typed: "1.234,50". */

interface AmountMask {
  decimals?: number;
  max?: number;
}

/** A pasted "1234.50" comes from where points divide. */
const readPasted: MaskitoPreprocessor = ({ elementState, data }) => ({
  elementState,
  data: data.length > 1 && data.includes('.') ? editingNumber(data) || data : data,
});

/**
 * Some keyboards have a point and no comma. It divides until a third digit shows that it groups: "12.50", but "1.500".
 */
function readTypedPoints(decimals: number): MaskitoPreprocessor {
  let typing: Typing | undefined;
  return ({ elementState, data }, action) => {
    const { value, selection } = elementState;
    const [before, after] = [withoutPoints(value.slice(0, selection[0])), value.slice(selection[1])];
    if (action !== 'insert' || after || !/^[\d.,]$/.test(data)) {
      if (action !== 'validation') typing = undefined;
      return { elementState, data };
    }
    typing = typeOn(typing, before, data, amountReadings(decimals));
    return { elementState: { value: '', selection: [0, 0] }, data: typing.shown };
  };
}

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
  const reading = max < 1000 ? [readPasted] : [readPasted, readTypedPoints(decimals)];
  field.addEventListener('beforeinput', refuseNoNumber);
  new Maskito(field, { ...options, preprocessors: [...reading, ...(options.preprocessors ?? [])] });
}

/** The amount that the field shows; NaN while it is empty. */
export const amountIn = (field: HTMLInputElement): number => parseNumber(field.value) ?? Number.NaN;

/** Shows an amount with at least so many decimals; nothing for none. */
export function showAmount(field: HTMLInputElement, amount: unknown, atLeast = 0): void {
  const number = amount === '' ? null : parseNumber(amount);
  field.value = number === null ? '' : quantity(number, { atLeast, atMost: 2 });
}
