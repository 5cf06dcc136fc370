/*
 * Runs the account page of the payment console against a scripted server: connecting an account,
 * syncing the official records, comparing them with receipts, and the small window. A test queues
 * its replies under the last part of the address; the fake api notes the call in sent, then hands
 * out the next reply or throws it if it is an Error. Page, snapshot, queues and notes are renewed
 * before each test, so none sees another's answers.
 */
import { beforeAll, beforeEach, describe, expect, test, vi } from 'vitest';
import type { ApiOptions } from '../../core/requests/options';
import { received } from '../../core/requests/received-under-test';
import { provide, type Services, services } from '../../core/services';
import { element } from '../../ui/page-under-test';
import { mpConsole } from '../console-state/state';
import { account, chooseShop, freshPage, notice, pass, payment, refused, snapshot } from '../console-under-test';
import { openAccountForm } from './connection-form';
import { openMiniWindow } from './small-window';
import { startAccount } from './start';

/** The last part of an address, and what the server says to it, in order. */
let replies: Record<string, unknown[]> = {};
/**
 * A constant array, emptied through its length before each test.
 */
const sent: { name: string; query: URLSearchParams; body: unknown }[] = [];

async function api(path: string, { json }: ApiOptions = {}): Promise<unknown> {
  const [address = '', query = ''] = path.split('?');
  // An address ending in "/sync?page=1" is noted as "sync", with page in its query. Addresses with
  // the same last part share one queue.
  const name = address.split('/').at(-1) ?? '';
  sent.push({ name, query: new URLSearchParams(query), body: received(json) ?? null });
  const reply = replies[name]?.shift();
  if (reply instanceof Error) throw reply;
  // Without a reply left in the queue the call stays pending for good, so a request that the test
  // didn't script changes nothing on the page.
  return reply ?? new Promise(() => {});
}

/**
 * Runs of white space count as one blank, so line breaks in the markup don't matter to the
 * comparisons.
 */
const text = (selector: string): string => element(selector).textContent.replace(/\s+/g, ' ').trim();
const input = (name: string): HTMLInputElement => element<HTMLInputElement>(`#mpAccountForm [name="${name}"]`);
const content = (): HTMLElement => element('#mpViewContent');

// The start happens once while the page is renewed before each test, so what it sets up has to
// work on the new page too.
beforeAll(() => {
  freshPage();
  startAccount();
});

beforeEach(() => {
  freshPage();
  provide({ api: api as Services['api'] });
  mpConsole.scope = 'shop 1|a';
  mpConsole.snapshot = snapshot();
  replies = {};
  sent.length = 0;
});

describe('connecting an account', () => {
  const connected = vi.fn();

  function open(): void {
    content().innerHTML = '<div id="mpAccountForm"></div>';
    openAccountForm(element('#mpAccountForm'), connected);
  }

  // Setting a value from a script fires no event, so it is sent by hand; it bubbles to reach
  // listeners around the field as well.
  function type(name: string, value: string): void {
    input(name).value = value;
    input(name).dispatchEvent(new Event('input', { bubbles: true }));
  }

  test('begins with what is known of the only one, and never with its token', () => {
    open();
    const filled = ['merchant_id', 'name', 'alias', 'access_token'].map((name) => input(name).value);
    // The number, name and alias come from the snapshot's account; the token's field stays empty.
    expect(filled).toEqual(['7', '永兴超市', 'super.sol', '']);
    expect([input('access_token').type, input('access_token').autocomplete]).toEqual(['password', 'new-password']);
  });

  test('follows the number: another account’s alias isn’t saved for this one, what was typed stays', () => {
    mpConsole.snapshot = snapshot({ accounts: [account('7', '永兴'), account('8', '新华')] });
    open();
    type('alias', 'mi.alias');
    // No account has the number 9, so the alias typed by hand stays.
    type('merchant_id', '9');
    expect(input('alias').value).toBe('mi.alias');
    // Account 8 is known, so its own name and alias take the place of what was typed.
    type('merchant_id', '8');
    expect([input('name').value, input('alias').value]).toEqual(['新华', 'super.sol']);
    // Nobody has 81. The alias now in the field came from account 8 and is cleared, unlike the
    // typed one at 9.
    type('merchant_id', '81');
    expect(input('alias').value).toBe('');
  });

  test('that is refused leaves the form for another try; then the address for the notices is shown', async () => {
    open();
    type('access_token', 'APP-1');
    replies = {
      account: [refused(403, '只有店主可以连接收款账户。'), { notification_url: 'https://tienda/<b>avisos' }],
    };
    element('#mpAccountForm .main').click();
    await pass(0);
    expect(notice.mock.calls).toEqual([['只有店主可以连接收款账户。', true]]);
    // After the refusal the token is still in its field and the snapshot holds one account, as
    // before.
    expect([input('access_token').value, mpConsole.snapshot?.accounts.length]).toEqual(['APP-1', 1]);
    element('#mpAccountForm .main').click();
    await pass(0);
    // The second request is the one that succeeds; it carries the token that was kept, without
    // typing it again.
    expect(sent[1]?.body).toMatchObject({ merchant_id: '7', access_token: 'APP-1' });
    // The tag is expected as text: had the address been put in as markup, it would be missing
    // here.
    expect(text('.mp-account-address')).toBe('官方通知地址：https://tienda/<b>avisos');
  });
});

