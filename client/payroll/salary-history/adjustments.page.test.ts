/*
 * Runs the salary calculator and its history together on their real markup, against a small server
 * kept in variables. Tests set which months the index series have, which of them fail and when the
 * history is answered, then click through calculating and saving. They look at the page, the
 * shared state, the stored records and the requests sent. Much of it concerns order: a history
 * that arrives late, fails or is overtaken by a save.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import {
  payrollPaths,
  type SalaryAdjustment,
  type SalaryAdjustmentInput,
  type SalaryIndexKey,
  type SalaryIndexSource,
  salaryIndexKeys,
} from '../../../contract/payroll';
import type { ApiOptions } from '../../core/requests/options';
import { received } from '../../core/requests/received-under-test';
import { provide, services } from '../../core/services';
import { beginState, state } from '../../core/state';
import { addMonths } from '../../ui/dates/values';
import { element } from '../../ui/page-under-test';
import dialogs from '../salary/dialogs.html?raw';
import panel from '../salary/panel.html?raw';
import { startSalaryCalculator } from '../salary/start';
import { payrollState } from '../state';
import dialog from './dialog.html?raw';
import history from './panel.html?raw';
import { startSalaryHistory } from './start';

/** What the server has. */
let saved: SalaryAdjustment[] = [];
/**
 * The newest month for series that aren't late, as "YYYY-MM", which also sorts correctly as text.
 */
let lastMonth = '';
/**
 * Series listed here come back without points and with the status `fetch_failed`.
 */
let failing: SalaryIndexKey[] = [];
/** The last month that a series which is late has. */
let late: Partial<Record<SalaryIndexKey, string>> = {};
/**
 * Notices shown to the user, oldest first.
 */
let said: string[] = [];
let requests: string[] = [];
/**
 * The history's answer waits for this: `null` answers at once, a pending promise delays it and a
 * rejected one makes the reading fail. Saves and indices don't wait.
 */
let holdBack: Promise<void> | null = null;

/** Each series rises by 10 % a month. */
function source(key: SalaryIndexKey): SalaryIndexSource {
  const isFailing = failing.includes(key);
  const last = late[key] ?? lastMonth;
  // 24 months from 2025-01, each 1.1 times the one before, so that one month's step turns
  // 1,000,000 into 1,100,000.
  const points = Array.from({ length: 24 }, (_, index) => ({
    period: addMonths('2025-01', index),
    index: 1.1 ** index,
  }));
  // `icl` has no points in any test, though its status is fine unless it is listed as failing.
  return {
    points: isFailing || key === 'icl' ? [] : points.filter(({ period }) => period <= last),
    ...{ publication_date: null, source_url: '', status: isFailing ? 'fetch_failed' : 'ok' },
    availability: late[key] ? 'not_published' : 'available',
  };
}

async function answer(path: string, body?: SalaryAdjustmentInput): Promise<unknown> {
  // Noted when asked, not when answered, so held-back requests count too.
  requests.push(`${body ? 'POST' : 'GET'} ${path}`);
  if (path === payrollPaths.indices)
    return { sources: Object.fromEntries(salaryIndexKeys.map((key) => [key, source(key)])) };
  if (!body) {
    // Copied before the wait: a delayed answer shows the history as it was when asked for, without
    // later saves.
    const items = [...saved];
    await holdBack;
    return { items };
  }
  // Ids follow the number of records, a1, a2 and so on, and the newest record stands first.
  const record = { ...body, id: `a${saved.length + 1}` };
  saved = [record, ...saved];
  return record;
}

beforeEach(() => {
  [saved, failing, late, said, requests, holdBack, lastMonth] = [[], [], {}, [], [], null, '2025-06'];
  document.body.innerHTML = panel + dialogs + dialog + history;
  // A copy, so that fields assigned in one test don't reach the next through `payrollState`.
  beginState({ ...payrollState });
  provide({
    notice: (message) => said.push(message),
    api: async <T>(path: string, options?: ApiOptions) => (await answer(path, received(options?.json))) as T,
  });
  startSalaryCalculator();
  startSalaryHistory();
});

const text = (id: string): string => (element(`#${id}`).textContent ?? '').replaceAll('\u00a0', ' ').trim();
const field = (id: string): HTMLInputElement => element<HTMLInputElement>(`#${id}`);
const choose = (scheme: string): void => element(`input[value="${scheme}"]`).click();

async function reckon(): Promise<void> {
  element('#calculateSalary').click();
  await vi.waitFor(() => expect(state.salaryLoading).toBe(false));
}
async function beginWith(period: string): Promise<void> {
  await userEvent.selectOptions(element('#salaryBaselinePeriod'), period);
}
/**
 * Waits for the button's usual caption as well, because the server has the record before the page
 * has dealt with the answer.
 */
