/*
 * Runs the whole page in a browser, from its real markup and start function, against a bridge that
 * answers from a table. Before a test the table, the log of requests and the list of notices are
 * made anew, the markup is put in and the page is started on it. The tests then press and type as
 * a user would, and judge by what the page shows, what it told and what it asked for. As requests
 * run on in the background, their results are waited for.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import {
  noProductRisk,
  type ProductRiskConfig,
  type ProductRiskReport,
  productRiskPaths as paths,
} from '../../../contract/product-risk';
import { nextTurn } from '../../core/next-turn';
import { ApiError } from '../../core/requests/error';
import type { ApiOptions } from '../../core/requests/options';
import { received } from '../../core/requests/received-under-test';
import { element } from '../../ui/page-under-test';
import dialogs from './dialogs.html?raw';
import panel from './panel.html?raw';
import { start } from './start';

let told: string[];
let asked: { path: string; method: string; body: unknown }[];
/** By path; a function is called for each request, an error refuses it. */
let answers: Record<string, unknown>;
const config: ProductRiskConfig = {
  filing_now: '2026-12-31T12:00:00Z',
  warning: '只登记商品。',
  country_options: [{ value: 'AR', label: '阿根廷' }],
  issue_options: ['漏气', '变质'],
};

/**
 * An answer under method and path goes before one under the path alone, so a POST can fail while a
 * GET of the same path still works. The request is logged before it is answered, so refused ones
 * count too.
 */
const api = async (path: string, { method = 'GET', json }: ApiOptions = {}): Promise<unknown> => {
  asked.push({ path, method, body: received(json) });
  const answer = answers[`${method} ${path}`] ?? answers[path];
  const reply = typeof answer === 'function' ? await answer() : answer;
  if (reply instanceof Error) throw reply;
  return reply;
};

beforeEach(() => {
  told = [];
  asked = [];
  answers = { [paths.config]: config, [paths.reports]: { items: [] } };
  document.body.innerHTML = panel + dialogs;
  Object.assign(window, {
    LumatraAppBridge: { api, notice: (message: string) => told.push(message) },
    LumatraDialog: { confirm: async () => true },
  });
  // The reading that no test waits for
  const later = vi.spyOn(window, 'setTimeout').mockReturnValue(0);
  // The markup has to be there first, as the listeners are attached to elements found now. With
  // the timer replaced, the delayed reading of the configuration never runs and can't add to the
  // logged requests.
  start();
  later.mockRestore();
});
afterEach(() => {
  window.LumatraAppBridge = undefined;
  window.LumatraDialog = undefined;
});

const text = (selector: string): string => element(selector).textContent?.trim() ?? '';
const isOpen = (id: string): boolean => element<HTMLDialogElement>(id).open;
const sent = (path: string, method = 'GET') => asked.filter((one) => one.path === path && one.method === method);
const activate = () => window.LumatraProductRisk?.activate();

const search = async (number: string): Promise<void> => {
  await userEvent.fill(element('#productRiskSearchInput'), number);
  await userEvent.keyboard('{Enter}');
};

test('a number is looked up once it is whole; what nobody has filed is said beside it, not as an error', async () => {
  await search('7790001');
  expect([text('#productRiskSearchError'), asked.length]).toEqual(['请输入完整的8位号码', 0]);
  // A scanner reads longer codes too, which begin like others.
  await search('7790001250000');
  // Its first eight digits are 77900012, a whole number in itself. That nothing was asked shows
  // that the input is refused and not cut down to another product's code.
  expect([text('#productRiskSearchError'), asked.length]).toEqual(['请输入完整的8位号码', 0]);

  answers[`${paths.products}77900012`] = new ApiError(404, { message: noProductRisk });
  await search('77900012');
  await vi.waitFor(() => expect(text('#productRiskLookupStatus')).toBe(noProductRisk));
  expect(told).toEqual([]);
  // An error without a text of its own is told as a notice, in a general sentence, unlike the 404
  // before it.
  answers[`${paths.products}77900012`] = new Error('');
  await search('77900012');
  await vi.waitFor(() => expect(told).toEqual(['查询没有成功，请稍后再试。']));
});

