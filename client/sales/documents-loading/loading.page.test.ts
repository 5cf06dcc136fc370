/*
 * Runs the loading of receipts, curve and comparison on a small page, against a fake api whose
 * answers each test queues by endpoint. Markup, state and services are built anew before each
 * test. The shop is a plain variable read by the services, so assigning it in the middle of a test
 * changes the scope under a running load. The tests judge by the texts on the page and by how
 * often an endpoint was asked.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import type { SalesDocuments, SalesTrend } from '../../../contract/sales';
import { nextTurn } from '../../core/next-turn';
import type { ApiOptions } from '../../core/requests/options';
import { provide, type Services } from '../../core/services';
import { state } from '../../core/state';
import { element } from '../../ui/page-under-test';
import { startSalesSession } from '../session/start';
import { salesState } from '../state';
import { loadSalesPeriodComparison } from './comparison';
import { invalidateSalesDocuments, loadSalesDocuments } from './loading';

/**
 * The amount doubles as a mark in the receipt number, so a test can tell which reply was drawn.
 * Operator 8 comes with blanks around it and without a label, operator 7 with a name; the test of
 * the chosen cashier relies on both.
 */
const documents = (amount: number, page = 1) =>
  ({
    items: [{ receipt_no: `of ${amount}`, sale_amount: amount }],
    total: 41,
    page,
    page_size: 20,
    summary: { sale_amount: amount, receipt_count: 41, item_count: 60 },
    operators: ['7', ' 8 '],
    operator_labels: { 7: 'Ana' },
  }) as unknown as SalesDocuments;
const trend = {
  start_date: '2026-03-01',
  end_date: '2026-03-01',
  granularity: 'hour',
  points: [],
} as unknown as SalesTrend;

/**
 * A comparison without periods is drawn as 没有销售, which the tests take as the sign that it has
 * arrived.
 */
const years = { unit: 'month', granularity: 'month', periods: [] };

/** What the server says next to each question; what it isn't asked for stays. */
const answers: Record<string, (() => unknown)[]> = {};
const api = vi.fn(async (path: string, { signal }: ApiOptions = {}) => {
  const [name = ''] = path.replace('/api/pos-sales/', '').split('?');
  // Queued answers are used up in order. After that the receipts get the amount 100 and every
  // other endpoint the curve, whose granularity is hour. A comparison by month would refuse that,
  // so tests of it queue their own answers.
  const answer = answers[name]?.shift() ?? (() => (name === 'documents' ? documents(100) : trend));
  const reply = await answer();
  // The signal is looked at only after the answer, so an aborted request fails when its reply
  // arrives, not at the moment of the abort.
  signal?.throwIfAborted();
  return reply;
});
const askedFor = (name: string): number => api.mock.calls.filter(([path]) => path.includes(`/${name}?`)).length;
const notice = vi.fn();
/**
 * A fetch that gets no connection rejects with a TypeError, so this passes for a network failure
 * and not for an answer from the server.
 */
const lineIsCut = async (): Promise<never> => {
  throw new TypeError('Failed to fetch');
};

/** An answer that comes when the test lets it. */
function late(reply: unknown) {
  // The promise runs its callback at once, so the real function is in place before the object is
  // returned. Each call of answer gives the same promise, which lets one late reply hold back two
  // questions.
  let arrive = (): void => {};
  const promise = new Promise<unknown>((resolve) => {
    arrive = () => resolve(reply);
  });
  return { answer: () => promise, arrive: () => arrive() };
}

let scope = 'shop 1';
/**
 * Any run of white space, line breaks in the markup and non-breaking blanks included, counts as
 * one blank.
 */
const text = (id: string): string => element(`#${id}`).textContent.replace(/\s/g, ' ').trim();
const amount = (): string => element('#salesDocumentsStats strong').textContent.replace(/\s/g, ' ');
const field = (id: string): HTMLInputElement => element<HTMLInputElement>(`#${id}`);