async function save(): Promise<void> {
  const count = saved.length;
  element('#saveSalaryAdjustment').click();
  await vi.waitFor(() => expect([saved.length, text('saveSalaryAdjustment')]).toEqual([count + 1, '正式保存工资调整']));
}

test('three adjustments follow on one another, also while a series is late or can’t be read', async () => {
  await services.loadSalaryAdjustmentHistory();
  await reckon();
  // Without an earlier adjustment there is no starting month yet, so the page offers the choice
  // and shows no result.
  expect([text('salarySelectedResult'), element('#salaryBaselineSelector').hidden]).toEqual(['—', false]);
  await beginWith('2025-05');
  expect([text('salarySelectedResult'), element('#salaryStatus').hidden]).toEqual(['$ 1.100.000', true]);
  await save();
  expect(field('salaryAmount').value).toBe('1,100,000');

  lastMonth = '2025-08';
  // One late series holds the calculation back to the month that all needed ones have: June to
  // July, though others reach August.
  late = { ripte: '2025-07' };
  await reckon();
  expect([text('salarySelectedResult'), text('salaryBasisSpan')]).toEqual(['$ 1.210.000', '2025年6月 → 2025年7月']);
  await save();

  // Nothing is saved in this round, so the next one still starts from July and reaches 1,331,000
  // in August.
  failing = ['ripte'];
  await reckon();
  expect([text('salarySelectedResult'), text('salaryMixedChange')]).toEqual(['—', expect.stringContaining('读取失败')]);
  // From which period it goes on is known: nobody is sent to a choice that isn't there.
  expect([text('salaryStatus'), text('salarySaveStatus')]).toEqual([expect.stringMatching(/^官方数据读取失败/), '']);
  expect(element<HTMLButtonElement>('#saveSalaryAdjustment').disabled).toBe(true);
  [failing, late] = [[], {}];
  await reckon();
  await save();

  // Newest first, each record pointing to the one before it. Rounding takes away the
  // floating-point remainder of repeated 10 % rises.
  expect(
    saved.map(({ previous_record_id, adjusted_salary }) => [previous_record_id, Math.round(adjusted_salary)]),
  ).toEqual([
    ['a2', 1_331_000],
    ['a1', 1_210_000],
    [null, 1_100_000],
  ]);
  // Each adjustment starts at the month where the last one ended, so no month's rise is paid twice
  // or skipped.
  expect(
    saved.map(({ calculation_snapshot: { previous_reference, current_reference } }) => [
      previous_reference,
      current_reference,
    ]),
  ).toEqual([
    ['2025-07', '2025-08'],
    ['2025-06', '2025-07'],
    ['2025-05', '2025-06'],
  ]);
  // No newer month has come out since the last save.
  await reckon();
  expect(text('salarySelectedFormula')).toContain('没有变化');
});

test('another way than last time is reckoned only after the owner has agreed, and once for all', async () => {
  await reckon();
  await beginWith('2025-05');
  await save();
  choose('ipc');
  expect(element('[data-salary-scheme="ipc"]').className).toContain('method-changed');
  // Counted before the question opens, so that the checks below see only the requests made from
  // here on.
  const asked = requests.length;
  const question = element<HTMLDialogElement>('#salarySchemeChangeDialog');

  element('#calculateSalary').click();
  // Confirming stays disabled until the box for agreeing is ticked.
  expect([question.open, field('confirmSalarySchemeChange').disabled]).toEqual([true, true]);
  element('#cancelSalarySchemeChange').click();
  // Cancelling asks the server nothing and leaves no calculation waiting.
  expect([question.open, requests.length, state.salaryPendingCalculation]).toEqual([false, asked, false]);

  element('#calculateSalary').click();
  field('salarySchemeChangeAgree').click();
  element('#confirmSalarySchemeChange').click();
  await vi.waitFor(() => expect([requests.length, state.salaryLoading]).toEqual([asked + 1, false]));
  // A second calculation with the agreed scheme goes ahead without the question: one more request,
  // two in all.
  await reckon();
  expect([question.open, requests.length]).toEqual([false, asked + 2]);
  await beginWith('2025-04');
  await save();
  expect(saved[0]).toMatchObject({ method_changed: true, calculation_method: 'ipc', previous_record_id: 'a1' });

  // The saved record now uses `ipc`, so going back to `mixed` is itself a change and is asked
  // about.
  choose('mixed');
  element('#calculateSalary').click();
  expect(question.open).toBe(true);
});

