/*
 * Holds the limits of the batch fields that are plain numbers, and turns their typed text into a
 * number or an error. The table of limits is the one source: its keys make up the type and the
 * guard, and its values drive both the check and the range quoted in the message. A field added to
 * the table is therefore accepted, checked and explained without further code here.
 */
import { count } from '../../ui/numbers/amounts';
import { type BatchField, batchFieldLabels } from '../batch-changes-choices/dialog-fields';
import { readBatchDecimal } from './decimals';

/** The fields that hold a number of their own, and what each takes. */

interface Limits {
  /**
   * Both ends are allowed themselves, unless aboveLeast shuts out the lower one.
   */
  least: number;
  most: number;
  /** Digits after the decimal mark. */
  decimals?: number;
  /**
   * With least 0 this refuses 0 but takes 0.1.
   */
  aboveLeast?: boolean;
}

const amount: Limits = { least: 0, most: 999_999_999 };
const measure: Limits = { least: 0, most: 999_999 };

const limits = {
  specification: { ...amount, aboveLeast: true },
  carton_quantity: { ...amount, decimals: 4 },
  total_fee_percent: { least: -100, most: 1000 },
  profit_percent: { least: 0, most: 1000 },
  pallet_carton_count: { ...amount, decimals: 0 },
  package_weight_kg: measure,
  carton_length_cm: measure,
  carton_width_cm: measure,
  carton_height_cm: measure,
} satisfies { [key in BatchField]?: Limits };

export type BatchNumberField = keyof typeof limits;

export const isBatchNumberField = (key: BatchField): key is BatchNumberField => key in limits;

function range({ least, most, decimals, aboveLeast }: Limits): string {
  const kind = decimals === 0 ? '整数' : '数字';
  // Zero and no limit both leave this out: zero is already told by the word for whole numbers.
  const rest = decimals ? `，最多 ${decimals} 位小数` : '';
  return aboveLeast
    ? `大于 ${count(least)}、不超过 ${count(most)} 的${kind}`
    : `${count(least)} 到 ${count(most)} 的${kind}${rest}`;
}

/** Fails, and says what the field takes, when the text isn't that. */
export function readBatchNumber(key: BatchNumberField, typed: string): number {
  // The wider type lets the optional limits be read on entries that don't set them.
  const field: Limits = limits[key];
  const text = readBatchDecimal(typed);
  // Unreadable text becomes NaN, which fails both comparisons below, so it gets the same message
  // as a number out of range.
  const number = Number(text ?? Number.NaN);
  // Counted on the text: 0.125 gives 3, and a number without a point gives 0.
  const decimals = text?.split('.')[1]?.length ?? 0;
  const isTaken =
    number >= field.least &&
    number <= field.most &&
    !(field.aboveLeast && number === field.least) &&
    decimals <= (field.decimals ?? Number.POSITIVE_INFINITY);
  if (!isTaken) throw new Error(`请核对${batchFieldLabels[key]}：要填 ${range(field)}`);
  return number;
}
