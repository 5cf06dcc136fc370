/*
 * Drives the editor's shortcuts with real key presses in a browser page, both as a plain browser
 * and as the desktop shell. Each test opens the form through open(), which applies whatever
 * preferences are stored by then, so a test with its own settings writes them first. Results are
 * read from the focus, the notices, the status line, the storage and the mock that stands for
 * leaving the editor.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { Services } from '../../core/services';
import { element, pretendHost } from '../../ui/page-under-test';
import { type FormUnderTest, field, fill, openForm } from '../form-under-test';
import { startEditorKeyboard } from '../start-keyboard';
import { applyPosShortcutSettings } from './hints';
import shortcutSettings from './settings.html?raw';
import { posShortcutStorageKey, writePosEditorPreferences } from './store';
import { defaultPosShortcuts } from './table';

const leavePosProductEditor = vi.fn(async () => true);
const focused = (): string | null | undefined => document.activeElement?.getAttribute('name');
const status = (): string => element('#posShortcutSettingsStatus').textContent;
const capture = (action: string): HTMLInputElement => element(`[data-pos-shortcut-capture="${action}"]`);

/**
 * All cells share one group, and their empty selectors match nothing on the page.
 */
const cell = (key: string, label: string, shortcutKeys: string[]) => ({
  key,
  group: '价格与优惠',
  label,
  selectors: [],
  shortcutKeys,
});
const cells = [
  cell('carton_price', '整箱价', ['carton_price']),
  cell('spec_unit', '规格与单位', ['specification', 'unit_code']),
];

/**
 * The dialog's markup and the keyboard come before the settings, whose hints are written into
 * elements already on the page.
 */
function open(answers: Partial<Services> = {}): FormUnderTest {
  const shown = openForm('edit', { leavePosProductEditor, ...answers });
  document.body.insertAdjacentHTML('beforeend', shortcutSettings);
  startEditorKeyboard();
  applyPosShortcutSettings();
  return shown;
}

// Storage, host and mock calls outlast a single test, so they are reset here.
beforeEach(async () => {
  localStorage.clear();
  pretendHost();
  await page.viewport(1280, 800);
  leavePosProductEditor.mockClear();
  // Keeps the known keys in the order of the cells; anything but an array gives an empty list.
  const known = (list: unknown): string[] =>
    cells.map(({ key }) => key).filter((key) => Array.isArray(list) && list.includes(key));
  window.LumatraProductEditorVisibility = {
    cellDefinitions: cells,
    normalizeHiddenCells: known,
    // Hiding a cell silences all its keys: with "spec_unit" hidden, both "specification" and
    // "unit_code" count as hidden.
    isShortcutHidden: (key, hidden) =>
      cells.some((entry) => known(hidden).includes(entry.key) && entry.shortcutKeys.includes(key)),
    // Takes nothing off the screen, so the tests of hidden cells are about keys and storage, not
    // looks.
    apply: (_, hidden) => known(hidden),
  };
});

test('a key takes the cursor to its field, whose price the next keys replace', async () => {
  const { said } = open();
  fill('retail_price', '3189');
  field('name').focus();
  // F9 must select the old price: with the cursor merely placed in the field, the digits would
  // join 3189 instead of replacing it.
  await userEvent.keyboard('{F9}4150');
  expect([focused(), field('retail_price').value]).toEqual(['retail_price', '4150']);
  await userEvent.keyboard('{Control>}z{/Control}');
  expect(focused()).toBe('carton_price');
  // A key whose field is disabled leaves the cursor in carton_price and gives a notice instead.
  field('carton_quantity').disabled = true;
  await userEvent.keyboard('{Alt>}z{/Alt}');
  expect([focused(), said]).toEqual(['carton_price', ['这个单元格现在不能填写']]);
});

