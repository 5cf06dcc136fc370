/*
 * Drives the product editor in a real page as the phone app shows it, and reads back form values,
 * focus and messages after keys, touches and clicks. Most tests go through openPhoneEditor, which
 * pretends the phone's host, starts the editor's modules, fills the category lists and announces a
 * loaded product. Tests that look for the list of categories under a held clock call holdFrames
 * before opening, since expectListed moves that clock on. The host, the storage, the media
 * emulation and the shared state outlive a single form, so the hooks and the tests themselves set
 * them anew.
 */
import { afterAll, afterEach, beforeEach, expect, test, vi } from 'vitest';
import { cdp, page, userEvent } from 'vitest/browser';
import { provide, services } from '../../../core/services';
import { state } from '../../../core/state';
import { startCategoryChoice } from '../../../editor/choices/category-choice';
import { fillPosProductSelects } from '../../../editor/choices/fill-selects';
import { field, fill, metadata, openForm } from '../../../editor/form-under-test';
import { startEditorKeyboard } from '../../../editor/start-keyboard';
import { startCartonCalculator } from '../../../editor/stock/carton-calculator';
import { chooseCursorField } from '../../../editor-layout/cursor-choice/choice';
import '../../../editor-layout/cursor/panel.css';
import { preferredField } from '../../../editor-layout/cursor/preferred-field';
import { startCursor } from '../../../editor-layout/cursor/start';
import { startEditorRows } from '../../../editor-layout/phone-rows/start';
import { startPickers } from '../../../editor-layout/pickers/start';
import { installPosProductStatusPicker } from '../../../editor-layout/product-status/picker';
import { centreOf, element, nextFrame, pretendHost, touch } from '../../../ui/page-under-test';

/**
 * The data are chosen for their gaps: 01 and 02 both begin with 饮, so that one letter leaves two
 * choices, and 02 has no second level, while 01 and 03 have one each.
 */
const store = {
  ...metadata,
  categories: [
    ['01', '饮料 Bebidas sin Alcohol'],
    ['02', '饮水机'],
    ['03', '清洁用品 Limpieza'],
  ].map(([code = '', name = ''], id) => ({ id, code, name, tax_rate: 21, default_profit_percent: null })),
  subcategories: [
    { id: 1, code: '0101', name: '汽水', category_code: '01' },
    { id: 3, code: '0301', name: '洗衣', category_code: '03' },
  ],
};

/**
 * Looked up at each call, so that a test reads the field of the form that is open now and not one
 * held from an earlier form.
 */
const primary = () => element<HTMLInputElement>('[data-pos-field="category_code"] [role="combobox"]');
const secondary = () => element<HTMLInputElement>('[data-pos-field="subcategory_code"] [role="combobox"]');
const panel = () => element('#androidCategoryPicker');
/**
 * The texts come in the order of the list, the code behind the name, as in "饮水机 · 02".
 */
const choices = () => [...panel().querySelectorAll('[role="option"]')].map(({ textContent }) => textContent);
const focused = () => document.activeElement;

/** No frame comes between the cursor and the first letter, as on a slow phone, and none before the test asks for it. */
const holdFrames = () =>
  vi.useFakeTimers({
    toFake: ['setTimeout', 'clearTimeout', 'requestAnimationFrame', 'cancelAnimationFrame', 'performance'],
  });

/** The list comes when the field has been scrolled to its place and rests there. */
function expectListed(name: string): void {
  // Needs the clock of holdFrames. A second of held time lets the waiting timers and frames run,
  // and no real time passes.
  vi.advanceTimersByTime(1000);
  expect([panel().hidden, choices()[0]]).toEqual([false, name]);
}

