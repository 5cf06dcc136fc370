import { bareNumber } from '../../ui/numbers/plain-signs';

const wrongAmount = '销售金额格式不对，请按 1.234,50 这样输入';

// No thousands begin with a zero: "0.750" is less than one.
const grouped = String.raw`[1-9]\d{0,2}(?:\.\d{3})+`;
const withComma = new RegExp(String.raw`^-?(?:\d+|${grouped}),\d{1,2}$`);
const wholeGrouped = new RegExp(`^-?${grouped}$`);

/** "$ 1.234,50" as "1234.50"; throws with a message for the user. */
export function receiptAmount(text: string): string {
  const typed = bareNumber(text);
  const isArgentine = withComma.test(typed) || wholeGrouped.test(typed);
  const amount = isArgentine ? typed.replaceAll('.', '').replace(',', '.') : typed;
  if (!/^-?\d{1,15}(?:\.\d{1,2})?$/.test(amount)) throw new Error(wrongAmount);
  return amount;
}
