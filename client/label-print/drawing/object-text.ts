/*
 * Builds an object's text in a fixed order: the raw text or field value, then the number format,
 * then the currency sign, then prefix and suffix. The format comes first because it recognises an
 * amount only when the whole text is one, and because it can put a "$" in front that is taken off
 * afterwards.
 */
import type { TextObject } from '../../../contract/label-layout';
import type { FieldTexts } from './field-texts';
import { moneyText, readDecimal, withoutZeros } from './money';

type Shown = Pick<
  TextObject,
  'type' | 'id' | 'text' | 'field' | 'number_format' | 'currency_symbol' | 'prefix' | 'suffix'
>;

const needsUnitData = ['fr3_unit_price', 'fr3_price_without_tax'];
/** "$ 1.234,56 kg": sign, whole part, decimals and whatever comes after the amount. */
const money = /^\$?\s*(-?)(\d{1,3}(?:\.\d{3})+|\d+)(?:,(\d{1,2}))?(\s.*)?$/s;

/** The one text that an object of a label shows. */
export function objectText(object: Shown, texts: FieldTexts): string {
  const formatted = inFormat(ownText(object, texts), object.number_format);
  const shown = object.currency_symbol === false ? formatted.replace(/^\$\s*/, '') : formatted;
  return `${object.prefix ?? ''}${shown}${object.suffix ?? ''}`;
}

function ownText({ type, id, text, field = '' }: Shown, texts: FieldTexts): string {
  const found = type === 'text' ? text : texts[field];
  // An empty text counts as found; only a missing one fails.
  if (found !== undefined) return found;
  if (needsUnitData.includes(field)) throw new Error('本机打印的税率或单位换算资料尚未就绪');
  throw new Error(`商品缺少价签字段：${field || id}`);
}

/**
 * "$ 1.234,50 kg" becomes "1234.5 kg" as plain and stays as it is as short; the remaining format
 * gives "$ 1,234.50 kg". Text that isn't an amount passes unchanged.
 */
function inFormat(text: string, format: TextObject['number_format']): string {
  const [, sign, whole, decimals = '0', rest = ''] = money.exec(text) ?? [];
  if (!format || whole === undefined) return text;
  if (format === 'short') return withoutZeros(text);
  const amount = `${sign}${whole.replaceAll('.', '')}.${decimals}`;
  return (format === 'plain' ? shortest(amount) : moneyText(readDecimal(amount), true)) + rest;
}

/**
 * Relies on the decimal point that inFormat always writes: "100.0" loses ".0", while a bare "100"
 * would shrink to "1".
 */
const shortest = (amount: string): string => amount.replace(/\.?0+$/, '').replace(/^(-?)0+(?=\d)/, '$1');