beforeEach(() => {
  document.body.innerHTML = `
    <section id="salesDocuments">
      <input id="salesDocumentsStart" value="2026-03-01"><input id="salesDocumentsEnd" value="2026-03-01">
      <select id="salesDocumentsOperator"><option value="">全部收银员</option></select>
      <span id="salesDocumentsSearchSpinner" hidden></span>
      <p class="hidden" id="salesRetainedStatus"></p><div id="salesDocumentsStats"></div><div id="salesDailyTrend"></div>
      <details id="salesComparisonDetails"><button data-sales-comparison-unit="month" aria-pressed="true"></button>
        <div id="salesPeriodComparison"></div></details>
      <details id="salesDocumentsListDetails" open><table id="salesDocumentsTable"><tbody id="salesDocumentsBody"></tbody></table></details>
      <button id="salesDocumentsPrev"></button><input id="salesDocumentsPageInput"><span id="salesDocumentsPageTotal"></span>
      <button id="salesDocumentsNext"></button>
    </section>`;
  // The record is shared by all tests, so answers left over from one would be served to the next.
  for (const name of Object.keys(answers)) delete answers[name];
  api.mockClear();
  notice.mockClear();
  scope = 'shop 1';
  // A load writes into nested parts of the state, such as the page numbers. The clone keeps those
  // writes out of the initial state that the next test starts from.
  Object.assign(state, structuredClone(salesState), { salesDocumentsController: null });
  provide({
    api: api as unknown as Services['api'],
    notice,
    posProductMetadataCacheKey: () => scope,
    currentScopedIdentity: () => ({ account_key: '1' }) as ReturnType<Services['currentScopedIdentity']>,
    databaseReadGuard: { applies: () => false } as unknown as Services['databaseReadGuard'],
  });
  startSalesSession();
});
// Here rather than in the test, so that the real timers return even if it fails halfway.
afterEach(() => vi.useRealTimers());

describe('the former figures', () => {
  test('stay and say so when the line is cut', async () => {
    await loadSalesDocuments();
    expect(amount()).toBe('$ 100');
    // Only the receipts fail; the curve is answered by default. The old amount therefore stays,
    // and the status speaks of a part that wasn't updated.
    answers.documents = [lineIsCut];
    await loadSalesDocuments();
    expect([amount(), text('salesRetainedStatus')]).toEqual(['$ 100', '部分数据未更新，保留上次结果']);
    expect(text('salesDocumentsBody')).toContain('网络');
    expect(notice).toHaveBeenCalledOnce();
    // With the queue empty again the default answer succeeds, and the remark has to go.
    await loadSalesDocuments();
    expect(text('salesRetainedStatus')).toBe('');
  });

  test('say so while the line is slow', async () => {
    await loadSalesDocuments();
    // Faked after the first load, so that only the second one gets a timer under control. Nothing
    // but timeouts is replaced; promises go on as usual.
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
    const slow = late(documents(200));
    answers.documents = [slow.answer];
    const loading = loadSalesDocuments();
    // Exactly the patience of 1000 ms, enough for the timer to fire while the receipts are still
    // held back.
    vi.advanceTimersByTime(1000);
    expect([amount(), text('salesRetainedStatus')]).toEqual(['$ 100', '正在更新，当前显示上次结果']);
    slow.arrive();
    await loading;
    expect([amount(), text('salesRetainedStatus')]).toEqual(['$ 200', '']);
  });

  test('go when another shop is shown', async () => {
    await loadSalesDocuments();
    scope = 'shop 2';
    answers.documents = [lineIsCut];
    await loadSalesDocuments();
    // The amount on the page belongs to shop 1, so it isn't retained for shop 2. No status line
    // either, for nothing old is left to remark on.
    expect([text('salesDocumentsStats'), text('salesRetainedStatus')]).toEqual(['', '']);
  });
});

