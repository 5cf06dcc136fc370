/*
 * Checks that asStored restores the stored value where the form merely writes it differently:
 * 10.13 goes back to 10.129, while 10.14 stays as a change.
 */
import { expect, test } from 'vitest';
import { asStored } from './as-stored';

const product = { name: 'Yerba Mate', cost_price: 10.129, retail_price: 15.555 };

test.each([
  ['untouched fields', { name: 'YERBA MATE', cost_price: 10.13, retail_price: 15.555 }, product],
  ['a new name', { name: 'YERBA' }, { name: 'YERBA' }],
  ['a new cost', { cost_price: 10.14 }, { cost_price: 10.14 }],
  ['a status that the product never had', { product_form: 'NORMAL' }, { product_form: undefined }],
])('%s', (_, input, stored) => {
  expect(asStored(product, input)).toEqual(stored);
});
