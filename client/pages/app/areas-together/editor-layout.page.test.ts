/*
 * Runs the editor's layout settings against a real form and checks which rows end up hidden, what
 * currency the layout names and what is written to storage. The form and the started modules are
 * built once and shared by the tests, so what a test leaves behind has to be undone before the
 * next. Most tests follow one path: put a stored layout under the key of account 1, or make one in
 * the dialog, let the layout apply itself, then look at classes on the form and at localStorage.
 */
import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { state } from '../../../core/state';
import { readJson, writeJson, writeText } from '../../../core/storage';
import { type FormUnderTest, field, fill, openForm } from '../../../editor/form-under-test';
import { elementsOf, groups } from '../../../editor-layout/layout/groups';
import { preset } from '../../../editor-layout/layout/model';
import { startLayout } from '../../../editor-layout/layout/start';
import settingsDialog from '../../../editor-layout/layout-settings/dialog.html?raw';
import { start as startLayoutSettings } from '../../../editor-layout/layout-settings/start';
import { startPhoneRows } from '../../../editor-layout/phone-rows/arrangement';
import inquirySettings from '../../../inquiry/column-settings/settings.html?raw';
import { element, nextFrame, pretendHost } from '../../../ui/page-under-test';

/**
 * The end of the key is the account's id, so a layout stored here belongs to account 1, which is
 * signed in before each test. Account 2 finds nothing under its own key.
 */
const key = 'varno-editor-layout-v1:1';
const dialog = () => element<HTMLDialogElement>('#androidEditorLayoutDialog');
const press = (selector: string) => element(selector, dialog()).click();
const layout = () => {
  if (!window.VarnoAndroidEditorLayout) throw new Error('The editor has no layout.');
  return window.VarnoAndroidEditorLayout;
};
const isHidden = (selector: string) =>
  element(`#posProductEditForm ${selector}`).classList.contains('ael-hidden-group');

let page: FormUnderTest;
beforeAll(() => {
  pretendHost('VarnoAndroid/2.0');
  page = openForm();
  document.body.insertAdjacentHTML('beforeend', inquirySettings + settingsDialog);
  startPhoneRows();
  startLayout();
  startLayoutSettings();
});
// The order counts: apply reads the account and the storage, so it comes after both are reset.
// Otherwise the form would still wear the layout of the previous test.
beforeEach(() => {
  dialog().close();
  localStorage.clear();
  Object.assign(state, { account: { id: '1' } });
  page.said.length = 0;
  layout().apply();
});

test('without a layout the editor stands as it comes, but for the Chinese name', () => {
  expect([isHidden('[data-pos-field="chinese_name"]'), isHidden('#posEditorPromotionRow')]).toEqual([true, false]);
  expect(element('#posProductEditor').dataset.androidCustomLayout).toBeUndefined();
  expect([layout().currency(), element('#androidEditorLayoutMore').hidden]).toEqual([null, true]);
});

test('each part that the user can arrange holds something of the editor', () => {
  const empty = groups.filter((group) => elementsOf(group, element('#posProductEditForm')).length === 0);
  // Prices that are linked, and photos, come with areas of their own.
  expect(empty.map(({ key }) => key)).toEqual(['price_link', 'image']);
});

test('each account has its own layout, and a change made in another window shows', async () => {
  writeJson(key, preset('compact'));
  // A browser fires this event only in the other windows, not in the one that wrote, so the test
  // has to play the other window itself.
  window.dispatchEvent(new StorageEvent('storage', { key }));
  await nextFrame();
  expect([isHidden('#posEditorPromotionRow'), layout().currency()]).toEqual([true, 'ARS']);
  expect(element('#androidEditorLayoutMore').textContent).toContain('（16）');
  Object.assign(state, { account: { id: '2' } });
  layout().apply();
  expect([isHidden('#posEditorPromotionRow'), layout().currency()]).toEqual([false, null]);
});

test('a new product shows its category, whatever is hidden', () => {
  writeJson(key, preset('compact'));
  const form = element('#posProductEditForm');
  // Under the same compact preset the category row is hidden for an edit but not for a new
  // product. The mode is read from the form when the event arrives, so it is set first.
  for (const [mode, hidden] of [
    ['create', false],
    ['edit', true],
  ] as const) {
    form.dataset.mode = mode;
    form.dispatchEvent(new Event('poseditorlayoutchange'));
    expect(isHidden('#posEditorCategoryRow')).toBe(hidden);
  }
});

// The last column is what storage gives back afterwards: null for text that is no JSON, and the
// complete preset in place of a dollar layout whose enabled is false.
test.each([
  ['broken', '{"enabled"', null],
  ['of dollars that were switched off', JSON.stringify({ ...preset('usd'), enabled: false }), preset('complete')],
])('a stored layout %s is the editor as it comes', (_, text, kept) => {
  writeText(key, text);
  layout().apply();
  expect([layout().currency(), isHidden('#posEditorPromotionRow')]).toEqual([null, false]);
  expect(readJson(key)).toEqual(kept);
});

test('the own layout is kept beside a preset', () => {
  layout().open();
  // The step comes before the preset so that there is an own layout to lose. Saving must then
  // store usd with the own one inside it as custom_layout.
  press('[data-layout-step="-1"]');
  press('[data-layout-preset="usd"]');
  press('#saveAndroidEditorLayout');
  expect(readJson(key)).toMatchObject({ preset: 'usd', custom_layout: { preset: 'own' } });
  expect([dialog().open, layout().currency(), page.said]).toEqual([false, 'USD', ['商品编辑界面设置已保存']]);
});

test('nobody gets the layout of somebody else, or loses his own to a full phone', () => {
  const status = () => element('#androidEditorLayoutStatus').textContent;
  layout().open();
  press('[data-layout-preset="compact"]');
  Object.assign(state, { account: { id: '2' } });
  press('#saveAndroidEditorLayout');
  expect([dialog().open, status(), localStorage.length]).toEqual([true, '账号已变化，请关闭后重新设置。', 0]);

  Object.assign(state, { account: { id: '1' } });
  // The spy sits on the prototype because that is where localStorage finds setItem. It is restored
  // before the expectations, so that a failing one can't leave later tests without storage.
  const full = vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new DOMException('full', 'QuotaExceededError');
  });
  press('#saveAndroidEditorLayout');
  full.mockRestore();
  expect([dialog().open, status()]).toEqual([true, expect.stringContaining('没有保存')]);
});

test('the samples tell nothing of the last product and can’t be worked', () => {
  fill('name', 'PRODUCTO DE AYER');
  field('retail_price').value = '987.654';
  element('#posProductNamePreview').textContent = 'PRODUCTO DE AYER';
  layout().open();
  const preview = element('.ael-preview');
  const controls = [...preview.querySelectorAll<HTMLInputElement>('.ael-sample :is(input, select, textarea, button)')];
  expect(controls.filter(({ disabled, name, id }) => !disabled || name || id)).toEqual([]);
  // The text of an element doesn't include what stands in its inputs, so the values are gathered
  // separately. Otherwise 987.654 in a sample's price box would go unnoticed.
  const texts = [preview.textContent, ...controls.map(({ value }) => value)];
  expect(texts.filter((text) => /AYER|987/.test(text))).toEqual([]);
});
