/*
 * Checks what text and which focused field result when an input method, rather than plain keys,
 * writes into the product editor. Chinese composition runs through the browser's debugging
 * protocol, so the page gets genuine composition events; the phone cases dispatch hand-made input
 * events instead. Each test picks its host with pretendHost, opens a form through open, and then
 * compares the field's value or the focus.
 */
import { beforeEach, expect, test } from 'vitest';
import { cdp, page, userEvent } from 'vitest/browser';
import { startDecimalFields } from '../../ui/numbers/decimal-handlers';
import { nextFrame, pretendHost } from '../../ui/page-under-test';
import { field, fill, openForm } from '../form-under-test';
import type { EditorMode } from '../services';
import { startEditorKeyboard } from '../start-keyboard';

/** What the keyboard of Chinese input shows before the user has chosen a word. */
const compose = (text: string) =>
  cdp().send('Input.imeSetComposition', { text, selectionStart: text.length, selectionEnd: text.length });
/**
 * Ends the running composition: the chosen text takes the place of the letters composed so far.
 */
const commit = (text: string) => cdp().send('Input.insertText', { text });

/**
 * A test that needs another host must call pretendHost before this, as the phone cases do.
 */
function open(mode: EditorMode = 'edit'): void {
  openForm(mode);
  startEditorKeyboard();
}

beforeEach(async () => {
  pretendHost();
  await page.viewport(1280, 800);
});

test('Chinese input loses no letter in a name that is written in capitals', async () => {
  open();
  field('name').focus();
  await userEvent.keyboard('leche ');
  // Each call replaces the whole composition, so the field ends with niunai and not with the four
  // texts in a row.
  for (const letters of ['n', 'ni', 'niu', 'niunai']) await compose(letters);
  // The finished word is in capitals already, but letters still being composed stay as typed,
  // because rewriting the value now would break the composition.
  expect(field('name').value).toBe('LECHE niunai');
  await commit('牛奶');
  await userEvent.keyboard(' 1l');
  expect(field('name').value).toBe('LECHE 牛奶 1L');
});

test('a key that belongs to Chinese input moves nothing', async () => {
  open();
  field('chinese_name').focus();
  await compose('niu');
  // 229 is the keyCode that browsers report for a key the input method has taken. The keyboard
  // handler must let such an Enter pass, since it only confirms a word.
  const key = new KeyboardEvent('keydown', { key: 'Enter', keyCode: 229, isComposing: true, bubbles: true });
  field('chinese_name').dispatchEvent(key);
  expect([document.activeElement, field('chinese_name').value]).toEqual([field('chinese_name'), 'niu']);
});

test('a new name is one line, and only its plain letters become capitals', async () => {
  open('create');
  field('name').focus();
  await userEvent.keyboard('ñandú 1l');
  expect(field('name').value).toBe('ñANDú 1L');
  // Pasted line breaks collapse: the two between the words leave a single space.
  fill('name', 'aceite\n\nde oliva');
  expect(field('name').value).toBe('ACEITE DE OLIVA');
});

/** The phone's keyboard put the text where the caret was, though all was selected. */
function typeInto(name: string, value: string, data: string, inputType = 'insertText'): void {
  // A browser changes the value before it sends the input event, so the handler has to find the
  // typed part from the old value, the new value and data.
  field(name).value = value;
  field(name).dispatchEvent(new InputEvent('input', { bubbles: true, inputType, data }));
}

test.each(['', 'VarnoWindows/2.0', 'VarnoAndroid/3.0'])(
  'what is typed into an armed price replaces it [%s]',
  (host) => {
    pretendHost(host);
    if (host && !window.VarnoArgentinaNumbers) startDecimalFields();
    open();
    // From 125000, a 0 typed at the end gives 1250000, and a 3 typed at the start gives 3125000.
    // In both cases just the typed digit may remain.
    for (const [typed, data, expected] of [
      ['1250000', '0', '0'],
      ['3125000', '3', '3'],
    ] as const) {
      fill('cost_price', '125000');
      // The price is armed by arriving from the step before it, so the focus has to pass through
      // the carton quantity first.
      field('carton_quantity').focus();
      field('cost_price').focus();
      typeInto('cost_price', typed, data);
      expect(field('cost_price').value).toBe(expected);
    }
  },
);

test('a phone keyboard that commits nothing over a selected price leaves it', async () => {
  pretendHost('VarnoAndroid/3.0');
  open();
  fill('cost_price', '1250');
  field('carton_quantity').focus();
  field('cost_price').focus();
  const before = field('cost_price').value;
  const nothing = { bubbles: true, inputType: 'insertText', data: '' };
  const stopped = new InputEvent('beforeinput', { ...nothing, cancelable: true });
  field('cost_price').dispatchEvent(stopped);
  expect(stopped.defaultPrevented).toBe(true);
  // This one can't be cancelled, so the handler notes the value instead, and the input event that
  // follows with an empty field puts it back.
  field('cost_price').dispatchEvent(new InputEvent('beforeinput', nothing));
  typeInto('cost_price', '', '');
  expect(field('cost_price').value).toBe(before);
  await nextFrame();
  expect(field('cost_price').selectionEnd).toBe(before.length);
});

test("the phone keyboard's line break goes on to the next field", async () => {
  pretendHost('VarnoAndroid/3.0');
  open();
  field('chinese_name').focus();
  // No key press comes with this line break, only inserted text, so the beforeinput handler has to
  // stop it and make the step.
  const lineBreak = new InputEvent('beforeinput', {
    bubbles: true,
    cancelable: true,
    inputType: 'insertText',
    data: '\n',
  });
  field('chinese_name').dispatchEvent(lineBreak);
  expect([lineBreak.defaultPrevented, document.activeElement]).toEqual([true, field('specification')]);
});