describe('an answer that comes late', () => {
  // Each row makes the running load outdated in another way: by a new controller, a new scope or
  // another report.
  test.each([
    ['others were asked for', () => loadSalesDocuments(2)],
    [
      'another shop is shown',
      () => {
        scope = 'shop 2';
      },
    ],
    ['another report is open', () => Object.assign(state, { salesTarget: 'details' })],
  ])('is dropped once %s', async (_, change) => {
    const slow = late(documents(1));
    answers.documents = [slow.answer];
    const loading = loadSalesDocuments();
    // The question must be out before the change, or the load would be stopped at an earlier step
    // and the late answer never tested.
    await vi.waitFor(() => expect(askedFor('documents')).toBe(1));
    await change();
    slow.arrive();
    await loading;
    // The blank after the number matters: without it, 'of 100' from a later answer would match
    // too.
    expect(text('salesDocumentsBody')).not.toContain('of 1 ');
    expect(notice).not.toHaveBeenCalled();
  });

  test('is given up after twenty seconds, with words that help', async () => {
    // Stands in for the time limit of the request, so the test needn't wait. The answer itself
    // trips the limit, and the fake api then throws the timeout as the reason of the aborted
    // signal.
    const limit = new AbortController();
    vi.spyOn(AbortSignal, 'timeout').mockReturnValue(limit.signal);
    answers.documents = [async () => limit.abort(new DOMException('signal timed out', 'TimeoutError'))];
    await loadSalesDocuments();
    expect(text('salesDocumentsBody')).toContain('请检查网络');
    vi.restoreAllMocks();
  });
});

test('a page that finds its way to the shop while it reads asks again', async () => {
  field('salesComparisonDetails').setAttribute('open', '');
  // The scope changes while the answer is being prepared, so the reply arrives for a scope that is
  // no longer current and has to be dropped.
  const wayFound = (reply: unknown) => () => {
    scope = 'shop 1, on the way that was found';
    return reply;
  };
  answers.documents = [wayFound(documents(1))];
  await loadSalesDocuments();
  // The reply with 1 was dropped and the question asked again under the new scope; the 100 is the
  // default answer to that second question.
  expect([text('salesDocumentsBody'), amount()]).toEqual([expect.stringContaining('of 100'), '$ 100']);
  // Back to the first scope, so that the comparison meets the same change during its own reading.
  scope = 'shop 1';
  answers['period-comparison'] = [wayFound(years), () => years];
  await loadSalesPeriodComparison();
  expect(text('salesPeriodComparison')).toContain('没有销售');
});

test('the same asked for twice is one question', async () => {
  // The second call comes before the first has any answer, so it has to share that reading.
  await Promise.all([loadSalesDocuments(), loadSalesDocuments()]);
  expect(askedFor('documents')).toBe(1);
});

test('who comes back while half of the answers went unseen gets all of them anew', async () => {
  // The receipts are let go while another report is open, the curve only after the return.
  const [unseen, slow] = [late(documents(1)), late(trend)];
  answers.documents = [unseen.answer];
  answers['daily-trend'] = [slow.answer];
  const loading = loadSalesDocuments();
  await vi.waitFor(() => expect(askedFor('daily-trend')).toBe(1));
  state.salesTarget = 'details';
  unseen.arrive();
  // Gives the receipts time to arrive and be dropped while the details are shown. Without this
  // turn they might be handled only after the return and the case would not occur.
  await nextTurn();
  state.salesTarget = 'documents';
  const again = loadSalesDocuments();
  slow.arrive();
  await Promise.all([loading, again]);
  // The second call didn't join the half-lost reading: the 100 comes from a new question, not from
  // the unseen reply with 1.
  expect([text('salesDocumentsBody'), amount()]).toEqual([expect.stringContaining('of 100'), '$ 100']);
});