/** The editor of the phone app, with a product of the third category. */
function openPhoneEditor(mode: 'edit' | 'create' = 'edit'): void {
  // The host is named before any module starts, so that each one meets the phone from its first
  // look.
  pretendHost('VarnoAndroid/3.0');
  openForm(mode, { resetPosEditorStartPosition: () => {}, posProductMetadataCacheKey: () => '' });
  // These two menus may still stand in the page from the test before. A second element of the same
  // id would leave the lookup by id with the old one.
  for (const text of ['posProductStatusMenu', 'androidCategoryPicker']) document.getElementById(text)?.remove();
  startEditorKeyboard();
  startCategoryChoice();
  startPickers();
  installPosProductStatusPicker();
  startEditorRows();
  startCartonCalculator();
  startCursor();
  // In edit mode the product stands at 03 and 0301; a new one has neither chosen. Tests count on
  // this: an untouched category reads 03.
  fillPosProductSelects(store, mode === 'edit' ? '03' : '', '1', mode === 'edit' ? '0301' : '');
  // Comes after the lists are filled, so that whoever listens finds the product's category already
  // in its field.
  element('#posProductEditForm').dispatchEvent(new CustomEvent('posproductloaded', { bubbles: true }));
}

/** Where motion is reduced the editor scrolls at once, and a finger finds its field where it was. */
const preferMotion = (value: string) =>
  cdp().send('Emulation.setEmulatedMedia', { features: [{ name: 'prefers-reduced-motion', value }] });

// The emulation belongs to the browser's page and not to one test, so it is handed back at the
// end.
afterAll(() => preferMotion(''));
// Also runs after a test that failed. A clock left standing would hang the tests that wait for a
// real frame.
afterEach(() => vi.useRealTimers());
beforeEach(async () => {
  await preferMotion('reduce');
  // What one test has kept, such as a chosen field, must not decide where the cursor of the next
  // one starts.
  localStorage.clear();
  await page.viewport(390, 844);
});

test('a category is typed, and the cursor goes on once its second level is there', async () => {
  holdFrames();
  openPhoneEditor();
  primary().focus();
  await userEvent.keyboard('饮');
  expectListed('饮料 Bebidas sin Alcohol · 01');
  // 饮料 and 饮水机 remain; 清洁用品 does not fit the letter.
  expect(choices()).toHaveLength(2);
  await userEvent.keyboard('{Enter}');
  // Enter takes the first of the two. The focus is read with no time let pass in between, so the
  // second level has to be filled and the cursor moved within the key itself.
  expect([field('category_code').value, focused()]).toEqual(['01', secondary()]);
  expect(secondary().placeholder).toBe('请选择二级分类');
  secondary().blur();
  primary().focus();
  await userEvent.keyboard('lim');
  expectListed('清洁用品 Limpieza · 03');
  // Leaving is not choosing: the list offers 03, yet without Enter the field keeps 01 and its text
  // comes back. "lim" also shows that the Spanish name is searched without regard to capitals.
  primary().blur();
  expect([field('category_code').value, primary().value]).toEqual(['01', '饮料 Bebidas sin Alcohol · 01']);
});

test('who only passes through keeps the second level; where there is none the cursor goes past it', async () => {
  holdFrames();
  openPhoneEditor();
  primary().focus();
  // Nothing was typed, so Enter confirms 03 as it stands. Were this treated as a new choice, 0301
  // could be lost.
  await userEvent.keyboard('{Enter}');
  expect([field('subcategory_code').value, focused()]).toEqual(['0301', secondary()]);
  primary().focus();
  // The code is searched as well as the name.
  await userEvent.keyboard('02');
  expectListed('饮水机 · 02');
  await userEvent.keyboard('{Enter}');
  // No second level belongs to 02, so its field is disabled, and the cursor goes on to the state
  // of the product instead of stopping at a field that takes no input.
  expect([field('category_code').value, secondary().disabled]).toEqual(['02', true]);
  expect(focused()).toBe(element('#posProductStatusTrigger'));
});

test('while the input method composes, the list follows, but Enter belongs to the text', async () => {
  holdFrames();
  openPhoneEditor();
  primary().focus();
  // Sent through the browser's own protocol, because ordinary typed keys start no composition. The
  // text is still unfinished when the list is read.
  await cdp().send('Input.imeSetComposition', { text: 'beb', selectionStart: 3, selectionEnd: 3 });
  expectListed('饮料 Bebidas sin Alcohol · 01');
  const enter = { key: 'Enter', bubbles: true, cancelable: true };
  // Made by hand so that isComposing can be set. This Enter must leave the product at 03, although
  // the list already offers 01.
  primary().dispatchEvent(new KeyboardEvent('keydown', { ...enter, isComposing: true }));
  expect(field('category_code').value).toBe('03');
  // Puts the finished text in and ends the composition; the same Enter, now without the flag,
  // takes 01.
  await cdp().send('Input.insertText', { text: 'bebidas' });
  primary().dispatchEvent(new KeyboardEvent('keydown', enter));
  expect(field('category_code').value).toBe('01');
});

