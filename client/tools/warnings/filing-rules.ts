/*
 * Judges a filing and gives back the first objection, or an empty text or null when there is none.
 * The checks of number, name and period also stand alone, so that fields can be judged while they
 * are filled in; `filingProblem` runs them in turn and adds colour, date format and note length.
 * Nothing here reads the page or the clock: today is handed in.
 */
import type { ProductRiskFiling } from '../../../contract/product-risk';
import type { Day } from '../../../contract/values';
import { checkDigit } from '../../core/values/ean13';
import { isDay } from '../../ui/dates/values';

/** What may be filed about a product; the form and the server go by the same rules. */

/** As it was filled in: there may be no colour yet. */
export type FilledFiling = Omit<ProductRiskFiling, 'color'> & { color: string };

export interface FilingProblem {
  field: keyof ProductRiskFiling;
  message: string;
}

const longestName = 30;
const longestNote = 50;

/**
 * Padding with zeros in front lets the EAN-13 sum serve, since its weights count from the right
 * end. For 77900012 it is 7×3 + 7 + 9×3 + 0 + 0 + 0 + 1×3 = 58, and 2 more make 60.
 */
const isEan8 = (digits: string): boolean => checkDigit(digits.slice(0, 7).padStart(12, '0')) === Number(digits[7]);

/** Empty for the 8-digit code on a package. */
export function numberProblem(text: string): string {
  const number = text.trim();
  if (/\D/.test(number)) return '号码只能输入数字';
  if (number.length !== 8) return '请输入完整的8位号码';
  return isEan8(number) ? '' : '请输入有效的8位商品条码';
}

/**
 * NFKC turns full-width letters and digits into the plain ones, so both ways of typing are judged
 * alike.
 */
export const normalName = (text: string): string => text.normalize('NFKC').trim().replace(/\s+/g, ' ');

const isChinese = (character: string): boolean => /[\u3400-\u9fff\uf900-\ufaff]/.test(character);
/**
 * Digits and Chinese characters belong to none of these classes, which is how they come to be
 * refused.
 */
const isAllowed = (character: string): boolean => /[\s\p{Script=Latin}\p{P}\p{S}]/u.test(character);

export function nameProblem(text: string): string {
  // Spread into whole characters, so one made of two UTF-16 units counts once towards the limit.
  const characters = [...normalName(text)];
  if (characters.length === 0) return '请填写名称';
  if (characters.length > longestName) return `名称最多${longestName}个字符`;
  const refused = characters.find((character) => !isAllowed(character));
  if (refused !== undefined) {
    if (/\d/.test(refused)) return '名称不能包含数字';
    return isChinese(refused) ? '名称不能使用中文' : '名称只能使用英文字母和允许的符号';
  }
  // Needed because signs alone get this far: `¡…!` has nothing refused in it, but no letter
  // either.
  return characters.some((character) => /\p{Script=Latin}/u.test(character)) ? '' : '名称至少要有一个英文字母';
}

type Period = Pick<ProductRiskFiling, 'transaction_start_date' | 'transaction_end_date'>;

export function periodProblem(
  { transaction_start_date: start, transaction_end_date: end }: Period,
  today: Day,
): FilingProblem | null {
  // Text comparison gives the order of days only for the form YYYY-MM-DD. Equal days pass, and an
  // empty date skips the checks it takes part in.
  if (start && end && start > end) return { field: 'transaction_start_date', message: '开始时间不能晚于结束时间' };
  if (start && start > today) return { field: 'transaction_start_date', message: '开始时间不能晚于今天' };
  if (end && end > today) return { field: 'transaction_end_date', message: '结束时间不能晚于今天' };
  return null;
}

/** The first thing that speaks against it, in the order of the form. */
export function filingProblem(filing: FilledFiling, today: Day): FilingProblem | null {
  const { barcode, product_name, color, transaction_start_date: start, transaction_end_date: end, note } = filing;
  const number = numberProblem(barcode);
  if (number) return { field: 'barcode', message: number };
  const name = nameProblem(product_name);
  if (name) return { field: 'product_name', message: name };
  if (color !== 'pink' && color !== 'blue') return { field: 'color', message: '颜色只能选择粉色或蓝色' };
  // The format has to be settled before `periodProblem`, whose comparison means nothing for a text
  // such as `31/12/2026`.
  if (start && !isDay(start)) return { field: 'transaction_start_date', message: '开始时间格式无效' };
  if (end && !isDay(end)) return { field: 'transaction_end_date', message: '结束时间格式无效' };
  const period = periodProblem(filing, today);
  if (period) return period;
  return [...(note ?? '')].length > longestNote ? { field: 'note', message: `简短备注最多${longestNote}字` } : null;
}