// 1,234,567.89 raised by 10 % is 1,358,024.68, shown without decimals as 1.358.025. `null` stands
// for wages that give no result.
test.each([
  ['1,234,567.89', '$ 1.358.025'],
  ['0', null],
  ['', null],
])('a wage typed as "%s" becomes %s', async (typed, raised) => {
  await reckon();
  await beginWith('2025-05');
  await userEvent.fill(field('salaryAmount'), typed);
  // Typing another wage discards the earlier result at once, so it can't be saved beside a wage it
  // wasn't made from.
  expect([text('salarySelectedResult'), field('saveSalaryAdjustment').disabled]).toEqual(['—', true]);
  await reckon();
  expect(text('salarySelectedResult')).toBe(raised ?? '—');
  expect(said).toEqual(raised ? [] : ['请输入大于 0 的基础工资。']);
});

/** The shop answers once what this gives is called. */
function holdAnswers(): () => void {
  // The promise runs its callback immediately, so `release` is already the real `resolve` when it
  // is returned.
  let release = (): void => {};
  holdBack = new Promise((resolve) => {
    release = resolve;
  });
  return release;
}

test('a history that was asked for before a save doesn’t take back what was saved', async () => {
  const release = holdAnswers();
  // This request has already copied the empty list and holds on to its own promise; clearing
  // `holdBack` later doesn't free it.
  const early = services.loadSalaryAdjustmentHistory();
  await reckon();
  await beginWith('2025-05');
  holdBack = null;
  await save();
  release();
  await early;
  // The old, empty answer came last and yet must not replace the saved record.
  expect([state.salaryPreviousRecord?.id, state.salaryHistory.length]).toEqual(['a1', 1]);
});

test('what is reckoned while the history is still being read can be saved', async () => {
  const release = holdAnswers();
  const reading = services.loadSalaryAdjustmentHistory();
  await reckon();
  await beginWith('2025-05');
  release();
  await reading;
  // An empty history changes nothing about the calculation, so its result stays and can be saved.
  expect([text('salarySelectedResult'), field('saveSalaryAdjustment').disabled]).toEqual(['$ 1.100.000', false]);
});

test('nobody is told that there was no adjustment before the history has been read', async () => {
  // Stands for a broken connection: reading the history fails until `holdBack` is cleared.
  holdBack = Promise.reject(new Error('没有网络'));
  const reading = services.loadSalaryAdjustmentHistory();
  expect(text('salaryPreviousMethod')).toContain('正在读取');
  // The loader settles without throwing; the failure shows only in the text.
  await reading;
  expect(text('salaryPreviousMethod')).toContain('没有读到');
  holdBack = null;
  await services.loadSalaryAdjustmentHistory();
  expect(text('salaryPreviousMethod')).toContain('暂无');
});

test('a page that another network sends in place of an answer has stored nothing, and is no empty history', async () => {
  await reckon();
  await beginWith('2025-05');
  // The call succeeds but gives a raw `Response` instead of a record or a list, so the page has to
  // look at what it got.
  provide({ api: async <T>() => new Response('<!doctype html>') as T });
  element('#saveSalaryAdjustment').click();
  await vi.waitFor(() => expect(text('salarySaveStatus')).toContain('没有保存'));
  await services.loadSalaryAdjustmentHistory();
  expect([text('salaryPreviousMethod'), state.salaryHistoryLoaded]).toEqual([
    expect.stringContaining('没有读到'),
    false,
  ]);
});

test('a wage that is typed while the history is still being read stays', async () => {
  await reckon();
  await beginWith('2025-05');
  await save();
  const late = services.loadSalaryAdjustmentHistory(true);
  // Typed before the history is awaited; its arrival may update the previous record but not this
  // field.
  await userEvent.fill(field('salaryAmount'), '900,000');
  await late;
  expect([field('salaryAmount').value, state.salaryPreviousRecord?.id]).toEqual(['900,000', 'a1']);
});

test('though the history can’t be read after a save, the next rise is one of the new wage', async () => {
  await reckon();
  await beginWith('2025-05');
  // Only reading the history is affected: `answer` returns a saved record without waiting for
  // `holdBack`.
  holdBack = Promise.reject(new Error('没有网络'));
  await save();
  // The new wage is in the field although no history confirmed it, and the status still says that
  // it was saved.
  expect([field('salaryAmount').value, text('salarySaveStatus')]).toEqual([
    '1,100,000',
    expect.stringMatching(/^已保存/),
  ]);
});

test('what a calculation came to isn’t saved with the wage of a history that arrives later', async () => {
  await reckon();
  await beginWith('2025-05');
  await save();
  // Set back by hand, so that the next calculation runs as if the history hadn't been read.
  state.salaryHistoryLoaded = false;
  await reckon();
  await services.loadSalaryAdjustmentHistory();
  // Unlike an empty history, this one brings a previous record, so the result reckoned without it
  // is dropped and can't be saved.
  expect([text('salarySelectedResult'), field('saveSalaryAdjustment').disabled]).toEqual(['—', true]);
});