test('a category that was typed wrong is marked until one stands there again', async () => {
  openPhoneEditor();
  primary().focus();
  // The clock is not held here and the list is not waited for: Enter judges the text itself.
  // Nothing matches, so the cursor stays where it is.
  await userEvent.keyboard('xyz{Enter}');
  expect([focused(), primary().ariaInvalid]).toEqual([primary(), 'true']);
  // Leaving brings back the category that the product still has, and the mark goes with the wrong
  // text.
  primary().blur();
  expect([primary().value, primary().ariaInvalid]).toEqual(['清洁用品 Limpieza · 03', null]);
});

test('what was typed before the categories came is looked up among them', async () => {
  openPhoneEditor('create');
  // openPhoneEditor has filled the lists already, so they are emptied again to get the state
  // before the categories arrive.
  fillPosProductSelects({ categories: [], subcategories: [], units: [] });
  primary().focus();
  await userEvent.keyboard('饮料');
  // The second filling must keep the typed text and search the new categories with it: 饮料 stays
  // and 饮水机, which shares just the first character, falls out.
  fillPosProductSelects(store);
  await vi.waitFor(() => expect(choices()).toEqual([expect.stringContaining('饮料')]));
  await userEvent.keyboard('{Enter}');
  expect([field('category_code').value, primary().value]).toEqual(['01', expect.stringContaining('饮料')]);
});

test('a new product begins with its category, and Enter takes the first', async () => {
  openPhoneEditor('create');
  // The layout is worked out on this event, from the mode that the form has at that moment.
  element('#posProductEditForm').dispatchEvent(new CustomEvent('poseditorlayoutchange'));
  expect(element('#posEditorMainFields').firstElementChild?.id).toBe('posEditorCategoryRow');
  expect(element('#posEditorCreatePackRow').querySelectorAll('input')).toHaveLength(4);
  primary().focus();
  await userEvent.keyboard('{Enter}');
  // With nothing typed and nothing chosen, Enter takes the first category, 01. A product that has
  // a category keeps it on the same key.
  expect(field('category_code').value).toBe('01');
  // The mode is changed before the event is sent. The row for a new product's packing then
  // disappears, and the category moves to the head of the advanced fields.
  element('#posProductEditForm').dataset.mode = 'edit';
  element('#posProductEditForm').dispatchEvent(new CustomEvent('poseditorlayoutchange'));
  expect(document.querySelector('#posEditorCreatePackRow')).toBeNull();
  expect(element('#posEditorAdvancedFields').firstElementChild?.id).toBe('posEditorCategoryRow');
});

test('cartons and loose pieces make the change of the stock; one typed by hand stays', () => {
  openPhoneEditor();
  const input = (id: string) => element<HTMLInputElement>(`#${id}`);
  // Setting a value from a script raises no event, so the input event is sent along, as typing
  // would do.
  const type = (id: string, value: string) => {
    input(id).value = value;
    input(id).dispatchEvent(new InputEvent('input', { bubbles: true }));
  };
  input('posInventoryDelta').disabled = false;
  type('posInventoryDelta', '7');
  // The size of the carton is carried over to the calculator, but with no cartons or loose pieces
  // counted the 7 typed by hand stays.
  fill('carton_quantity', '24');
  expect([input('posInventoryUnitsPerCarton').value, input('posInventoryDelta').value]).toEqual(['24', '7']);
  type('posInventoryUnitsPerCarton', '12');
  type('posInventoryCartonCount', '3');
  type('posInventoryLooseQuantity', '5');
  // 3 cartons of 12 and 5 loose pieces make 3 × 12 + 5 = 41, which replaces the 7. The 12 also
  // goes back to the product's own carton field, so the two sizes follow each other both ways.
  expect([field('carton_quantity').value, input('posInventoryDelta').value]).toEqual(['12', '41']);
  type('posInventoryUnitsPerCarton', '-1');
  // A negative size is not passed on; the product keeps 12.
  expect(field('carton_quantity').value).toBe('12');
  type('posInventoryCartonCount', '');
  type('posInventoryLooseQuantity', '');
  // With both counts emptied the change is empty too, and not 0.
  expect(input('posInventoryDelta').value).toBe('');
});