test('turning pages keeps the rows until others come, and the curve altogether', async () => {
  await loadSalesDocuments();
  // 41 receipts at 20 a page make 2 full pages and a third with 1.
  expect([text('salesDocumentsPageTotal'), field('salesDocumentsPageInput').max]).toEqual(['/ 3 页 · 41 张', '3']);
  const next = late(documents(300, 3));
  answers.documents = [next.answer];
  const turning = loadSalesDocuments(3, false, true);
  await vi.waitFor(() => expect(askedFor('documents')).toBe(2));
  // The new page is still held back, and the old rows have neither been cleared nor replaced by a
  // message.
  expect(text('salesDocumentsBody')).toContain('of 100');
  next.arrive();
  await turning;
  expect(text('salesDocumentsBody')).toContain('of 300');
  // Page 3 is the last, so there is no next one. The curve was asked for once, since its query is
  // the same for every page.
  expect([field('salesDocumentsNext').disabled, askedFor('daily-trend')]).toEqual([true, 1]);
  // Another first day changes the query of the curve, so even a page turn has to read it again.
  field('salesDocumentsStart').value = '2026-02-01';
  await loadSalesDocuments(2, false, true);
  expect(askedFor('daily-trend')).toBe(2);
});

test('filters that change while the first receipts are on their way leave no page that waits for ever', async () => {
  const slow = late(documents(1));
  answers.documents = [slow.answer];
  // The same held reply serves both endpoints, so neither can be drawn before the filters are
  // invalidated.
  answers['daily-trend'] = [slow.answer];
  const loading = loadSalesDocuments();
  await vi.waitFor(() => expect(text('salesDocumentsBody')).toContain('正在读取'));
  invalidateSalesDocuments();
  slow.arrive();
  await loading;
  // The late reply must not replace this message, nor may the page go on saying that it is
  // reading.
  expect(text('salesDocumentsBody')).toBe('筛选已改，请重新查询');
  expect(text('salesDailyTrend')).toContain('请重新查询');
});

test('a cashier stays chosen in days on which he sold nothing', async () => {
  const select = element<HTMLSelectElement>('#salesDocumentsOperator');
  // Luz is in neither reply. The first load drops her from the list, which shows that options are
  // rebuilt and not just added to.
  select.add(new Option('Luz', '9'));
  await loadSalesDocuments();
  select.value = '8';
  answers.documents = [
    () => ({ ...documents(1), operators: ['7'] }),
    () => ({ ...documents(1), operators: undefined }),
  ];
  await loadSalesDocuments();
  expect([select.value, [...select.options].map(({ text: name }) => name)]).toEqual(['8', ['全部收银员', 'Ana', '8']]);
  await loadSalesDocuments();
  expect(select.disabled).toBe(true);
});

describe('the comparison of periods', () => {
  const open = (isOpen = true): void => {
    element<HTMLDetailsElement>('#salesComparisonDetails').open = isOpen;
  };

  test('is read once it is open, and again only for something else', async () => {
    answers['period-comparison'] = [() => years, () => years];
    await loadSalesPeriodComparison();
    // The fold is still closed, so nothing is asked and the queued answers remain for later.
    expect(askedFor('period-comparison')).toBe(0);
    open();
    await loadSalesPeriodComparison();
    await loadSalesDocuments();
    // Loading the receipts asks for the comparison too, but scope and query are those already
    // drawn, so the count stays at 1.
    expect(askedFor('period-comparison')).toBe(1);
    // The scope is part of the key, so the same filters in another shop are a new question.
    scope = 'shop 2';
    await loadSalesDocuments();
    expect(askedFor('period-comparison')).toBe(2);
  });

  test('is read again when a changed filter had cut it short', async () => {
    open();
    const slow = late(years);
    answers['period-comparison'] = [slow.answer, () => years];
    const loading = loadSalesPeriodComparison();
    // The first question is still unanswered here, so its record must be given up for the next
    // load to ask again.
    invalidateSalesDocuments();
    await loadSalesDocuments();
    // The first answer arrives after the second was requested and must not disturb it.
    slow.arrive();
    await loading;
    expect(askedFor('period-comparison')).toBe(2);
    expect(text('salesPeriodComparison')).toContain('没有销售');
  });

  test('refuses weeks in place of years', async () => {
    open();
    // The markup has the month unit pressed, so a reply by day is refused, and the message about
    // the version appears instead of a chart.
    answers['period-comparison'] = [() => ({ ...years, granularity: 'day' })];
    await loadSalesPeriodComparison();
    expect(text('salesPeriodComparison')).toContain('版本');
  });
});
