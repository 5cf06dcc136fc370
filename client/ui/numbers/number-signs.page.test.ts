/*
 * Sends real key presses, pastes and compositions through the document's listeners and compares
 * the value that the field ends up with. The listeners and the notice service are set up once,
 * while each case starts from a new, focused field made by `open`. Native number fields report a
 * decimal point, whereas text fields keep the mark that was typed, so the same input can have two
 * expected values.
 */
import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { provide } from '../../core/services';
import { composeText, element, pasteText } from '../page-under-test';
import { startNumberSigns } from './number-signs';

const notice = vi.fn();
const fields = { native: '<input type="number" step="any">', text: '<input inputmode="decimal">' };

beforeAll(() => {
  startNumberSigns();
  provide({ notice });
});
// The mock is shared by all cases, and the refusal table counts its calls from zero.
beforeEach(() => notice.mockClear());

function open(kind: keyof typeof fields): HTMLInputElement {
  document.body.innerHTML = fields[kind];
  const field = element<HTMLInputElement>('input');
  field.focus();
  return field;
}

test.each([
  ['10,5', '10.5'],
  ['10，5', '10.5'],
  ['10。5', '10.5'],
  ['１０．５', '10.5'],
  ['-10,25', '-10.25'],
  ['1.460,50', '1460.50'],
  ['1,460.50', '1460.50'],
  ['1.460.000', '1460000'],
  ['1.460.000,5', '1460000.5'],
  ['1.460', '1.460'],
  ['1.460,{Backspace}{Backspace}5', '1465'],
  ['1e3', '13'],
  ['1.5{ArrowLeft},', '1.5'],
  ['12,,5', '12.5'],
  ['5-', '5'],
  ['5{Home}-', '-5'],
  // The way to the next row, where there is one.
  ['24{ArrowDown}', '24'],
])('%s typed into a native field is %s', async (keys, value) => {
  const field = open('native');
  await userEvent.keyboard(keys);
  expect(field.value).toBe(value);
});

// An empty expected value means that the text was refused whole, which must give exactly one
// notice. "1,2,3" has no foreign sign and is refused all the same.
test.each([
  ['native', 'pasted', pasteText, '12，5', '12.5'],
  ['native', 'pasted', pasteText, '$ 1.460,50', '1460.50'],
  ['native', 'pasted', pasteText, '1e3', ''],
  ['native', 'pasted', pasteText, '1,2,3', ''],
  ['native', 'composed', composeText, '12，5', '12.5'],
  ['native', 'composed', composeText, '1.460,5', '1460.5'],
  ['native', 'composed', composeText, '１２', '12'],
  ['native', 'composed', composeText, '12五', ''],
  ['text', 'pasted', pasteText, '$ 1460，50', '$ 1460,50'],
  ['text', 'pasted', pasteText, 'doce', ''],
  ['text', 'composed', composeText, '1460。5', '1460.5'],
  ['text', 'composed', composeText, '12五', ''],
] as const)('a %s field keeps what is %s only as a whole number', async (kind, _, write, text, value) => {
  const field = open(kind);
  await write(text);
  expect(field.value).toBe(value);
  expect(notice).toHaveBeenCalledTimes(value ? 0 : 1);
});

test.each(['native', 'text'] as const)('a mark composed between the digits of a %s field stays there', async (kind) => {
  const field = open(kind);
  await userEvent.keyboard('125{ArrowLeft}');
  // The caret stands between 12 and 5, so the mark and the 7 make 12,75; a caret lost to the end
  // would give another number.
  await composeText('，');
  await userEvent.keyboard('7');
  expect(field.value).toBe(kind === 'native' ? '12.75' : '12,75');
});
