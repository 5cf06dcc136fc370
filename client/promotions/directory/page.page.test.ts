/*
 * Runs the promotions page in a browser, with the tests playing the server by hand. The page is
 * started once for all tests; a request waits in `asked` until a test answers it or lets it fail,
 * so the test decides what the page shows in the meantime. Each test begins with a visit, which
 * leaves one request open, and ends by leaving the page. The page's state outlives a test, which
 * is why the hooks choose the shop, the tab and the search text anew.
 */
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { PromotionDirectory, PromotionRule } from '../../../contract/promotions';
import { provide, services } from '../../core/services';
import { element, nextFrame } from '../../ui/page-under-test';
import '../../ui/look/components.css';
import './panel.css';
import '../rows/rows.css';
import { showNewActivity } from './list';
import { startPromotionsPage } from './page';
import markup from './panel.html?raw';

const rule = (changes: Partial<PromotionRule> = {}): PromotionRule => ({
  id: '1',
  revision: 1,
  editable: true,
  type: 'quantity_discount',
  name: '买多更省',
  starts_on: null,
  ends_on: null,
  weekdays: [0, 1, 2, 3, 4, 5, 6],
  barcode: '779',
  product_name: 'Yerba',
  retail_price: 1000,
  tiers: [{ quantity: 3, discount_percent: 10 }],
  ...changes,
});
const directory = (items: PromotionRule[], changes: Partial<PromotionDirectory> = {}): PromotionDirectory => ({
  resource_id: '7',
  database_fingerprint: 'f',
  can_manage: true,
  items,
  ...changes,
});

/** A shop of its own for each test: what the page knows of another one doesn't count. */
let shop = 0;
/**
 * In the order they were made. The path isn't kept, so a test has to know from that order whether
 * a request is for activities or for products.
 */
let asked: { answer(reply: unknown): void; fail(error: Error): void }[] = [];
const said = vi.fn();

beforeAll(() => {
  document.body.innerHTML = `<b id="clientSurfaceBadgeConnection"></b><section id="promotions">${markup}</section>`;
  provide({
    api: <T>() =>
      new Promise<T>((answer, fail) => {
        // Both ends of the promise are handed out; nothing settles by itself.
        asked.push({ answer: (reply) => answer(reply as T), fail });
      }),
    posProductMetadataCacheKey: () => `shop ${shop}`,
    notice: said,
  });
  startPromotionsPage();
});

beforeEach(async () => {
  // Wide again, since the phone test leaves the window narrow.
  await page.viewport(1280, 800);
  // Only these two are faked: the page's timer for slow reads can be wound forward, while promises
  // and animation frames run on as usual.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  shop += 1;
  asked = [];
  said.mockClear();
  // Comes before the page is made active, so it chooses the tab without starting a read; the visit
  // below makes the one request that the tests count from.
  element('#promotion-tab-quantity').click();
  element<HTMLInputElement>('input', panel()).value = '';
  await visit();
});
afterEach(async () => {
  vi.useRealTimers();
  await leave();
});

async function visit(): Promise<void> {
  element('#promotions').classList.add('active');
  await nextFrame();
  // Not awaited, as it settles only when the request is answered, and that is up to the test.
  void services.showPromotionsPage();
}
async function leave(): Promise<void> {
  element('#promotions').classList.remove('active');
  await nextFrame();
}
/**
 * Answers the newest request unless told otherwise; an older place lets a test send a late reply.
 */
async function answer(reply: unknown, place = asked.length - 1): Promise<void> {
  asked[place]?.answer(reply);
  await nextFrame();
}

const panel = (): HTMLElement => element('#promotion-panel-quantity');
const status = (): string => element('[data-part="status"]', panel()).textContent;
const access = (): HTMLElement => element('.promotion-access', panel());
const add = (): HTMLButtonElement => element('.promotion-add', panel());
const names = (): (string | null)[] =>
  [...panel().querySelectorAll('tbody tr .promotion-name b')].map(({ textContent }) => textContent);

