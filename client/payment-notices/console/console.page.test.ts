/*
 * Drives the payments page as a user would and checks what is asked of the server and what is then
 * on the screen. Most tests queue replies with `open`, which shows the panel and loads once, then
 * press or change something and let time pass. `asked` is the record of the questions, `text` that
 * of the screen. The replies are used up in order, so their number has to fit the loads that a
 * test causes.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest';
import { provide } from '../../core/services';
import { state } from '../../core/state';
import { element } from '../../ui/page-under-test';
import {
  account,
  answers,
  asked,
  askedNames,
  chooseShop,
  freshPage,
  keepSettings,
  pass,
  payment,
  refused,
  showPanel,
  sync,
} from '../console-under-test';

/**
 * Runs of white space become one space. That includes the no-break spaces in formatted sums, so a
 * test can write "$ 20,00" plainly.
 */
const text = (selector: string): string => element(selector).textContent.replace(/\s+/g, ' ').trim();
const field = (id: string): HTMLInputElement => element<HTMLInputElement>(`#${id}`);
/**
 * Null stands for a name that wasn't in the query, and for no question at all; a name sent without
 * a value gives "".
 */
const lastQuery = (...names: string[]): (string | null)[] => names.map((name) => asked.at(-1)?.query.get(name) ?? null);
const loads = (): number => askedNames().filter((name) => name === 'records').length;

async function change(id: string, value: string): Promise<void> {
  field(id).value = value;
  // It has to bubble to reach a listener on an ancestor; setting `value` alone fires nothing.
  field(id).dispatchEvent(new Event('change', { bubbles: true }));
  await pass(0);
}

async function open(...replies: typeof answers.records): Promise<void> {
  answers.records = replies;
  // Shown first, because `isConsoleVisible` goes by the class that this sets.
  showPanel();
  await window.VarnoMPBroadcast?.load();
}

beforeEach(() => {
  freshPage();
  // The fields keep the dates of the test before, such as those of the month preset. Pressing
  // "today" puts them back, and what the press may have asked is forgotten after it.
  element('[data-mp-preset="today"]').click();
  asked.length = 0;
});

describe('the answer to an older question', () => {
  // No second answer is queued, so the newer question in the first case is held. An empty list at
  // the end can then only mean that the late answer was dropped.
  test.each([
    ['a newer one was asked', () => void window.VarnoMPBroadcast?.load()],
    ['another shop was chosen', () => chooseShop('shop 2')],
    ['the page was closed', () => window.VarnoMPBroadcast?.close()],
  ])('is dropped when %s meanwhile', async (_what, happen) => {
    let arrive = (): void => {};
    const late = new Promise<object>((resolve) => {
      arrive = () => resolve({ items: [payment()], total: 1 });
    });
    const answered = open(() => late);
    // The order matters: the question is already out, the change comes next, and only then the
    // answer.
    happen();
    arrive();
    await answered;
    expect(text('#mpViewContent')).toBe('');
  });
});

test('a shop that is left takes its payments with it, and the next one’s are read', async () => {
  await open({ items: [payment()], total: 1 }, { accounts: [], configured: false });
  chooseShop('shop 2');
  // Nobody calls `load` here; the page has to notice the other shop by itself within this time.
  await pass(400);
  expect(text('#mpViewContent')).not.toContain('1.500,00');
  expect([text('#mpAccountName'), loads()]).toEqual(['尚未连接收款账户', 2]);
});

test('an owner without a shop is told so, and sees the payments once there is one', async () => {
  provide({ selectedDatabaseResource: () => null });
  Object.assign(state, { databaseAccess: {} });
  await open({ items: [payment()], total: 1 });
  // Without a shop `currentScope` is empty and nothing is asked, so the queued answer is still
  // there for the shop that comes later.
  expect([loads(), text('#mpBanner')]).toEqual([0, '当前账号还没有可用的商品数据库。']);
  chooseShop('first shop');
  await pass(400);
  expect(text('#mpViewContent')).toContain('1.500,00');
});

