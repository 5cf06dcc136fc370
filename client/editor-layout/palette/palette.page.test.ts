/*
 * Runs the palette in a real browser page against three colour fields: two in a divider's
 * controls, which it serves, and one outside them, which it does not. The page and the listeners
 * are set up once, since `start()` listens on the document. Each test begins with a fresh `told`
 * and a restored first field, and ends with the dialog closed.
 */
import { afterEach, beforeAll, beforeEach, expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { element } from '../../ui/page-under-test';
import { start } from './start';

const dialog = () => element<HTMLDialogElement>('.inquiry-color-palette');
const field = (name: string) => element<HTMLInputElement>(`[name="${name}"]`);
const press = (selector: string) => element(selector, dialog()).click();
const pressed = () => element('[aria-pressed="true"]', dialog());
/**
 * Names of the `input` and `change` events that reached the body, in order.
 */
let told: string[] = [];

beforeAll(() => {
  document.body.innerHTML = `<div class="ael-divider-controls">
    <input name="text" value="价格"><input type="color" name="color" value="#0044cc"><input type="color" name="background" value="#123456">
    </div><input type="color" name="other">`;
  // Hears the field's events because the palette sends them bubbling.
  for (const type of ['input', 'change']) document.body.addEventListener(type, ({ type: name }) => told.push(name));
  start();
});
beforeEach(() => {
  told = [];
  Object.assign(field('color'), { value: '#0044cc', disabled: false });
});
afterEach(() => dialog().close());

test('a colour counts once it is confirmed', () => {
  field('color').click();
  // The swatch that matches the field's value is both pressed and focused on opening.
  expect([pressed().textContent, document.activeElement]).toEqual(['深蓝', pressed()]);
  press('[data-palette-color="#772299"]');
  press('#inquiryPaletteCancel');
  // Cancelling leaves the value alone and sends no event, though a swatch had been pressed.
  expect([field('color').value, told]).toEqual(['#0044cc', []]);
  field('color').click();
  press('[data-palette-color="#772299"]');
  press('#inquiryPaletteApply');
  expect([field('color').value, told, dialog().open]).toEqual(['#772299', ['input', 'change'], false]);
  expect(document.activeElement).toBe(field('color'));
});

test('Escape leads from the chooser back to the swatches, and then out', async () => {
  field('background').focus();
  // The way in by keyboard: the key listener on the document opens the palette, not a click.
  await userEvent.keyboard('{Enter}');
  expect(element('#inquiryPaletteTitle').textContent).toBe('选择背景颜色');
  press('#inquiryPaletteCustom');
  const value = element<HTMLInputElement>('#inquiryValue');
  value.value = '0';
  // A value set from a script fires nothing, so the event is sent by hand. With value 0 the
  // mixture is black whatever the hue.
  value.dispatchEvent(new Event('input'));
  expect(element('#inquiryCustomPreview').dataset.color).toBe('#000000');
  await userEvent.keyboard('{Escape}');
  // The first Escape ends only the mixing; the dialog stays open with its swatches in sight.
  expect([dialog().open, element('#inquiryPresetView').hidden]).toEqual([true, false]);
  await userEvent.keyboard('{Escape}');
  expect([dialog().open, field('background').value]).toEqual([false, '#123456']);
});

test('fields that are switched off, and those of other screens, stay the browser’s', () => {
  field('color').disabled = true;
  for (const name of ['color', 'other']) {
    const click = new MouseEvent('click', { bubbles: true, cancelable: true });
    // Holds back the browser's own chooser. The palette's listener captures on the document and so
    // has its turn before this one.
    field(name).addEventListener('click', (event) => event.preventDefault(), { once: true });
    field(name).dispatchEvent(click);
  }
  expect(dialog().open).toBe(false);
});