test('an answer that comes when another number is being typed opens nothing', async () => {
  let answer = (_found: object): void => {};
  // The request hangs until the test calls the function that is stored here, which lets the typing
  // come between question and answer.
  answers[`${paths.products}77900012`] = () => new Promise((resolve) => (answer = resolve));
  await search('77900012');
  await userEvent.fill(element('#productRiskSearchInput'), '7790');
  answer({ barcode: '77900012', items: [] });
  // Gives the page a turn to handle the answer; without it the check would pass before anything
  // could have opened.
  await nextTurn();
  expect(isOpen('#productRiskDetailDialog')).toBe(false);
});

const report: ProductRiskReport = {
  id: 'a',
  barcode: '77900012',
  product_name: '<b>Chicle</b>',
  color: 'blue',
  country: 'AR',
  issue_tags: [],
  transaction_start_date: null,
  transaction_end_date: null,
  note: null,
  status: 'published',
  created_at: '2026-12-31T12:00:00Z',
};

test('one’s own filings tell how they stand; what is deleted, or taken down, can’t be deleted again', async () => {
  // The country's name comes from the configuration, so this has to be loaded before the cards are
  // drawn.
  await activate();
  const undated = { created_at: undefined };
  const waiting = { ...report, id: 'c', barcode: '40170725', status: 'pending_review' };
  const items = [report, { ...report, id: 'b', status: 'moderator_deleted', ...undated }, waiting];
  answers[paths.reports] = { items };
  element('[data-risk-view="mine"]').click();
  await vi.waitFor(() => expect(document.querySelectorAll('#myProductRiskList article')).toHaveLength(3));
  const [first = '', second = '', third] = [...document.querySelectorAll('article')].map(
    ({ textContent }) => textContent,
  );
  // The tags appear as text, which shows that a name from a filing is escaped. Noon in UTC is
  // 09:00 in Buenos Aires.
  expect(first).toMatch(/<b>Chicle<\/b>\s*已发布.*阿根廷.*09:00/s);
  expect(second).toMatch(/管理已下架.*—/s);
  expect(third).toMatch(/待审核.*两家不同店主的店/s);

  // The deletion changes what the next reading gets, so the new state on the card proves that the
  // list was read again.
  answers[`DELETE ${paths.reports}/a`] = () => {
    answers[paths.reports] = { items: [{ ...report, status: 'author_deleted' }] };
  };
  const keys = document.querySelectorAll<HTMLElement>('[data-risk-delete]');
  // The published and the waiting filing have a key, the one that was taken down has none.
  expect(keys).toHaveLength(2);
  keys[0]?.click();
  await vi.waitFor(() => expect(text('#myProductRiskList .state')).toBe('已删除'));
  expect(document.querySelector('[data-risk-delete]')).toBeNull();
});

test('a filing that is deleted can’t be deleted again, also when the list isn’t read anew', async () => {
  await activate();
  answers[paths.reports] = { items: [report] };
  element('[data-risk-view="mine"]').click();
  await vi.waitFor(() => expect(document.querySelectorAll('#myProductRiskList article')).toHaveLength(1));
  // The deletion itself succeeds and just the reading after it fails. The old card then stays, and
  // its key must be gone all the same.
  answers[`DELETE ${paths.reports}/a`] = () => {
    answers[paths.reports] = new Error('连接中断');
  };
  element('[data-risk-delete]').click();
  await vi.waitFor(() => expect(document.querySelector('[data-risk-delete]')).toBeNull());
});

const field = <T extends HTMLElement = HTMLInputElement>(name: string) =>
  element<T>(`#productRiskForm [name="${name}"]`);
const type = (name: string, value: string): void => {
  field(name).value = value;
  // A value set by script fires no event, so the page would not notice it without this one.
  field(name).dispatchEvent(new Event('input', { bubbles: true }));
};
const fillIn = async (): Promise<void> => {
  // The boxes for the issues are made from the configuration, so the one ticked below doesn't
  // exist before this.
  await activate();
  element('[data-risk-view="submit"]').click();
  type('barcode', '77900012');
  type('product_name', 'Chicle de menta');
  type('color', 'pink');
  element<HTMLInputElement>('#productRiskIssueOptions [value="变质"]').checked = true;
};
/**
 * Unlike submit(), requestSubmit() fires the submit event, on which the page's own check depends.
 */
const submit = (): void => element<HTMLFormElement>('#productRiskForm').requestSubmit();
/**
 * The order matters: the tick enables the key, and a disabled key ignores a click.
 */