test('the keys work also when no field has the focus', async () => {
  open();
  // Without this, the field focused on opening would receive the keys.
  document.querySelector<HTMLElement>(':focus')?.blur();
  await userEvent.keyboard('{F7}');
  expect(focused()).toBe('cost_price');
  await userEvent.keyboard('{Control>}q{/Control}');
  expect(element<HTMLInputElement>('#posPrintAfterSaveDesktop').checked).toBe(true);
  await userEvent.keyboard('{Escape}');
  expect(leavePosProductEditor).toHaveBeenCalledOnce();
});

test('Escape closes the list of units before it closes the editor', async () => {
  open();
  await userEvent.click(field('unit_code'));
  const list = element('#posUnitPickerMenu');
  expect(list.checkVisibility()).toBe(true);
  await userEvent.keyboard('{Escape}');
  // The empty list of calls shows that this Escape went no further than the list of units.
  expect([list.checkVisibility(), leavePosProductEditor.mock.calls]).toEqual([false, []]);
});

test('closing with another key leaves nothing for Escape', async () => {
  writePosEditorPreferences({ shortcuts: { ...defaultPosShortcuts(), close: 'Alt+X' }, hiddenCells: [] });
  open();
  field('name').focus();
  // Pressed twice, because a browser may close a modal dialog on a repeated Escape even if the
  // first was cancelled.
  await userEvent.keyboard('{Escape}{Escape}');
  expect([element<HTMLDialogElement>('#posProductEditor').open, leavePosProductEditor.mock.calls]).toEqual([true, []]);
  await userEvent.keyboard('{Alt>}x{/Alt}');
  expect(leavePosProductEditor).toHaveBeenCalledOnce();
});

test('a hidden cell leaves its key to the browser', async () => {
  writePosEditorPreferences({ shortcuts: defaultPosShortcuts(), hiddenCells: ['carton_price'] });
  open();
  field('name').focus();
  await userEvent.keyboard('{Control>}z{/Control}');
  // The cursor stays, so "Control+Z" didn't go to the carton price.
  expect(focused()).toBe('name');
});

test('a question over the editor has the keys to itself', async () => {
  open();
  const question = document.createElement('dialog');
  question.innerHTML = '<button>好</button>';
  element('#posProductEditor').append(question);
  question.showModal();
  await userEvent.keyboard('{F9}{Escape}');
  // The null tells that F9 didn't reach retail_price behind the question; Escape closed the
  // question alone.
  expect([focused(), question.open, leavePosProductEditor.mock.calls]).toEqual([null, false, []]);
});

test("a user's own keys are checked, shown beside what they do, and kept", async () => {
  const { said } = open();
  await userEvent.click(element('#openPosShortcutSettings'));
  expect(document.activeElement).toBe(capture('close'));
  capture('save').focus();
  // One case for each answer of the check, in its order: only a modifier, a blocked key, a form
  // that isn't allowed, and a key in use. The input keeps F12 through all of them.
  for (const [keys, complaint] of [
    ['{Control>}{/Control}', '请再按'],
    ['{Control>}c{/Control}', 'Ctrl+C 留给'],
    ['s', '请用 F1'],
    ['{F1}', 'F1 已经用于“商品名称”'],
  ] as const) {
    await userEvent.keyboard(keys);
    expect([status(), capture('save').value]).toEqual([expect.stringContaining(complaint), 'F12']);
  }
  await userEvent.keyboard('{Control>}s{/Control}');
  expect(capture('save').value).toBe('Ctrl+S');
  // The mark stands in the same label as the checkbox, so clicking it unticks the cell.
  await userEvent.click(element('[data-pos-cell="carton_price"] + i'));
  await userEvent.click(element('#posShortcutSettingsForm [type="submit"]'));

  expect(element<HTMLDialogElement>('#posShortcutSettingsDialog').open).toBe(false);
  expect(said).toEqual(['界面设置已保存，只对当前账号在这台电脑生效']);
  const save = element('#savePosProductDesktop');
  expect([save.getAttribute('aria-keyshortcuts'), save.title]).toEqual(['Control+S', '快捷键 Ctrl+S']);
  expect(element('[data-pos-shortcut="save"]').textContent).toBe('Ctrl+S');
  // The storage holds the "Control+S" form and the full set of shortcuts, not just the changed
  // one.
  expect(JSON.parse(localStorage.getItem(posShortcutStorageKey()) ?? '')).toEqual({
    version: 4,
    shortcuts: { ...defaultPosShortcuts(), save: 'Control+S' },
    hiddenCells: ['carton_price'],
  });
});

