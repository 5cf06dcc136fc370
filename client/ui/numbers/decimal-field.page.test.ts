/*
 * Drives the decimal fields by keyboard, paste and composition in a page that pretends to be the
 * desktop shell. The document listeners are registered once and outlive the markup, which is new
 * for each test. Fields in the editor form group their thousands during editing; the batch cell
 * outside it does not. Expected texts from `type` carry the caret as a bar.
 */
import { beforeAll, beforeEach, describe, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { provide } from '../../core/services';
import { composeText, element, pasteText, pretendHost } from '../page-under-test';
import { refreshForm } from './decimal-field';
import { startDecimalFields } from './decimal-handlers';

const field = (name: string): HTMLInputElement => element(`[name="${name}"], [data-batch-value="${name}"]`);

beforeAll(() => {
  provide({ notice: vi.fn() });
  // This has to come before startDecimalFields, which asks for the host once and adds no decimal
  // listeners outside a native app.
  pretendHost('VarnoWindows/2.0');
  startDecimalFields();
});
beforeEach(() => {
  document.body.innerHTML = `
    <form id="posProductEditForm">
      <input name="cost_price">
      <input name="specification" type="number" min="0.0001" max="999999999" step="0.0001">
      <input name="profit_percent" type="number" min="0" max="1000" step="0.01">
      <input name="total_fee_percent" type="number" step="0.01">
      <input id="posInventoryDelta" name="stock" step="0.0001">
    </form>
    <input data-batch-value="carton_quantity">`;
});

/** Types into a field that shows a text with the caret at the bar; answers the same way. */
async function type(input: HTMLInputElement, shown: string, keys: string): Promise<string> {
  const caret = shown.indexOf('|');
  input.value = shown.replace('|', '');
  // Focus comes before the caret: focusin turns a number field into a text field, and a number
  // field throws on setSelectionRange.
  input.focus();
  input.setSelectionRange(caret, caret);
  await userEvent.keyboard(keys);
  const { value, selectionStart } = input;
  return `${value.slice(0, selectionStart ?? 0)}|${value.slice(selectionStart ?? 0)}`;
}

function paste(input: HTMLInputElement, text: string): string {
  input.focus();
  input.select();
  pasteText(text);
  return input.value;
}

describe('a price in the product editor', () => {
  // A price has no step, so it takes two decimals. With 1.2345 the point is a decimal mark up to
  // 1,23; the 4 completes a group of three and makes it 1.234, and the 5 then gives 12.345.
  // Deleting just a grouping point brings it back, so only the caret moves.
  test.each([
    ['|', '1234', '1.234|'],
    ['|', '1234,567', '1.234,56|'],
    ['|', '1234.5', '1.234,5|'],
    ['|', '-12345', '-12.345|'],
    ['1|2.345', '9', '19|2.345'],
    ['12.345|', '.', '12.345,|'],
    ['1|.234.567', '.', '1|.234.567'],
    ['12.|345', '{Backspace}', '12|.345'],
    ['12|.345', '{Delete}', '12.|345'],
    ['12.3|45', '{Backspace}', '1.2|45'],
    ['12.3|45', '{Delete}{Delete}', '123|'],
    ['1.234|', '{Backspace}', '123|'],
    ['|', '1234,5,', '1.234,5|'],
    ['1.2|34', 'x-', '1.2|34'],
    ['|', '1.99', '1,99|'],
    ['|', '1.990,50', '1.990,50|'],
    ['|', '1,990.50', '1.990,50|'],
    ['|', '-12.345.678,9', '-12.345.678,9|'],
    ['|', '1.990{Backspace}{Backspace}5,5', '195,5|'],
    ['|', '12,,50', '12,50|'],
    ['|', '15a00', '1.500|'],
    ['|', '$ 1.234.567,89', '1.234.567,89|'],
    ['|', '12，5', '12,5|'],
    ['|', '1.2345', '12.345|'],
  ])('%s and the keys %s show %s', async (shown, keys, expected) => {
    expect(await type(field('cost_price'), shown, keys)).toBe(expected);
  });

  test('a key that was refused means nothing once the field has been left', async () => {
    const input = field('cost_price');
    // The 5 is refused as a third decimal but remembered: a point right after it would make the
    // keys "1,995.", which read as 1995. Focusing again forgets them.
    await type(input, '|', '1,995');
    input.blur();
    input.focus();
    input.setSelectionRange(9, 9);
    await userEvent.keyboard('.');
    expect(input.value).toBe('1,99');
  });

  // Text in display form keeps its decimals, so 1.234,5 stays as it is, while 1234.5 goes through
  // editingNumber and gets two. A refused paste brings back the accepted 77.
  test.each([
    ['1234.5', '1.234,50'],
    ['1.234,5', '1.234,5'],
    ['1,234.50', '1.234,50'],
    ['$ 1.234,50', '1.234,50'],
    ['1.500', '1.500'],
    ['12.3456', '77'],
    ['doce', '77'],
  ])('pasting %s over 77 shows %s', async (pasted, shown) => {
    await type(field('cost_price'), '|', '77');
    expect(paste(field('cost_price'), pasted)).toBe(shown);
  });

  test('text pasted between digits leaves the others what they are', async () => {
    await type(field('specification'), '|', '12345');
    const input = field('specification');
    input.focus();
    // This is the end of 12.345. Its known grouping point is dropped before the paste is read, so
    // 12345 and 67 make 1234567.
    input.setSelectionRange(6, 6);
    pasteText('67');
    expect(input.value).toBe('1.234.567');
  });

  test('shows whole amounts without decimals and others with two once it is left', async () => {
    const input = field('cost_price');
    await type(input, '|', '12345,5');
    input.blur();
    expect(input.value).toBe('12.345,50');
    input.focus();
    expect(input.value).toBe('12.345,50');
  });
});

/** What a phone keyboard does that composes words: the text comes first, the input method ends later. */
async function compose(input: HTMLInputElement, text: string): Promise<string> {
  input.focus();
  await composeText(text);
  return input.value;
}

// The point of 1.234 must be remembered as grouping: a specification takes four decimals, so
// 1.2345 could otherwise pass for a decimal.
test.each([
  ['cost_price', '5', '12.345'],
  ['specification', '5', '12.345'],
  ['specification', '.5', '1.234,5'],
])('%s: a composing keyboard adds %s to 1.234', async (name, added, shown) => {
  await type(field(name), '|', '1234');
  expect(await compose(field(name), added)).toBe(shown);
});

// The step 0.0001 allows four decimals, so 1.234 stays a decimal here, where a price would group
// it. The comma after it settles that the point groups.
test('a quantity takes its decimals, unless another mark follows', async () => {
  expect(await type(field('specification'), '|', '1.234')).toBe('1,234|');
  expect(await type(field('specification'), '|', '1.234,5')).toBe('1.234,5|');
});

test('a plain decimal written by code keeps its value', () => {
  for (const [written, shown] of [
    ['12.5', '12,5'],
    ['-12.5', '-12,5'],
    ['1234', '1.234'],
  ] as const) {
    const input = field('cost_price');
    input.value = written;
    // A plain Event has no inputType, so the text counts as written by code, and the single point
    // in 12.5 as its decimal mark.
    input.dispatchEvent(new Event('input', { bubbles: true }));
    expect(input.value).toBe(shown);
  }
});

test('a batch cell is not grouped while it is edited', async () => {
  const cell = field('carton_quantity');
  cell.value = '12.345,5';
  cell.focus();
  expect(cell.value).toBe('12345,50');
  expect(await type(cell, '|', '1234.567')).toBe('1234,56|');
  expect(await type(cell, '|', '1.990,5')).toBe('1990,5|');
  // A group starting with zero groups nothing, so the last 0 is a third decimal and is refused.
  expect(await type(cell, '|', '0.750')).toBe('0,75|');
  expect(await type(cell, '|', '12,,5a0')).toBe('12,50|');
  expect(paste(cell, '1.234,5')).toBe('1234,50');
});

test('a stored decimal keeps its value, also in the field that has the focus', () => {
  const form = element<HTMLFormElement>('#posProductEditForm');
  // With the focus here, refreshForm takes its branch for the active field, which rewrites only
  // stored text that differs from what the module last wrote.
  field('specification').focus();
  for (const [name, stored] of Object.entries({
    specification: '1.500',
    cost_price: '1234.500',
    profit_percent: '30.00',
    total_fee_percent: '-5.000',
    stock: '1.500',
  })) {
    field(name).value = stored;
  }
  // The flag makes 1.500 one and a half instead of fifteen hundred.
  refreshForm(form, true);
  expect([...form.elements].map((input) => (input instanceof HTMLInputElement ? input.value : ''))).toEqual([
    '1.234,50',
    '1,50',
    '30',
    '-5',
    '1,50',
  ]);
  field('specification').blur();
  expect(field('specification').value).toBe('1,50');
});

test('the decimal text for the server is the number that the user sees', async () => {
  const text = window.VarnoArgentinaNumbers?.editorDecimalText;
  const stock = field('stock');
  await type(stock, '|', '1234,00');
  expect(text?.(stock)).toBe('1234.00');
  stock.blur();
  // Once left, the field has no comma; only its match with the recorded grouped text tells that
  // the point in 1.234 groups. The 1.5 assigned next differs from that record and keeps its point.
  expect([stock.value, text?.(stock)]).toEqual(['1.234', '1234']);
  stock.value = '1.5';
  expect(text?.(stock)).toBe('1.5');
  expect(text?.(null)).toBe('');
});

// Steps count from min: 1,00005 lies 9999.5 steps above 0.0001 and fails. 999.999,9999 lies
// 9999999998 steps above it, where the tolerance has to grow with the amount. An empty field
// passes.
test.each([
  ['specification', '', true],
  ['specification', '0', false],
  ['specification', '0,0001', true],
  ['specification', '999.999,9999', true],
  ['specification', '1,00005', false],
  ['profit_percent', '2000', false],
  ['cost_price', '1.2.3', false],
])('%s with the value "%s" is valid: %s', (name, value, isValid) => {
  // This turns the number fields into text first. A number field would drop "0,0001" and then be
  // checked as empty.
  refreshForm(element('#posProductEditForm'));
  field(name).value = value;
  expect(window.VarnoArgentinaNumbers?.validateForm(element('#posProductEditForm'))).toBe(isValid);
  expect(field(name).checkValidity()).toBe(isValid);
});
