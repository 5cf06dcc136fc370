import { quantity } from '../../ui/numbers/amounts';

const highest = 999_999_999;
const highestShown = '999.999.999';

export const specificationMessage = (isEmpty: boolean, specification: number): string => {
  if (isEmpty) return '请填写规格';
  return specification > 0 && specification <= highest ? '' : `规格要大于 0，最多 ${highestShown}`;
};

export const retailPriceMessage = (isEmpty: boolean, price: number | null): string => {
  if (isEmpty) return '请填写零售价';
  return price !== null && price > 0 && price <= highest ? '' : `零售价要大于 0，最多 ${highestShown}`;
};

/** Cost and carton price may stay empty. */
export const optionalPriceMessage = (name: string, isEmpty: boolean, price: number | null): string =>
  isEmpty || (price !== null && price >= 0 && price <= highest) ? '' : `${name}要填 0 到 ${highestShown}，或者留空`;

type Limits = Pick<HTMLInputElement, 'min' | 'max' | 'validity'>;

/** What is wrong with a number that passes its field's limits: the browser would say it in the computer's language. */
export function limitMessage({ min, max, validity }: Limits): string {
  if (validity.badInput) return '请填写数字';
  if (validity.stepMismatch) return '小数位数太多';
  const [least, most] = [min, max].map((limit) => limit && quantity(Number(limit), { atMost: 6 }));
  if (validity.rangeUnderflow || validity.rangeOverflow) return most ? `要填 ${least} 到 ${most}` : `最少要填 ${least}`;
  return '';
}
