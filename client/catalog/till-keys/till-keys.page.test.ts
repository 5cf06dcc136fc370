/*
 * Runs the till-keys settings against a fake api, in one page that is started once for the whole
 * file. The tests fill in rows and press buttons, then read the rows, the status line and the JSON
 * that was sent. The provided services hand out scope and way, so a test moves the page to another
 * shop or connection by assigning to them. Before each test the scope grows, and the page has to
 * show the saved key again and allow saving.
 */
import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { received } from '../../core/requests/received-under-test';
import { provide } from '../../core/services';
import { productScopeKey } from '../../core/sessions/product-place';
import { element } from '../../ui/page-under-test';
import { start } from './start';

const version = 'a'.repeat(64);
const categories = [
  { id: 4, name: '蔬菜' },
  { id: 5, name: '面包' },
];
const saved = {
  resource_id: 'shop-1',
  supported: true,
  version,
  can_edit: true,
  categories,
  items: [{ key: 'A', category_id: 4, name: '蔬菜' }],
};
const api = vi.fn();
let scope = 'ana';
let way = 'remote';

const status = (): string => element('#tillKeyStatus').textContent ?? '';
const rows = (): string[] =>
  [...document.querySelectorAll('.till-key-row')].map(
    (row) => `${row.querySelector('input')?.value} ${row.querySelector('select')?.value}`,
  );
const button = (id: string): HTMLButtonElement => element(`#${id}`);
/**
 * Calls without JSON, such as a plain reading, are left out, so an empty list means that no save
 * went out.
 */
const sent = (): { operation_id: string; entries: object[] }[] =>
  api.mock.calls.flatMap(([, options]) => (options?.json ? [received(options.json)] : []));

beforeAll(() => {
  document.body.innerHTML = '<section id="legacyCashiers"><div id="cashierTillKeys"></div></section>';
  provide({
    api,
    teamPanelScope: () => scope + way,
    posProductMetadataCacheKey: () => productScopeKey(scope, way, '', '1'),
  });
  start();
  element<HTMLDetailsElement>('#categoryShortcutSettings').open = true;
});
beforeEach(async () => {
  sessionStorage.clear();
  api.mockReset().mockResolvedValue(saved);
  // A longer text is a new scope, 'ana+' and then 'ana++', so what was remembered for an earlier
  // test doesn't fit this one.
  scope = `${scope}+`;
  element('#legacyCashiers').classList.toggle('seen');
  await vi.waitFor(() => expect(rows()).toEqual(['A 4']));
  await vi.waitFor(() => expect(button('saveTillKeys').disabled).toBe(false));
});

/**
 * The values are set without an input or change event, so a save has to read the fields
 * themselves.
 */
function addKey(key: string, category: string): void {
  button('addTillKey').click();
  const row = element('.till-key-row:last-child');
  Object.assign(row.querySelector('input') ?? {}, { value: key });
  Object.assign(row.querySelector('select') ?? {}, { value: category });
}

test('the till knows the keys of the shop that it was opened for, and none while it reads them', async () => {
  const keys = window.VarnoCategoryShortcuts;
  const reading = keys?.refreshCheckout(api, () => 'till-1');
  // refreshCheckout forgets the old keys before its first await, so this holds while the answer is
  // still on its way. For the same reason the failed reading below leaves no keys instead of the
  // former ones.
  expect(keys?.parseCheckout('150A', 'till-1')).toBeNull();
  await reading;
  expect(keys?.parseCheckout('150A', 'till-1')).toMatchObject({ name: '蔬菜', unit_price_cents: 15_000 });
  expect(keys?.parseCheckout('150A', 'till-2')).toBeNull();
  api.mockRejectedValue(new Error('没有网络'));
  await keys?.refreshCheckout(api, () => 'till-1');
  expect(keys?.parseCheckout('150A', 'till-1')).toBeNull();
});

test.each([
  ['A', '5', '重复'],
  ['', '5', '每一行'],
  ['B', '', '每一行'],
])('a second row "%s" for category "%s" isn’t sent', (key, category, told) => {
  addKey(key, category);
  button('saveTillKeys').click();
  expect([status(), sent()]).toEqual([expect.stringContaining(told), []]);
});

test('a save without an answer is sent again unchanged, also after the page was left', async () => {
  addKey('b', '5');
  api.mockRejectedValueOnce(new Error('连接中断'));
  button('saveTillKeys').click();
  await vi.waitFor(() => expect(status()).toBe('连接中断'));
  expect([button('addTillKey').disabled, button('saveTillKeys').textContent]).toEqual([true, '重试上次保存']);

  element('#legacyCashiers').hidden = true;
  await vi.waitFor(() => expect(rows()).toEqual([]));
  element('#legacyCashiers').hidden = false;
  await vi.waitFor(() => expect(rows()).toEqual(['A 4', 'B 5']));

  // The one-time answer goes to the next call, whichever that is. It repeats the operation_id but
  // has no items, so the empty rows below show that the page took over the answer and not its own
  // entries.
  api.mockImplementationOnce(async (_, { json }) => ({
    ...saved,
    items: [],
    status: 'completed',
    operation_id: json.operation_id,
  }));
  button('saveTillKeys').click();
  await vi.waitFor(() => expect(status()).toContain('已保存'));
  const [first, second] = sent();
  expect([second, rows(), sessionStorage.length]).toEqual([first, [], 0]);
});

test.each([
  [409, '配置已变化', []],
  [422, '没有这个分类', ['A 4']],
])('after a refusal with %d the keys can be changed again', async (code, told, shown) => {
  // The status makes this error a refusal. The broken connection above had none, and there the
  // save was held for a retry.
  api.mockRejectedValueOnce(Object.assign(new Error('没有这个分类'), { status: code }));
  button('saveTillKeys').click();
  await vi.waitFor(() => expect(status()).toContain(told));
  expect([rows(), sessionStorage.length, button('saveTillKeys').textContent]).toEqual([shown, 0, '保存到两边']);
});

test('keys that are read while the page still learns whose they are, are read again', async () => {
  api.mockImplementationOnce(async () => {
    // The scope changes before the answer arrives, so the empty list belongs to the former scope
    // and has to give way to a second reading, which finds A 4.
    scope = `${scope}+`;
    return { ...saved, items: [] };
  });
  button('refreshTillKeys').click();
  await vi.waitFor(() => expect([rows(), button('saveTillKeys').disabled]).toEqual([['A 4'], false]));
});

test('what was typed is saved, also once the page has found another way to the shop', () => {
  addKey('B', '5');
  // The way stays 'lan' after this test, since beforeEach renews only the scope.
  way = 'lan';
  button('saveTillKeys').click();
  const entries = [
    { key: 'A', category_id: 4 },
    { key: 'B', category_id: 5 },
  ];
  expect(sent()).toEqual([expect.objectContaining({ entries })]);
});
