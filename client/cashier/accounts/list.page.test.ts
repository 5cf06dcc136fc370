/*
 * Runs the cashier page as a whole, with its list, form, cash float and ways to pay, and has
 * answers arrive late or out of order. The shop's replies are promises that a test settles by
 * hand, so it can act between question and answer. What shop and way hold makes up the scope the
 * page sees, and a test changes them to move the page to another shop or another way there.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { cashierPaths } from '../../../contract/cashier';
import type { ScopedIdentity } from '../../core/identity';
import type { ApiOptions } from '../../core/requests/options';
import { received } from '../../core/requests/received-under-test';
import { provide } from '../../core/services';
import { element, nextFrame } from '../../ui/page-under-test';
import { ana } from './cashier-under-test';
import { bindCashierPage, loadCashiers } from './page';
import markup from './panel.html?raw';

// Counts the page's later parts as ready at once, so no test waits for them.
vi.mock('../../core/later-areas', () => ({ areaReady: async () => {} }));

const listOf = (name: string) => ({ resource_id: 'shop-1', version: '1', items: [{ ...ana, name }] });
const list = (): string => element('#cashierList').textContent ?? '';

/** The page learns these after it has opened. */
let shop = '';
/**
 * Part of the scope but not of the shop's identity, so it can change while the shop stays the
 * same.
 */
let way = '';
const readList = vi.fn(async (): Promise<unknown> => listOf('Ana'));

beforeEach(() => {
  document.body.innerHTML = `<div id="legacyCashiers">${markup}</div>`;
  [shop, way] = ['shop-1', 'lan'];
  // The reset also drops one-time answers that an earlier test left unused.
  readList.mockReset().mockImplementation(async () => {
    if (!shop) throw new Error('还没有选择商品数据库');
    return listOf('Ana');
  });
  provide({
    api: (async (path: string, { method }: ApiOptions) => {
      // A write answers with another name than a read does, so the list's text shows which of the
      // two was drawn last.
      if (method) return listOf('Ana Paz');
      return path === cashierPaths.cashiers ? readList() : { items: [] };
    }) as never,
    notice: vi.fn(),
    teamPanelScope: () => shop + way,
    currentScopedIdentity: () => ({ account_key: 'ana', resource_id: shop }) as ScopedIdentity,
  });
  bindCashierPage();
});

test('opened before the page knows its shop, the list waits for it, and its keys outlast a change of the way there', async () => {
  [shop, way] = ['', ''];
  let find = (): void => {};
  // Settles only when find is called, and stands for the page still looking for its shop.
  const databaseDetection = { whenSettled: () => new Promise<void>((resolve) => (find = resolve)) };
  provide({ databaseDetection: databaseDetection as never });
  const loading = loadCashiers();
  // Reading now would fail for want of a shop, so the waiting line also shows that the list hasn't
  // been asked for too early.
  await vi.waitFor(() => expect(list()).toBe('正在读取收银员…'));
  shop = 'shop-1';
  find();
  await loading;
  // Only the way changes here; the cards were drawn under the old scope and their keys must still
  // open the form.
  way = 'remote';
  element('[data-edit-cashier]').click();
  expect(element<HTMLInputElement>('#cashierForm [name="name"]').value).toBe('Ana');
});

test('a list that was asked for before a change doesn’t take it back', async () => {
  await loadCashiers();
  let answer = (_: unknown): void => {};
  readList.mockImplementationOnce(() => new Promise((resolve) => (answer = resolve)));
  const loading = loadCashiers();
  // The first call was the finished loading above. The second is now under way, and the change is
  // saved before it is answered.
  await vi.waitFor(() => expect(readList).toHaveBeenCalledTimes(2));
  element('[data-edit-cashier]').click();
  element<HTMLFormElement>('#cashierForm').requestSubmit();
  await vi.waitFor(() => expect(list()).toContain('Ana Paz'));
  // The older answer comes last and still says Ana, which mustn't replace Ana Paz.
  answer(listOf('Ana'));
  await loading;
  expect(list()).toContain('Ana Paz');
});

test('the cash that is typed before the shop has told it stays, also when that answer comes after the saved one', async () => {
  await loadCashiers();
  // 100,000 cents are 1,000 pesos, well apart from the 25,000 that are typed, so the two can't be
  // confused in the text.
  const float = { resource_id: 'shop-1', configured: true, total_cents: 100_000 };
  let answer = (_: unknown): void => {};
  provide({
    api: (async (_: string, { method, json }: ApiOptions) =>
      method
        ? { ...float, total_cents: received(json).total_cents }
        : new Promise((resolve) => (answer = resolve))) as never,
  });
  const field = element<HTMLInputElement>('#cashFloatForm input');
  const gist = () => element('#cashFloatGist').textContent;
  element<HTMLDetailsElement>('#cashFloatSettings').open = true;
  // The toggle event of a details element comes after the change and not within it, so the reading
  // starts a little later.
  await nextFrame();
  field.value = '25000';
  element<HTMLFormElement>('#cashFloatForm').requestSubmit();
  await vi.waitFor(() => expect(gist()).toContain('25.000'));
  // Answers the read that began before the save, with the amount from before it.
  answer(float);
  await nextFrame();
  expect([field.value, gist()]).toEqual(['25000', expect.stringContaining('25.000')]);
});

test('the kind of till that is chosen while its ways to pay are read stays, whatever way they come', async () => {
  await loadCashiers();
  const ofBoth = <Value>(value: Value) => ({ android: value, windows: value });
  const policy = { platform_orders: ofBoth(['pesos']), platform_enabled: ofBoth(['pesos']), can_edit: true };
  // Collects the reads unanswered, in the order they were asked, so each can be answered on its
  // own.
  const answers: ((reply: unknown) => void)[] = [];
  provide({ api: (() => new Promise((resolve) => answers.push(resolve))) as never });
  window.VarnoPaymentOrder = {
    platform: () => 'windows',
    editor: ({ platform }: { platform: string }) => ({ element: new Text(platform), destroy: () => {} }),
  } as never;
  element<HTMLDetailsElement>('#legacyPaymentSettings').open = true;
  await vi.waitFor(() => expect(answers.length).toBe(1));
  element('[data-payment-platform="android"]').click();
  // Changes the way between question and answer: the first reply belongs to the old scope, and the
  // settings are asked for a second time.
  way = 'remote';
  answers[0]?.(policy);
  await vi.waitFor(() => expect(answers.length).toBe(2));
  answers[1]?.(policy);
  // The page started on windows, so android here shows that the choice outlived both replies.
  await vi.waitFor(() => expect(element('#paymentChoice').textContent).toBe('android'));
  delete window.VarnoPaymentOrder;
});

test('whose password is short is named, until somebody renews it', async () => {
  // Holds for one reading only; the next gets the plain list, as if the password had been renewed.
  readList.mockResolvedValueOnce({ ...listOf('Ana'), items: [{ ...ana, has_short_password: true }] });
  await loadCashiers();
  // The s lets the dots run across line breaks, since the hint and the card stand apart in the
  // text.
  expect(list()).toMatch(/换一个至少6位的.*Ana.*密码太短/s);
  await loadCashiers();
  expect(list()).not.toContain('密码');
});