test('nothing may be written before the activities have been read', async () => {
  expect([asked.length, add().disabled, access().dataset.state]).toEqual([1, true, 'checking']);
  // The disabled button takes no clicks, so the reason is asked of the one beside it.
  element('.promotion-add + button', panel()).click();
  expect(said).toHaveBeenCalledWith('正在核对活动和编辑权限，请稍候…', false);
  // The second activity is of another type, so this tab lists and counts just one.
  await answer(directory([rule(), rule({ id: '2', type: 'bound' })]));
  expect([names(), status(), add().disabled, access().hidden]).toEqual([
    ['买多更省'],
    '共 1 个活动，1 款商品',
    false,
    true,
  ]);
});

// A null reason means that writing is allowed. `keep` refuses only when `can_manage` is exactly
// false, so undefined passes; a database without a fingerprint leaves no write scope, which blocks
// writing even for an account with rights.
test.each<[string, Partial<PromotionDirectory>, RegExp | null]>([
  ['an account that may only look', { can_manage: false }, /只能查看/],
  ['a database that nobody can name', { database_fingerprint: '' }, /不能确认/],
  ['an older server that says nothing of rights', { can_manage: undefined as never }, null],
])('%s sees the activities', async (_, changes, reason) => {
  await answer(directory([rule()], changes));
  const edit = element<HTMLButtonElement>('[data-part="edit"]', panel());
  expect([names().length, add().disabled, edit.disabled]).toEqual([1, reason !== null, reason !== null]);
  if (reason) expect(access().textContent).toMatch(reason);
});

test('a slow check can be begun anew, and what it answers at last is dropped', async () => {
  // As long as `slowMs`, so the timer fires right here and the offer to check again appears.
  vi.advanceTimersByTime(12_000);
  const retry = element<HTMLButtonElement>('.promotion-access .key', panel());
  expect([access().textContent, retry.hidden]).toEqual([expect.stringContaining('可继续等待或重新核对'), false]);
  const known = vi.fn();
  // Joins the read under way. Its promise must follow the newer read begun by the retry, not end
  // with the one that was overtaken.
  void services.loadPromotionDirectory().then(known);
  retry.click();
  // The reply to the first request comes after the retry has raised the token: it is neither drawn
  // nor does it settle the waiting caller.
  await answer(directory([rule({ name: '旧的' })]), 0);
  expect([names(), known.mock.calls.length]).toEqual([[], 0]);
  await answer(directory([rule({ name: '新的' })]));
  expect([asked.length, names(), known.mock.calls.length]).toEqual([2, ['新的'], 1]);
});

test('activities that were there before the page had found its database stay, unless it is another one', async () => {
  let place = '|server||1';
  const connect = async (database: string): Promise<void> => {
    place = `${database}|lan||1`;
    // The changed text of the badge is what makes the page compare its place with the present one.
    element('#clientSurfaceBadgeConnection').textContent = `已连接 ${database}`;
    await nextFrame();
  };
  const usual = services.posProductMetadataCacheKey;
  provide({ posProductMetadataCacheKey: () => place });
  // Left and visited again so that the read starts under the key set above; the request from the
  // hook belongs to the usual one.
  await leave();
  await visit();
  await answer(directory([rule()]));
  // Emptied so that the counts below hold only what the connections bring about: none for the
  // first database, one for the second.
  asked = [];
  await connect('7');
  expect([asked.length, names(), add().disabled]).toEqual([0, ['买多更省'], false]);
  await connect('8');
  expect([asked.length, names(), add().disabled]).toEqual([1, [], true]);
  // Put back, or later tests would all share this fixed place instead of having a shop each.
  provide({ posProductMetadataCacheKey: usual });
});

test('a failed check says why and keeps what was shown', async () => {
  await answer(directory([rule()]));
  element('.promotion-refresh', panel()).click();
  // The newest request is that of the refresh button; the first was answered above.
  asked.at(-1)?.fail(new TypeError('Failed to fetch'));
  await nextFrame();
  expect([names().length, add().disabled, access().dataset.state]).toEqual([1, true, 'error']);
  expect(access().textContent).toContain('活动核对失败：连接请求失败，请检查网络后重试。请重新核对。');
  await leave();
  await visit();
  // Without `items`, `keep` throws before it replaces anything, and its message becomes the
  // failure shown.
  await answer({ resource_id: '7' });
  expect(status()).toBe('门店的活动资料不完整');
});

