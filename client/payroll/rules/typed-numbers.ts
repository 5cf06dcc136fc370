import { plainSigns } from '../../ui/numbers/plain-signs';

/** Numbers as payroll's fields hold them: a comma between the thousands, a point before the decimals. */

const written = new Intl.NumberFormat('en-US', { maximumFractionDigits: 2 });

/** For a field that shows a stored amount: "500,000.5". */
export const amountInField = (amount: number): string => written.format(amount);

/** "850.000", as the rest of the shop writes it. */
const thousandsByPoints = /^[1-9]\d{0,2}(?:\.\d{3})+$/;

/** What a field for money keeps of what was typed; `pointed` is what it kept when points last stood between thousands. */
export function groupedAmount(typed: string, pointed = ''): string {
  const amount = plainSigns(typed).replace(/[^\d.,]/g, '');
  const asTyped = pointed && amount.startsWith(pointed) ? amount.replaceAll(',', '.') : amount;
  const plain = thousandsByPoints.test(asTyped) ? asTyped.replaceAll('.', '') : amount.replaceAll(',', '');
  const [whole = '', ...decimals] = plain.split('.');
  if (!whole) return '';
  const grouped = whole.replace(/^0+(?=\d)/, '').replace(/\B(?=(\d{3})+$)/g, ',');
  return grouped + decimalsOf(decimals);
}

/** What a field for a percentage keeps of what was typed, whichever mark stands before the decimals. */
export function plainPercentage(typed: string): string {
  const [whole = '', ...decimals] = plainSigns(typed)
    .replaceAll(',', '.')
    .replace(/[^\d.]/g, '')
    .split('.');
  return (whole || (decimals.length ? '0' : '')) + decimalsOf(decimals);
}

/** With the point as soon as it is typed, or nobody could type what follows it. */
const decimalsOf = (parts: readonly string[]): string => (parts.length ? `.${parts.join('').slice(0, 2)}` : '');
