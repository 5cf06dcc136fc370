import { expect, test } from 'vitest';
import { amountsIn } from './amounts';

const read = (text: string): string[] =>
  amountsIn({ text, left: 0, right: 100, middle: 0, height: 10 }).map((amount) => amount.text);

test.each([
  ['AR$ 12 $ 1.500,50', ['12', '1.500,50']],
  ['$1.234$2.345', ['1.234', '2.345']],
  ['$ 1.460.-', ['1.460']],
  ['12 $1.460,-$980.-', ['12', '1.460', '980']],
  ['12,5 kg', []],
  // The text on which the import of a whole list would fail.
  [`${'1'.repeat(5000)}x`, []],
])('the numbers of %s', (text, numbers) => {
  expect(read(text)).toEqual(numbers);
});