test('each visit checks anew, with the activities of the last one on show', async () => {
  await answer(directory([rule()]));
  await leave();
  // Leaving empties the drawn list only. The rules stay in memory, so the next visit can show them
  // before its request is answered, though with adding disabled until the rights are known again.
  expect(names()).toEqual([]);
  await visit();
  expect([names(), add().disabled, panel().textContent]).toEqual([
    ['买多更省'],
    true,
    expect.stringContaining('正在更新'),
  ]);
});

test("another shop's activities take the place of the first one's by themselves", async () => {
  await answer(directory([rule()]));
  shop += 1;
  // A new key alone goes unnoticed; the change in the badge sets off the second request.
  element('#clientSurfaceBadgeConnection').textContent = '远程已连接';
  await nextFrame();
  expect([asked.length, names()]).toEqual([2, []]);
  // The shop changes while request two is open. Its reply belongs to a place already left, so it
  // is dropped and a third read begins by itself.
  shop += 1;
  await answer(directory([rule({ name: '已经离开的门店' })]));
  expect([asked.length, names()]).toEqual([3, []]);
});

test('all who need the activities share one read, and nobody reads what somebody has just read', async () => {
  // The visit's request is still open for the same shop, so both calls join it and the count stays
  // at one.
  const reads = [services.loadPromotionDirectory(), services.loadPromotionDirectory()];
  expect(asked).toHaveLength(1);
  // Adopting raises the token, so the reply that follows is out of date and can't overwrite the
  // newer name. Both waiting reads still settle, as there is no newer one to wait for.
  services.adoptPromotionDirectory(directory([rule({ name: '刚读到的' })]), `shop ${shop}`);
  await answer(directory([rule()]));
  await Promise.all(reads);
  await services.showPromotionsPage();
  expect([asked.length, names()]).toEqual([1, ['刚读到的']]);
});

test('the arrow keys lead from tab to tab, round and round', async () => {
  await answer(directory([rule({ type: 'order_total', name: '满减', amount_threshold: 100, amount_off: 10 })]));
  element('#promotion-tab-quantity').focus();
  // The key goes to whatever has the focus. The handler then focuses the next tab and clicks it,
  // which is why focus and panel are checked together.
  await userEvent.keyboard('{ArrowLeft}');
  expect([document.activeElement?.id, panel().hidden]).toEqual(['promotion-tab-amount', true]);
  const headings = [...document.querySelectorAll('#promotion-panel-amount th')].map((th) => th.textContent?.trim());
  expect(headings).toEqual(['剩余 ↑', '名称 ↕', '规则 ↕', '有效期 ↕']);
  await userEvent.keyboard('{ArrowRight}');
  expect([document.activeElement?.id, panel().hidden]).toEqual(['promotion-tab-quantity', false]);
});

test('a heading sorts by its column, then the other way round, and keeps the focus', async () => {
  await answer(directory([rule({ id: '1', name: 'B' }), rule({ id: '2', name: 'A' })]));
  // Looked up anew each time, since a redraw may put another element in its place.
  const heading = (): HTMLElement => element('[data-sort="name"]', panel());
  heading().focus();
  await userEvent.keyboard('{Enter}');
  expect([names(), heading().closest('th')?.ariaSort]).toEqual([['A', 'B'], 'ascending']);
  await userEvent.keyboard('{Enter}');
  expect([names(), document.activeElement === heading()]).toEqual([['B', 'A'], true]);
});

