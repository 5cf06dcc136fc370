import { plainDecimal } from '../../ui/numbers/argentine-numbers';
import { bareNumber } from '../../ui/numbers/plain-signs';

/** What people type into the edit dialog, as decimals that are never rounded. */

const notANumber = '请输入有效数值';

/** "1.234,50" and "1,234.50" as "1234.5"; null for an empty text, fails for what is no number. */
export function parseBatchDecimal(typed: string): string | null {
  const text = bareNumber(typed);
  if (!text) return null;
  const plain = /^[+-]?[\d.,]+$/.test(text) ? plainDecimal(text.replace('+', '')) : null;
  if (plain === null) throw new Error(notANumber);
  const [whole = '', decimals = ''] = plain.replace('-', '').split('.');
  const fraction = decimals.replace(/0+$/, '');
  const size = `${whole.replace(/^0+/, '') || '0'}${fraction && `.${fraction}`}`;
  return plain.startsWith('-') && size !== '0' ? `-${size}` : size;
}

/** The same, null also for what is no number. */
export function readBatchDecimal(typed: string): string | null {
  try {
    return parseBatchDecimal(typed);
  } catch {
    return null;
  }
}

/** How a field shows its number once the cursor has left it; what is no number stays as it was typed. */
export function batchDecimalInputText(typed: string): string {
  return readBatchDecimal(typed)?.replace('.', ',') ?? typed.trim();
}