test('settings that can not be kept stay on screen, and restoring them changes nothing yet', async () => {
  writePosEditorPreferences({ shortcuts: { ...defaultPosShortcuts(), save: 'Alt+S' }, hiddenCells: [] });
  open();
  await userEvent.click(element('#openPosShortcutSettings'));
  await userEvent.click(element('#resetPosShortcutSettings'));
  expect(capture('save').value).toBe('F12');
  // Replaced on the prototype, since a property assigned to localStorage itself can end up as a
  // stored item.
  const full = vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new Error('full');
  });
  await userEvent.click(element('#posShortcutSettingsForm [type="submit"]'));
  // Restored before the expectations, so that a failing one can't leave the storage broken for
  // later tests.
  full.mockRestore();
  expect([status(), element<HTMLDialogElement>('#posShortcutSettingsDialog').open]).toEqual([
    expect.stringContaining('没有保存成功'),
    true,
  ]);
  // The editor still shows the stored "Alt+S", as settings are applied only after a successful
  // write.
  expect(element('[data-pos-shortcut="save"]').textContent).toBe('Alt+S');
});

test('in the desktop shell a key does only what its button could do', async () => {
  pretendHost('VarnoWindows/2.0');
  const save = vi.fn();
  open();
  const button = element<HTMLButtonElement>('#savePosProductDesktop');
  button.addEventListener('click', save);
  field('name').focus();
  await userEvent.keyboard('{F12}');
  // The second F12 finds an invisible button and must not click it, so save stays at one call,
  // while Escape still leaves the editor.
  button.style.visibility = 'hidden';
  await userEvent.keyboard('{F12}{Escape}');
  expect([save.mock.calls.length, leavePosProductEditor.mock.calls.length]).toEqual([1, 1]);
});

test('in the desktop shell Escape belongs to the list that is open in the editor', async () => {
  pretendHost('VarnoWindows/2.0');
  open();
  const list = Object.assign(document.createElement('div'), { className: 'menu' });
  element('#posProductEditor').append(list);
  // Acts like a list that closes itself on Escape and cancels the event.
  field('name').addEventListener('keydown', (event) => {
    event.preventDefault();
    list.remove();
  });
  field('name').focus();
  await userEvent.keyboard('{Escape}');
  expect([list.isConnected, leavePosProductEditor.mock.calls.length]).toEqual([false, 0]);
  // The listener is still there and cancels this Escape too, yet with the list gone it leaves the
  // editor.
  await userEvent.keyboard('{Escape}');
  expect(leavePosProductEditor).toHaveBeenCalledOnce();
});

// The last column is what remains of a typed "7": a browser lets it into the field, the desktop
// shell swallows it.
test.each([
  ['a browser', '', '7'],
  ['the desktop shell, which takes the other keys too', 'VarnoWindows/2.0', ''],
])('Escape gives up a product that is still being read in %s', async (_, host, text) => {
  pretendHost(host);
  open();
  // An open modal dialog would keep the focus from an input outside it.
  element<HTMLDialogElement>('#posProductEditor').close();
  const typed = document.createElement('input');
  document.body.append(typed);
  typed.focus();
  const giveUp = vi.fn();
  element('[data-cancel-product-loading]').addEventListener('click', giveUp);
  // Marks the loading overlay as showing, the state in which Escape clicks its cancel button.
  element('#posProductLoadingOverlay').ariaHidden = 'false';
  await userEvent.keyboard('7{Escape}');
  expect([typed.value, giveUp.mock.calls.length]).toEqual([text, 1]);
});