test('on the phone an activity is one card with all its products', async () => {
  await page.viewport(390, 844);
  // Activities 1 and 3 share the key though 2 stands between them, so there are two cards, with
  // two products and one.
  const group = { group_key: 'g', name: '饮料三件九折' };
  await answer(
    directory([
      rule({ id: '1', ...group }),
      rule({ id: '2', name: '别的' }),
      rule({ id: '3', ...group, product_name: 'Café' }),
    ]),
  );
  const cards = [...panel().querySelectorAll('tbody > tr')];
  expect(cards.map((card) => card.querySelectorAll('.preview-product-line').length)).toEqual([2, 1]);
  // Matches one product of the group, yet the card goes on showing both.
  await userEvent.fill(element('input', panel()), 'café');
  expect(panel().querySelectorAll('.promotion-members > li')).toHaveLength(2);
});

test('a long list is drawn on as the user scrolls, and not shortened when it is drawn anew', async () => {
  await answer(directory(Array.from({ length: 100 }, (_, place) => rule({ id: String(place) }))));
  expect(names().length).toBeLessThan(100);
  while (names().length < 100) {
    panel().scrollIntoView({ block: 'end' });
    await nextFrame();
  }
  // Starts a forced read, whose beginning draws the list at once; the next line can therefore
  // check without waiting.
  window.dispatchEvent(new Event('preview-product-updated'));
  expect(names()).toHaveLength(100);
  // All hundred match, so the shorter list shows that a new search starts again from the first
  // portion.
  await userEvent.fill(element('input', panel()), 'yerba');
  expect(names().length).toBeLessThan(100);
});

test('an activity that was just made comes into view, however far down it stands', async () => {
  await answer(directory(Array.from({ length: 100 }, (_, place) => rule({ id: String(place) }))));
  // Ids 0 to 98 count as known, which leaves 99 as the new one, in a list that is at first drawn
  // only in part.
  showNewActivity(new Set(Array.from({ length: 99 }, (_, place) => String(place))));
  const { top, bottom } = element('[data-promotion-id="99"]', panel()).getBoundingClientRect();
  expect([top >= 0, bottom <= innerHeight]).toEqual([true, true]);
});

test('an activity opens once, and its price is that of the products read meanwhile', async () => {
  await answer(directory([rule()]));
  element('[data-part="edit"]', panel()).click();
  // A second opening while the first editor is there must come to nothing.
  services.openPromotionEditor('quantity_discount');
  const editor = element<HTMLDialogElement>('dialog');
  expect([document.querySelectorAll('dialog').length, editor.open]).toEqual([1, true]);
  // The rule itself says 1000, so 1.250,00 can only come from the products.
  await answer([{ barcode: '779', name: 'Yerba', retail_price: 1250 }]);
  expect(editor.textContent).toContain('1.250,00');
  await leave();
  expect(editor.isConnected).toBe(false);
});

test('products that couldn’t be read are read again from the editor that needs them', async () => {
  await answer(directory([rule()]));
  element('[data-part="edit"]', panel()).click();
  const editor = element<HTMLDialogElement>('dialog');
  asked.at(-1)?.fail(new TypeError('Failed to fetch'));
  // Polled, because the failure passes through several promises before the alert is there.
  await expect.poll(() => editor.querySelectorAll('[role="alert"] button').length).toBe(1);
  element('[role="alert"] button', editor).click();
  await answer([{ barcode: '779', name: 'Yerba', retail_price: 1250 }]);
  expect([editor.textContent, editor.querySelector('[role="alert"] button')]).toEqual([
    expect.stringContaining('1.250,00'),
    null,
  ]);
});

test('nothing opens for an account that may only look', async () => {
  await answer(directory([rule()], { can_manage: false }));
  services.openPromotionEditor('quantity_discount');
  expect(document.querySelector('dialog')).toBeNull();
});

test('an activity of another program says why it can’t be changed here', async () => {
  // The second may be edited but lacks its revision, which gives it a reason of its own.
  await answer(directory([rule({ editable: false }), rule({ id: '2', revision: undefined as never })]));
  const [other, broken] = panel().querySelectorAll<HTMLElement>('.promotion-reason');
  expect([other?.textContent, broken?.textContent]).toEqual([
    expect.stringContaining('其他程序'),
    expect.stringContaining('不完整'),
  ]);
  element('[data-part="why"]', panel()).click();
  expect(said).toHaveBeenCalledWith(other?.textContent, false);
});