const agreeAndSend = (): void => {
  element('#productRiskAgreement').click();
  element('#confirmProductRisk').click();
};

test('a name is refused aloud once, however often the keyboard reports it', async () => {
  await fillIn();
  for (const name of ['Chicle 3', 'Chicle 3', 'Chicle', 'Chicle 3']) type('product_name', name);
  // Of the four inputs the second repeats the first and is silent. The name without a digit ends
  // that fault, so the fourth is told again.
  expect(told).toEqual(['名称不能包含数字', '名称不能包含数字']);
  expect(text('#productRiskNameError')).toBe('名称不能包含数字');
  submit();
  expect([isOpen('#productRiskWarningDialog'), document.activeElement]).toEqual([false, field('product_name')]);
});

test('today is the server’s day: one that only the device has reached is refused, also when it was allowed before', async () => {
  await fillIn();
  // Noon in UTC on the 31st is still the 31st in Buenos Aires, so that is the last day allowed.
  expect(field('transaction_end_date').max).toBe('2026-12-31');
  type('transaction_end_date', '2027-01-01');
  expect(text('#productRiskDateError')).toBe('结束时间不能晚于今天');
  type('transaction_end_date', '2026-12-31');
  type('transaction_start_date', '2026-12-30');
  expect([field('transaction_start_date').max, text('#productRiskDateError')]).toEqual(['2026-12-31', '']);
  submit();
  // The server's clock was wrong, and has been put right.
  answers[paths.config] = { ...config, filing_now: '2026-12-30T12:00:00Z' };
  agreeAndSend();
  // Sending reads the configuration once more. With the 30th as today, the filing's 31st lies
  // ahead, so it is stopped after the agreement and before any POST.
  await vi.waitFor(() => expect(text('#productRiskDateError')).toBe('结束时间不能晚于今天'));
  expect([isOpen('#productRiskWarningDialog'), sent(paths.reports, 'POST').length]).toEqual([false, 0]);
});

test('after a lost answer the same filing is sent again, once its author has agreed again', async () => {
  await fillIn();
  submit();
  const key = element<HTMLButtonElement>('#confirmProductRisk');
  expect(key.disabled).toBe(true);
  answers[`POST ${paths.reports}`] = new Error('连接请求超时，请检查网络后重试');
  agreeAndSend();
  // Impatient: takes the tick away and sets it again.
  for (const _ of [1, 2]) element('#productRiskAgreement').click();
  // The tick is disabled during the sending, so the two clicks on it change nothing and the key
  // stays off. This press must not send a second time.
  key.click();
  await vi.waitFor(() => expect(told).toEqual(['连接请求超时，请检查网络后重试']));
  // The dialog stays open for another attempt, but the key is off until the agreement is ticked
  // again.
  expect([key.disabled, isOpen('#productRiskWarningDialog')]).toEqual([true, true]);

  answers[`POST ${paths.reports}`] = report;
  answers[paths.reports] = { items: [report] };
  agreeAndSend();
  await vi.waitFor(() => expect(document.querySelector('#myProductRiskList article')).not.toBeNull());
  const [first, second, ...more] = sent(paths.reports, 'POST');
  expect(first?.body).toMatchObject({ issue_tags: ['变质'], country: null, note: null, accepted_warning: true });
  // Two requests in all, one for each agreement and with equal bodies: the failure has lost
  // nothing of the filing.
  expect([second?.body, more]).toEqual([first?.body, []]);
  expect([field('barcode').value, isOpen('#productRiskWarningDialog')]).toEqual(['', false]);
});

test('the choices are read at the first opening that reaches the server, and keep what is ticked', async () => {
  answers[paths.config] = new Error('连接请求失败，请检查网络后重试');
  await expect(activate()).rejects.toThrow('连接请求失败');
  answers[paths.config] = config;
  await fillIn();
  await activate();
  // The failed opening and the first successful one asked; the activation after them reuses the
  // reading that succeeded.
  expect(sent(paths.config)).toHaveLength(2);
  // This does read the configuration again, and the ticked box has to survive it.
  await window.LumatraProductRisk?.refreshBadge?.();
  expect(element<HTMLInputElement>('#productRiskIssueOptions :checked').value).toBe('变质');
});
