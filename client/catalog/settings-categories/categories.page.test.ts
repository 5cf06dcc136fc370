import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import type { CategoryOrder, CategoryRecord } from '../../../contract/catalog';
import { ApiError } from '../../core/requests/error';
import type { ApiOptions } from '../../core/requests/options';
import { received } from '../../core/requests/received-under-test';
import { provide } from '../../core/services';
import { element } from '../../ui/page-under-test';
import taxOptions from '../settings-taxes/options.html?raw';
import { startCategorySettings } from './panel';
import markup from './panel.html?raw';
import { isCategoryWorkOpen } from './panel-state';

/**
 * `changes` is spread last, so even an explicit undefined replaces the default, as category 4
 * needs.
 */
const category = (id: string, changes: Partial<CategoryRecord> = {}): CategoryRecord => ({
  ...{ id, name: `分类${id}`, parent_id: null, legacy_key: `1:${id}`, active: true, record_version: 3 },
  ...{ tax_rate_bp: 2100, default_profit_percent: 30, default_unit: 'u', sync_state: 'synced' },
  ...changes,
});
const records = [
  category('1'),
  category('2', { tax_rate_bp: 1055, default_profit_percent: null }),
  category('3', { parent_id: '1', legacy_key: '2:1:3', tax_rate_bp: 1050, default_profit_percent: 12 }),
  category('4', { default_profit_percent: undefined }),
];
const order: CategoryOrder = {
  categories: [{ code: '1' }, { code: '2' }, { code: '4' }],
  subcategories: [{ category_code: '1', code: '3' }],
  version: 'v1',
  order_mode: 'order_only',
};

const write = vi.fn<(path: string, body: Record<string, unknown>) => Promise<unknown>>();
/** The database, and the way there. */
let [scope, way] = ['7', 'lan'];
/** The shop can't be asked for its list. */
let isCutOff = false;
/**
 * `current` reads `isCutOff` at the time of the call, so a test can make the list outdated halfway
 * through a save.
 */
const context = { resource_id: '7', emptyMessage: '', current: () => !isCutOff, reload: async () => show() };
const show = () => window.VarnoCategorySettings?.render(records, context);

const form = (): HTMLFormElement => element('#catalogCategoryEditForm');
const field = (name: string): HTMLInputElement => element(`[name="${name}"]`, form());
const submit = (): HTMLButtonElement => element('[type="submit"]', form());
/**
 * The child selector keeps to the row's own line, as a parent's row can hold the rows of its
 * subcategories.
 */
const button = (id: string, mark: string): HTMLButtonElement =>
  element(`[data-category-row="${id}"] > .category-line [${mark}]`);
const told = (): string => element('#catalogCategorySettingsStatus').textContent ?? '';
const sent = (): Record<string, unknown>[] => write.mock.calls.map(([, body]) => body);
/**
 * Counts different ids, not requests: two sends with the same id give 1.
 */
const idsSent = (name: string): number => new Set(sent().map((body) => body[name])).size;

beforeAll(() => {
  // The include mark is filled by hand, and the page must stand before `startCategorySettings`
  // looks for its elements.
  document.body.innerHTML = markup.replace(/<!-- include \S+options.html -->/, taxOptions);
  provide({
    api: (async (path: string, options: ApiOptions = {}) =>
      options.json ? write(path, received(options.json)) : structuredClone(order)) as never,
    posProductMetadataCacheKey: () => `${scope}|${way}||ana`,
  });
  startCategorySettings();
});
beforeEach(async () => {
  // Also drops answers that were queued but not used, which would otherwise reach the next test.
  write.mockReset();
  isCutOff = false;
  scope = `${scope}+`;
  await show();
});

