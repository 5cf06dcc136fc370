/*
 * Checks reportQuery and pageFeedback on a small page of two reports, wired up once by
 * startSalesSession. Running queries live in the module and not in the page, so each test has to
 * start with none left over. The submit listener sits on document and outlives the body, which is
 * written anew before each test.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest';
import '../../ui/look/base.css';
import { element } from '../../ui/page-under-test';
import type { ReportQueryHandle } from '../published';
import { pageFeedback } from './page-feedback';
import { reportQuery } from './report-query';
import { startSalesSession } from './start';

type NewQuery = Extract<ReportQueryHandle, { duplicate: false }>;

/**
 * For tests that need end() and isCurrent(): null, which means no busy control in the page, and a
 * duplicate both throw here.
 */
function begin(...details: Parameters<typeof reportQuery.begin>): NewQuery {
  const handle = reportQuery.begin(...details);
  if (!handle || handle.duplicate) throw new Error('The same is being read already.');
  return handle;
}

startSalesSession();

beforeEach(() => {
  // Ends what the last test left running while its elements are still there; else an equal query
  // would come back as a duplicate.
  for (const kind of ['documents', 'tax'] as const) reportQuery.cancel(kind);
  document.body.innerHTML = `
    <section id="salesDocuments"><form id="salesDocumentsFilters"><input id="salesDocumentsSearch">
      <span id="salesDocumentsSearchSpinner" hidden></span><button id="querySalesDocuments">查询</button></form></section>
    <section id="taxInvoices"><button id="queryTaxInvoices"><b>查询</b></button></section>`;
});

describe('a report', () => {
  const isRinging = (): boolean => !element('#salesDocumentsSearchSpinner').hidden;

  test('that is being read isn’t asked for again', async () => {
    const first = begin('tax', ['2026-03']);
    const second = reportQuery.begin('tax', ['2026-03']);
    expect(second).toEqual({ duplicate: true, promise: first.promise });
    first.end();
    await expect(second?.promise).resolves.toBeUndefined();
    expect(reportQuery.begin('tax', ['2026-03'])?.duplicate).toBe(false);
  });

  test('with other filters takes the place of the one on its way', () => {
    const older = begin('documents');
    element<HTMLInputElement>('#salesDocumentsSearch').value = '98-1';
    const newer = begin('documents');
    // The older query has lost its place, so its end() must not hide the ring that now belongs to
    // the newer one.
    older.end();
    expect([older.isCurrent(), newer.isCurrent(), isRinging()]).toEqual([false, true, true]);
    newer.end();
    expect(isRinging()).toBe(false);
  });

  test('gives its key back as it was after two that overlapped', () => {
    const key = element<HTMLButtonElement>('#queryTaxInvoices');
    begin('tax', ['2026-03']);
    const last = begin('tax', ['2026-04']);
    expect(key.disabled).toBe(true);
    // The first query is never ended; ending the last one alone must bring back the look from
    // before both.
    last.end();
    expect([key.disabled, key.innerHTML, key.style.width]).toEqual([false, '<b>查询</b>', '']);
  });

  test('is sent once by two presses, and again with other filters', () => {
    const submitted = vi.fn((event: Event) => event.preventDefault());
    element('#salesDocumentsFilters').addEventListener('submit', submitted);
    begin('documents');
    // The fields are as they were at begin(), so the submit is stopped before it reaches the form.
    // With "98-1" typed in they differ, and it goes through.
    element('#querySalesDocuments').click();
    expect(submitted).not.toHaveBeenCalled();
    element<HTMLInputElement>('#salesDocumentsSearch').value = '98-1';
    element('#querySalesDocuments').click();
    expect(submitted).toHaveBeenCalledOnce();
  });
});

test('a page that is being turned isn’t turned again, also after a failure it can be', async () => {
  const pager = element('#taxInvoices');
  const turn = vi.fn(async () => Promise.reject(new Error('no line')));
  const first = pageFeedback.run(pager, turn);
  await expect(pageFeedback.run(pager, turn)).resolves.toBeUndefined();
  await expect(first).rejects.toThrow('no line');
  expect([turn.mock.calls.length, pager.ariaBusy]).toEqual([1, null]);
});