test('a state is typed on the phone, and Enter goes on', async () => {
  openPhoneEditor();
  const trigger = element<HTMLInputElement>('#posProductStatusTrigger');
  trigger.focus();
  // Part of the name is enough: 称重 stands in the middle of 带保质期称重商品.
  await userEvent.keyboard('称重{Enter}');
  expect([field('product_form').value, trigger.value]).toEqual(['LABELLED_WEIGHT_WITH_EXPIRY', '带保质期称重商品']);
  expect(focused()).toBe(field('additional_info'));
  trigger.focus();
  await userEvent.keyboard('xyz{Enter}');
  // Text that fits no state keeps the cursor in place and is reported as the field's own
  // validation message. Leaving restores the last state and clears the message.
  expect([focused(), trigger.validationMessage]).toEqual([trigger, '没有符合的商品状态']);
  trigger.blur();
  expect([trigger.value, trigger.validationMessage]).toEqual(['带保质期称重商品', '']);
});

test('elsewhere the states open as soon as the cursor arrives, and are worked by keys', async () => {
  // Without the phone's name the trigger is a button with a menu and not a field to type in.
  pretendHost();
  openForm();
  installPosProductStatusPicker();
  const trigger = element<HTMLButtonElement>('#posProductStatusTrigger');
  const menu = element('#posProductStatusMenu');
  const changes = vi.fn();
  field('product_form').addEventListener('change', changes);
  trigger.focus();
  expect([trigger.textContent, menu.hidden]).toEqual(['正常商品', false]);
  await userEvent.keyboard('{ArrowDown}{ArrowUp}{Enter}');
  expect([field('product_form').value, menu.hidden, focused()]).toEqual(['DIRECT_SCALE', true, trigger]);
  // Moving through the menu raises no change; one Enter raises one.
  expect(changes).toHaveBeenCalledOnce();
  await userEvent.keyboard('{ArrowDown}{Escape}');
  expect([menu.hidden, focused()]).toEqual([true, trigger]);
});

test('a swipe strikes a field out for this account; a thumb that scrolls does not', async () => {
  openPhoneEditor();
  const fee = field('total_fee_percent');
  const swipe = async (target: HTMLElement, x: number, y: number): Promise<void> => {
    // The editor scrolls after the cursor with the next frame, and the field away from under the finger.
    await nextFrame();
    const start = centreOf(target);
    await touch(start);
    // The finger moves in three steps, for -30 at -9, -18 and -30, because a swipe is read from
    // its course and not from its end alone. The call without a point then lifts it.
    for (const part of [0.3, 0.6, 1]) await touch({ x: start.x + x * part, y: start.y + y * part });
    await touch();
    await nextFrame();
  };
  const isSkipped = (target: HTMLElement) => window.VarnoAndroidEditorSkip?.isSkipped(target);
  // In the middle of the screen there is room for the finger to move both ways.
  fee.scrollIntoView({ block: 'center' });
  await swipe(fee, -30, 4);
  expect([isSkipped(fee), document.querySelectorAll('.pos-editor-skip-badge').length]).toEqual([true, 1]);
  field('cost_price').focus();
  await userEvent.keyboard('{Enter}');
  // Enter goes from the cost price straight to the profit, past the field that was struck out.
  expect(focused()).toBe(field('profit_percent'));
  await swipe(fee, 30, 4);
  expect([isSkipped(fee), document.querySelectorAll('.pos-editor-skip-badge').length]).toEqual([false, 0]);
  // 4 across and 60 up is a scroll and strikes nothing out. Nor does a swipe to the right on the
  // retail price, which was not struck out before.
  await swipe(fee, 4, -60);
  await swipe(field('retail_price'), 40, 0);
  expect([isSkipped(fee), isSkipped(field('retail_price'))]).toEqual([false, false]);
});