// The last column names the fields that must be disabled, in document order. Category 3 has a
// parent, so its tax and profit are locked, yet they are still sent as they were. For category 4
// `toEqual` takes undefined as absent, but null would fail.
test.each([
  ['1', { tax_rate_bp: 2100, default_profit_percent: 30 }, []],
  ['2', { tax_rate_bp: 1055, default_profit_percent: null }, []],
  ['3', { tax_rate_bp: 1050, default_profit_percent: 12 }, ['default_profit_percent', 'tax_rate_percent']],
  ['4', { tax_rate_bp: 2100, default_profit_percent: undefined }, []],
])('category %s is saved with the tax and profit that it had', async (id, values, locked) => {
  write.mockResolvedValue({ category: records.find((record) => record.id === id) });
  button(id, 'data-edit').click();
  const disabled = [...form().querySelectorAll<HTMLInputElement>('input:disabled, select:disabled')];
  expect(disabled.map(({ name }) => name)).toEqual(locked);
  field('name').value = ' 新名称 ';
  submit().click();
  await vi.waitFor(() => expect(told()).toBe('分类名称、税率和利润已保存'));
  const request = { resource_id: '7', request_id: expect.any(String), record_version: 3 };
  expect(sent()).toEqual([{ ...request, name: '新名称', ...values }]);
});

// Status 0 stands for a lost answer: the fields lock and the same request can be repeated. The 409
// is an answer, so the typed name stays, the fields open again and the third send has a new id.
test('a save without an answer is sent again as it was; after a refusal it is a new one', async () => {
  write.mockRejectedValueOnce(new ApiError(0, { message: '连接中断' }));
  button('1', 'data-edit').click();
  field('name').value = '饮品';
  submit().click();
  await vi.waitFor(() => expect([submit().textContent, submit().disabled]).toEqual(['重试原保存', false]));
  expect([field('name').disabled, isCategoryWorkOpen()]).toEqual([true, true]);

  write.mockRejectedValueOnce(new ApiError(409, { message: '已变化' }));
  submit().click();
  await vi.waitFor(() => expect([submit().textContent, field('name').disabled]).toEqual(['保存', false]));
  // Two requests have gone out by now, with one id between them.
  expect([field('name').value, idsSent('request_id')]).toEqual(['饮品', 1]);
  submit().click();
  await vi.waitFor(() => expect(idsSent('request_id')).toBe(2));
});

// `again` is how many more requests the second click sends. After 503 the outcome is open and the
// order is held; 409 and 422 settle it, and the disabled button ignores the click.
test.each([
  [503, '核对并恢复分类排序', 1],
  [409, '保存分类排序', 0],
  [422, '保存分类排序', 0],
])('after %d for a new order the key says “%s”', async (status, label, again) => {
  const save = element<HTMLButtonElement>('#saveCategoryOrder');
  write.mockRejectedValueOnce(new ApiError(status, { message: '没有保存' }));
  // Moves category 1 down one place: 1, 2, 4 becomes 2, 1, 4.
  button('1', 'data-move="1"').click();
  expect([button('2', 'data-edit').disabled, isCategoryWorkOpen()]).toEqual([true, true]);
  save.click();
  await vi.waitFor(() => expect(told()).toContain('排序保存尚未确认：没有保存。'));
  // Another way to the same database must not stop the held order from being sent again.
  way += ' remote';
  expect([save.textContent, save.disabled]).toEqual([label, again === 0]);
  write.mockResolvedValueOnce(order);
  save.click();
  await vi.waitFor(() => expect(sent()).toHaveLength(1 + again));
  expect(idsSent('operation_id')).toBe(1);
  expect(sent()[0]).toMatchObject({ categories: ['2', '1', '4'], expected_version: 'v1' });
});

test('a saved order is told as saved, though the list can’t be read anew', async () => {
  write.mockResolvedValueOnce(order);
  // The event comes after the save and before the list is checked, so the save succeeds and the
  // list counts as not current.
  window.addEventListener('varno:category-order-changed', () => (isCutOff = true), { once: true });
  button('1', 'data-move="1"').click();
  element('#saveCategoryOrder').click();
  await vi.waitFor(() => expect(told()).toBe('分类排序已保存，列表没有刷新成功，请再刷新一次。'));
});

test('what was begun for another database is dropped with it', async () => {
  button('1', 'data-edit').click();
  scope = `${scope}+`;
  submit().click();
  // Checked without waiting: the refusal must come within the click itself, before anything is
  // sent.
  expect([sent(), element('#catalogCategoryEditStatus').textContent]).toEqual([[], expect.stringContaining('已切换')]);
  await show();
  expect([form().hidden, isCategoryWorkOpen()]).toEqual([true, false]);
});