describe('asking for the official records', () => {
  test('tells that it began, and says at the key why it couldn’t', async () => {
    // The first press gets an empty reply, which counts as begun, and the second a failure.
    replies = { sync: [{}, refused(500, '服务器出错')] };
    element('#mpRefresh').click();
    await pass(0);
    expect([notice.mock.lastCall, element('#mpBanner').className]).toEqual([
      ['已开始同步官方记录'],
      'mp-banner is-loading',
    ]);
    element('#mpRefresh').click();
    await pass(0);
    expect([notice.mock.lastCall, text('#mpBanner')]).toEqual([['服务器出错', true], '服务器出错']);
    expect(element<HTMLButtonElement>('#mpRefresh').disabled).toBe(false);
  });

  test.each([
    [{}, '已开始同步官方记录'],
    [refused(500, '服务器出错'), '服务器出错'],
  ])('answers whoever pressed the key, though payments were read anew meanwhile', async (reply, message) => {
    replies = { sync: [reply] };
    element('#mpRefresh').click();
    // Raised after the press but before its reply is handled, as though a new reading had begun in
    // between.
    mpConsole.generation += 1;
    await pass(0);
    expect(notice.mock.lastCall?.[0]).toBe(message);
  });

  test('ends with an empty page when the right was taken away, without a toast for what nobody asked for', async () => {
    replies = { sync: [refused(403, '没有查看销售的权限')] };
    // Called directly with false and not through the key: the refusal then shows in the banner
    // alone, and the snapshot is dropped.
    await services.syncOfficialRecords(false);
    expect([mpConsole.snapshot, text('#mpBanner')]).toEqual([null, '没有查看销售的权限']);
    expect(notice).not.toHaveBeenCalled();
  });
});

describe('comparing with the receipts', () => {
  // The first page announces two payments and a second page, which last supplies. Its payment has
  // the number B-7 of the only receipt, hence one match and one without a candidate in the first
  // test.
  const records = (changes = {}) => snapshot({ items: [payment()], total: 2, has_more: true, ...changes });
  const last = { items: [payment({ id: '2', external_reference: 'B-7' })], page: 2, has_more: false };
  const documents = {
    items: [{ receipt_no: 'B-7', sale_amount: 1, sold_at: '2026-03-09 09:00:00' }],
    total: 1,
    has_more: false,
  };

  async function compare(...pages: unknown[]): Promise<string> {
    replies = { records: pages, documents: [documents] };
    services.renderReconcileView(content());
    element('#mpReconcile').click();
    await pass(0);
    return text('#mpReconcileResults');
  }

  test('reads everything and writes nothing', async () => {
    expect(await compare(records(), records(last))).toContain(
      '2 笔到账：1 笔单号一致，0 笔有相近的销售单，1 笔没有候选。',
    );
    // A null body means that no json was sent. The records are read to their second page before
    // the documents are asked for.
    expect(sent.map(({ name, query, body }) => [name, query.get('page'), query.get('page_size'), body])).toEqual([
      ['records', '1', '100', null],
      ['records', '2', '100', null],
      ['documents', '1', '100', null],
    ]);
  });

  // In the third row both pages claim three payments but bring two. In the fourth the total of
  // 50,001 ends it on the first page.
  test.each([
    [
      'a payment that arrives meanwhile',
      [records(), records({ ...last, change_cursor: 2 })],
      '查询期间记录发生变化，请重新对账',
    ],
    [
      'days that weren’t read to the end',
      [records({ complete: false })],
      '所选日期还没有全部同步，请先同步官方记录，完成后再对账',
    ],
    [
      'a page that lacks something',
      [records({ total: 3 }), records({ ...last, total: 3 })],
      '收款记录没有读完整，请重新对账',
    ],
    ['more than can be compared', [records({ total: 50_001 })], '收款记录太多，请缩短日期范围后再对账'],
    ['a server that fails', [refused(500, '服务器<b>出错')], '服务器<b>出错'],
  ])('%s ends it with the reason', async (_what, pages, message) => {
    expect(await compare(...pages)).toBe(message);
    // Whatever the reason, the key can be pressed again afterwards.
    expect(element<HTMLButtonElement>('#mpReconcile').disabled).toBe(false);
  });

  test('its results stay when a payment comes in, and go when others are chosen', async () => {
    const found = await compare(records(), records(last));
    mpConsole.announcedUpTo = 12;
    services.renderReconcileView(content());
    expect(text('#mpReconcileResults')).toBe(found);
    // Results belong to the search they were made with, so another search text clears them at the
    // next drawing.
    element<HTMLInputElement>('#mpQuery').value = '1500';
    services.renderReconcileView(content());
    expect(text('#mpReconcileResults')).toBe('');
    element<HTMLInputElement>('#mpQuery').value = '';
  });
});

test('the small window shows the six latest payments, and none of another shop', () => {
  const frame = document.body.appendChild(document.createElement('iframe'));
  // The iframe's window is handed out as the newly opened one, so the test can read what is
  // written into it.
  vi.spyOn(window, 'open').mockReturnValue(frame.contentWindow);
  const shown = (): string => frame.contentDocument?.body.textContent ?? '';
  // Of seven payments in this order the first six are shown, so 6 appears and 7 doesn't. Finding
  // the tag in the text also proves that labels aren't read as markup.
  const items = ['1', '2', '3', '4', '5', '6', '7'].map((id) => payment({ id, channel_label: `<b>${id}` }));
  mpConsole.snapshot = snapshot({ items });
  openMiniWindow();
  expect(shown()).toContain('<b>6');
  expect(shown()).not.toContain('<b>7');
  chooseShop('shop 2');
  services.updateMiniWindow();
  // The whole text is compared, so nothing of the former shop's payments may be left beside the
  // waiting line.
  expect(shown()).toBe('正在等待收款资料…');
  services.closeMiniWindow();
  frame.remove();
});