test('the user points at the field to start in; each account has its own', async () => {
  const preference = () => {
    if (!window.VarnoAndroidFocusPreference) throw new Error('The phone has no choice of cursor.');
    return window.VarnoAndroidFocusPreference;
  };
  openPhoneEditor();
  element('#posProductEditor').insertAdjacentHTML(
    'afterend',
    '<label><input type="checkbox" id="directRetailEditMode">定位售价</label>',
  );
  // Runs a second time because the first run, in openPhoneEditor, came before the checkbox was in
  // the page.
  startCursor();
  provide({ chooseCursorField });
  const key = element('[role="button"].cursor-preference');
  expect([key.title, preference().resolve()]).toEqual(['光标：成本价', field('cost_price')]);

  const picker = () => element<HTMLDialogElement>('#androidFocusPicker');
  const choose = (selector: string) => element(selector, picker()).click();
  key.click();
  // The dialog comes some time after the click, so picker is tried until it finds it.
  await vi.waitFor(picker);
  choose('[data-focus-target="category_code"]');
  choose('[data-focus-save]');
  expect([document.querySelector('#androidFocusPicker'), preference().resolve()]).toEqual([null, primary()]);
  const { account } = state;
  state.account = null;
  // Runs while no account is known. The choice just saved has to survive this and be found again
  // when the account returns.
  preference().sync();
  // As soon as the page knows who it is.
  state.account = account;
  services.applyPosShortcutSettings();
  expect(key.title).toBe('光标：一级分类');
  element('[data-pos-field="category_code"]').classList.add('ael-hidden-group');
  // A hidden field cannot take the cursor, so the cost price stands in for it, while the key still
  // names the user's choice.
  expect([preference().resolve(), key.title]).toEqual([field('cost_price'), '光标：一级分类']);

  key.click();
  await vi.waitFor(picker);
  choose('[data-focus-target="retail_price"]');
  // The account changes while the dialog is open. Saving now would give one user's choice to
  // another, so it is refused with a message; had it been kept, the last line would find the
  // retail price.
  Object.assign(state, { account: { id: '2' } });
  choose('[data-focus-save]');
  expect(element('.android-focus-instructions').textContent).toBe('账号已变化，请退出后重新设置。');
  choose('[data-focus-cancel]');
  expect(preference().resolve()).toBe(field('cost_price'));
});

test('who chooses his field before the page knows him finds it chosen', async () => {
  openPhoneEditor();
  const { account } = state;
  const overviewRead = new Promise<void>((done) => setTimeout(done)).then(() => {
    Object.assign(state, { account });
  });
  // The timer above cannot fire before this line is done, so the account is first missing and then
  // arrives through overviewRead. The choice must be saved under the account that comes late.
  Object.assign(state, { account: null, overviewRead });
  await chooseCursorField();
  element('#androidFocusPicker [data-focus-target="retail_price"]').click();
  element('#androidFocusPicker [data-focus-save]').click();
  expect([document.querySelector('#androidFocusPicker'), preferredField()]).toEqual([null, field('retail_price')]);
});

test('the ranges of the sales figures are worked by finger and by keys', async () => {
  openPhoneEditor();
  const button = element('#androidSalesRangeButton');
  const menu = element('#androidSalesRangeMenu');
  const changes = vi.fn();
  // Listens at the form and notes the target, which shows that the change bubbles up from the
  // select itself and not from the menu.
  field('product_form').form?.addEventListener('change', ({ target }) => changes(target));
  button.click();
  // A click made by a script does not move the focus, and the keys need it.
  button.focus();
  await userEvent.keyboard('{ArrowUp}');
  expect(focused()?.textContent).toBe('自定义');
  // From 自定义 two steps down lead to 最近三天内, whose value is 3.
  await userEvent.keyboard('{ArrowDown}{ArrowDown}{Enter}');
  const select = element<HTMLSelectElement>('#posSalesRange');
  expect([select.value, menu.hidden, button.textContent, focused()]).toEqual(['3', true, '最近三天内', button]);
  expect(changes).toHaveBeenCalledExactlyOnceWith(select);
  button.click();
  // Pressing elsewhere closes the menu at once, with no click to follow.
  element('#posEditorName').dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }));
  expect(menu.hidden).toBe(true);
});
