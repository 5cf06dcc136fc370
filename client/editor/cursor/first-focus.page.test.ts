/*
 * Checks where the cursor lands when a product is opened or created, and when it must stay where
 * it is. The helper open puts the focus on the close button first, so finding
 * closePosProductEditor focused later means that nothing has moved it. Timers, animation frames
 * and performance.now are faked, so a test moves time by hand, while promises run as usual.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { element, pretendHost } from '../../ui/page-under-test';
import { field, fill, openForm } from '../form-under-test';
import type { EditorMode } from '../services';
import { startEditorKeyboard } from '../start-keyboard';
import { directRetailEditModeKey, saveDirectRetailEditMode } from './direct-retail';

/**
 * The phone's category field has no name attribute in these tests, so it is recognised by its id.
 */
const focused = (): string => document.activeElement?.getAttribute('name') ?? document.activeElement?.id ?? '';
const frame = () => vi.advanceTimersToNextFrame();

function open(mode: EditorMode = 'edit'): void {
  openForm(mode, { resetPosEditorStartPosition: () => {} });
  startEditorKeyboard();
  state.posProductLoadToken = 1;
  element<HTMLElement>('#closePosProductEditor').focus();
}

beforeEach(async () => {
  localStorage.clear();
  pretendHost();
  await page.viewport(1280, 800);
  vi.useFakeTimers({
    toFake: ['setTimeout', 'clearTimeout', 'requestAnimationFrame', 'cancelAnimationFrame', 'performance'],
  });
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test.each([
  ['cost_price', 'false'],
  ['retail_price', 'true'],
])('a product opens on its %s, ready to be typed over', (name, startsAtRetailPrice) => {
  open();
  localStorage.setItem(directRetailEditModeKey(), startsAtRetailPrice);
  fill(name, '1250');
  services.focusInitialPosEditorPrice();
  const { selectionStart, selectionEnd } = field(name);
  // All four characters of 1250 are selected, from 0 to 4, so the first digit typed replaces the
  // whole price.
  expect([focused(), selectionStart, selectionEnd]).toEqual([name, 0, 4]);
  expect(field(name).dataset.posOverwriteOriginal).toBe('1250');
});

test('who chooses the price to start in before the page knows him finds it chosen', async () => {
  open();
  document.body.insertAdjacentHTML('beforeend', '<input type="checkbox" id="directRetailEditMode" checked>');
  const { account } = state;
  const overviewRead = Promise.resolve().then(() => {
    Object.assign(state, { account });
    services.applyPosShortcutSettings();
  });
  // The account is gone when saving starts and comes back in a later microtask. The setting is
  // found again only if the save waited for it before building the key.
  Object.assign(state, { account: null, overviewRead });
  await saveDirectRetailEditMode();
  services.focusInitialPosEditorPrice();
  expect([focused(), element<HTMLInputElement>('#directRetailEditMode').checked]).toEqual(['retail_price', true]);
});

test('nothing has the cursor before the product is complete', () => {
  open();
  element('#posProductEditForm').dataset.productLoaded = 'false';
  services.focusInitialPosEditorPrice();
  expect(focused()).toBe('closePosProductEditor');
  // With true the cursor moves although productLoaded is still false.
  services.focusInitialPosEditorPrice(true);
  expect(focused()).toBe('cost_price');
});

test('the cursor waits until a terminal has typed its barcode, unless the user is first', () => {
  for (const touches of [false, true]) {
    open();
    element('#posProductEditForm').dataset.hardwareScan = 'true';
    // The deadline is 100 ms away and is then moved to 200 ms. At 150 ms the cursor must still
    // wait, which shows that the later deadline counts; at 250 ms it has passed.
    state.sunmiHardwareInputUntil = performance.now() + 100;
    services.focusInitialPosEditorPrice();
    state.sunmiHardwareInputUntil += 100;
    vi.advanceTimersByTime(150);
    expect(focused()).toBe('closePosProductEditor');
    if (touches) field('name').dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }));
    vi.advanceTimersByTime(100);
    expect(focused()).toBe(touches ? 'closePosProductEditor' : 'cost_price');
  }
});

test('on a handheld terminal the cost has the cursor, once a product', () => {
  vi.stubGlobal('VarnoSunmiHandheld', { enabled: () => true });
  open();
  // The stored wish for the retail price is on, yet a handheld terminal goes to the cost.
  localStorage.setItem(directRetailEditModeKey(), 'true');
  services.focusInitialPosEditorPrice();
  expect(focused()).toBe('cost_price');
  field('name').focus();
  services.focusInitialPosEditorPrice();
  expect(focused()).toBe('name');
  // A new load token stands for another product, so the cursor is set anew.
  state.posProductLoadToken = 2;
  services.focusInitialPosEditorPrice();
  expect(focused()).toBe('cost_price');
});

test('a locked price gets the cursor once it is free, if nobody has gone elsewhere', async () => {
  for (const movesOn of [false, true]) {
    open();
    field('cost_price').readOnly = true;
    services.focusInitialPosEditorPrice();
    if (movesOn) field('name').focus();
    field('cost_price').readOnly = false;
    // One turn of the microtask queue is enough for the cursor to follow once readOnly is gone.
    await Promise.resolve();
    expect(focused()).toBe(movesOn ? 'name' : 'cost_price');
  }
});

test('a new product begins with its name, once', () => {
  open('create');
  services.focusInitialNewPosEditorName();
  frame();
  expect(focused()).toBe('name');
  // The user moves on; the second call must not pull the cursor back to the name.
  field('specification').focus();
  services.focusInitialNewPosEditorName();
  frame();
  expect(focused()).toBe('specification');
});

test('in the phone app a new product waits for its categories and begins with them', () => {
  const showProductPriceKeyboard = vi.fn();
  vi.stubGlobal('VarnoAndroid', { showProductPriceKeyboard });
  pretendHost('VarnoAndroid/3.0');
  open('create');
  const form = element('#posProductEditForm');
  form.dataset.productLoaded = 'false';
  const cell = element('[data-pos-field="category_code"]');
  cell.insertAdjacentHTML(
    'beforeend',
    `<span class="android-category-picker-control"><input class="android-category-picker-trigger">
      <button type="button" class="android-category-picker-toggle"></button></span>`,
  );
  const openList = vi.fn();
  element('.android-category-picker-toggle').addEventListener('click', openList);
  const categories = element('[name="category_code"]');
  const options = [...categories.children];
  // With no options and productLoaded false, the next call moves nothing and only notes that it is
  // waiting.
  categories.replaceChildren();
  services.focusInitialNewPosEditorName();
  frame();
  expect(focused()).toBe('closePosProductEditor');
  categories.replaceChildren(...options);
  // The options are back, the focus hasn't moved and the name is empty, so this call goes through
  // although productLoaded is still false.
  services.focusInitialNewPosEditorName();
  frame();
  expect(focused()).toBe('androidCategoryPrimaryKeyboard');
  // The list is opened exactly once, and the keyboard is asked for with the id that the field was
  // given on the way.
  expect([openList.mock.calls.length, showProductPriceKeyboard.mock.calls]).toEqual([
    1,
    [['androidCategoryPrimaryKeyboard']],
  ]);
});