test('an answer that is no list, and one that fails, leave what was known', async () => {
  keepSettings({});
  // The first reply fills the page, and each turn of the loop uses up one of the others. The
  // payment of 150,000 minor units has to stay as "1.500,00" through both.
  await open({ items: [payment()], total: 1 }, { items: undefined }, refused(500, '服务器出错'));
  for (const message of ['收款资料不完整，请重新查询', '服务器出错']) {
    await window.VarnoMPBroadcast?.load();
    expect(text('#mpBanner')).toBe(message);
    expect(text('#mpViewContent')).toContain('1.500,00');
  }
});

test('a page that could read nothing says so, and reads again at a press', async () => {
  await open(refused(500, '服务器出错'), { items: [payment()], total: 1 });
  expect([text('#mpAccountName'), text('#mpViewContent')]).toEqual(['收款账户', expect.stringContaining('没有读到')]);
  element('#mpViewContent button').click();
  await pass(0);
  expect([text('#mpAccountName'), text('#mpViewContent')]).toEqual(['永兴超市', expect.stringContaining('1.500,00')]);
});

test('a payment that comes in while an amount is typed doesn’t search for half of it', async () => {
  await open({}, {}, {});
  // The focus is the point: while the field has it, `searchText` reads `defaultValue`, which
  // typing doesn't change. So "12" is in the field, but "" is asked for.
  field('mpQuery').focus();
  field('mpQuery').value = '12';
  await window.VarnoMPBroadcast?.load(true);
  expect(lastQuery('query')).toEqual(['']);
  // `click()` moves no focus, so the field still counts as being typed in, and "12" can only come
  // from the text having been taken over.
  element('#mpAmountSearch').click();
  await pass(0);
  expect(lastQuery('query')).toEqual(['12']);
});

test('a pressed key chooses how to search, though the browser gives it no focus; Enter keeps that way', async () => {
  await open({}, {}, {});
  // A press with a pointer has `detail` 1. The `click()` further down has 0, like the click that a
  // browser makes for Enter, and that one mustn't change the mode.
  element('#mpReferenceSearch').dispatchEvent(new MouseEvent('click', { bubbles: true, cancelable: true, detail: 1 }));
  await pass(0);
  expect(lastQuery('query_mode')).toEqual(['reference']);
  // What the browser does at Enter
  element('#mpAmountSearch').click();
  await pass(0);
  expect([loads(), ...lastQuery('query_mode')]).toEqual([3, 'reference']);
});

test('an account brings its own stores; a store its own terminals', async () => {
  const reply = {
    accounts: [account('7', '永兴'), account('8', '新华')],
    stores: { s: '总店' },
    pos_terminals: { p: '1号' },
  };
  await open(reply, reply, reply, reply, reply);
  await change('mpStore', 's');
  await change('mpPos', 'p');
  expect(lastQuery('store', 'pos', 'page')).toEqual(['s', 'p', '1']);
  // Store and terminal belong to the account before, so both have to be emptied along with the
  // change.
  await change('mpMerchant', '8');
  expect(lastQuery('merchant', 'store', 'pos')).toEqual(['8', '', '']);
  expect(text('#mpAccountName')).toBe('新华');
});

test('a start after the end is refused, and the list stays; a preset is always right', async () => {
  await open({ items: [payment()], total: 1 }, {});
  // The end is still 9 March, so the range is the wrong way round and the number of loads stays at
  // one.
  await change('mpStart', '2026-03-10');
  expect([loads(), text('#mpBanner')]).toEqual([1, '请选择正确的日期：开始日期不能晚于结束日期。']);
  expect(text('#mpViewContent')).toContain('1.500,00');
  element('[data-mp-preset="month"]').click();
  await pass(0);
  expect(lastQuery('start', 'end')).toEqual(['2026-03-01', '2026-03-09']);
});

test('what was called today is today after midnight, too', async () => {
  await open({}, {});
  // Only the clock is moved; no preset is pressed again. One second past midnight both dates have
  // to follow.
  vi.setSystemTime('2026-03-10T00:00:01-03:00');
  await window.VarnoMPBroadcast?.load(true);
  expect(lastQuery('start', 'end')).toEqual(['2026-03-10', '2026-03-10']);
});

