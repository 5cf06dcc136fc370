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