// The first three rows each meet two conditions of `statusOf` and show which one wins. In the
// last, 15:04:05 UTC is shown as 12:04:05, three hours behind.
test.each([
  [{ configured: false, stale: true }, '尚未连接收款账户', '还没有连接'],
  [{ stale: true, syncing: true, last_error: { message: '密钥已失效' } }, '官方更新失败', '密钥已失效'],
  [{ syncing: true, complete: false }, '定时核对官方记录', '正在同步官方记录'],
  [{ complete: false, delivery: { mode: 'webhook' } }, '官方通知已接通', '金额可能不完整'],
  [{ total: 1234, last_synced: '2026-03-09T15:04:05Z' }, '定时核对官方记录', '共 1.234 笔 · 最近同步 03-09 12:04:05'],
] as const)('how far the sums can be trusted: %j', async (reply, connection, banner) => {
  await open(reply);
  expect([text('#mpConnection'), text('#mpBanner')]).toEqual([connection, expect.stringContaining(banner)]);
});

test('the page turns as far as there is something', async () => {
  const reply = { items: [payment()], total: 60, has_more: true };
  await open(reply, { ...reply, page: 2, has_more: false });
  // 60 payments at 50 to a page make two pages.
  expect(text('.mp-page-number')).toBe('1 页 / 2 页');
  element('#mpNext').click();
  await pass(0);
  expect(lastQuery('page')).toEqual(['2']);
  expect(field('mpNext').disabled).toBe(true);
});

test('the provider is asked once for days that haven’t been read to the end', async () => {
  await open({ complete: false }, { complete: false }, { complete: false });
  await window.VarnoMPBroadcast?.load();
  // Two loads of the same incomplete days, but one call. Other days, as with "yesterday", are
  // asked for anew.
  expect(sync.mock.calls).toEqual([[false]]);
  element('[data-mp-preset="yesterday"]').click();
  await pass(0);
  expect(sync).toHaveBeenCalledTimes(2);
});

test('what payers and staff typed is text', async () => {
  const typed = '<img src=x onerror=alert(1)>';
  // The id would close an attribute if it were put in as it is, so it has to come back whole from
  // `dataset`.
  const record = payment({ id: '"><b>', channel_label: typed, method_label: typed, status_label: typed });
  await open({ items: [record], total: 1, accounts: [account('7', typed)], stores: { '"><b>': typed } });
  expect(document.querySelector('#mpBroadcast [onerror]')).toBeNull();
  expect(element('[data-mp-detail]').dataset.mpDetail).toBe('"><b>');
});

test('who reads sums while somebody pays goes on reading, and is led back to where he was', async () => {
  const taken = (amount_minor: number) => ({ by_channel: [{ channel: 'qr', amount_minor, currency: 'ARS' } as const] });
  await open(taken(1000), taken(2000));
  // `click()` gives no focus; without this line there would be no place to lead back to.
  field('mpPaymentBreakdown').focus();
  field('mpPaymentBreakdown').click();
  await window.VarnoMPBroadcast?.load(true);
  expect(text('#mpDetailBody')).toContain('$ 20,00');
  element('#mpDetailClose').click();
  // The button is looked up again at every try, as the load may have drawn a new one.
  await vi.waitFor(() => expect(document.activeElement).toBe(field('mpPaymentBreakdown')));
});

test('a fee that isn’t settled is said to be open, never nothing', async () => {
  await open({
    items: [
      payment({ refunded_minor: 50_000 }),
      payment({ id: '2', fee_minor: 9000, net_minor: 141_000 }),
      payment({ id: '3', direction: 'expense' }),
    ],
  });
  element('[data-mp-view="rates"]').click();
  const rows = [...document.querySelectorAll('.mp-table tbody tr')].map((row) =>
    [...row.querySelectorAll('.mp-money')].map((cell) => cell.textContent?.replace(/\s/g, ' ')),
  );
  // No fee yet is "待确认" with no net sum; a known fee of 9,000 leaves 141,000 of 150,000; an
  // expense has neither.
  expect(rows).toEqual([
    ['$ 1.500,00已退 $ 500,00', '待确认', '—'],
    ['$ 1.500,00', '$ 90,00', '$ 1.410,00'],
    ['− $ 1.500,00', '—', '—'],
  ]);
});
