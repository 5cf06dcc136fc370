/*
 * Checks the card of connection records twice: in a plain browser, where it keeps its form, and
 * inside the phone app, where it shrinks to one record with a status and a toggle for the history.
 * Records are made through the shared trace in services and drawn later, so the tests wait for a
 * frame between making one and looking at the card.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { provideDatabaseCards } from '../../../backup/choice/database-cards';
import { provide, services } from '../../../core/services';
import { startConnectionRecords } from '../../../database/records/records';
import card from '../../../database/records/records.html?raw';
import { startConnectionRecordSummary } from '../../../database/records/summary';
import { connectionTrace } from '../../../database/trace/trace';
import { element, nextFrame, pretendHost } from '../../../ui/page-under-test';

beforeEach(() => {
  localStorage.clear();
  document.body.innerHTML = `<section id="settings">${card}</section>`;
  // A new trace for each test keeps records of one test from being counted in the next.
  provide({ databaseConnectionTrace: connectionTrace.create(), notice: vi.fn() });
  provideDatabaseCards();
});
// The phone test stubs globals and names a host; both would otherwise reach whatever runs after
// it.
afterEach(() => {
  pretendHost();
  vi.unstubAllGlobals();
});

/**
 * Runs one whole attempt through the trace, from start to finish, since the outcome is given only
 * at the end.
 */
function record(result: 'success' | 'failed'): void {
  const trace = services.databaseConnectionTrace.start('manual-retry');
  trace.setRoute({ mode: 'lan' });
  trace.finish(result);
}

const recordsIn = (list: string): number => element(list).querySelectorAll('.connection-record').length;

it('in a browser the card stays as it is', async () => {
  startConnectionRecords();
  startConnectionRecordSummary();
  record('success');
  await nextFrame();
  expect(element('#databaseConnectionRecordsInline').tagName).toBe('DETAILS');
  expect(document.getElementById('databaseConnectionLatestStatus')).toBeNull();
});

it('has room for one record on the phone, its outcome in the header and the others behind it', async () => {
  pretendHost('VarnoAndroid/1.0');
  vi.stubGlobal('VarnoAndroid', { searchProductBackupProductsPage: () => '{}' });
  const hint = vi.fn();
  vi.stubGlobal('lumatraNotice', hint);
  startConnectionRecords();
  startConnectionRecordSummary();
  await nextFrame();
  const chevron = element('[data-connection-history-toggle]');
  // With no record yet, the toggle offers a hint, and pressing it gives one notice instead of
  // opening a list.
  expect(chevron.ariaLabel).toBe('暂无连接记录，查看提示');
  chevron.click();
  expect(hint).toHaveBeenCalledOnce();

  record('success');
  record('failed');
  await nextFrame();
  const status = element('#databaseConnectionLatestStatus');
  expect([status.textContent, status.dataset.result]).toEqual(['连接失败：暂时联系不上电脑', 'failed']);
  // Two records exist by now, the failed one last: the card has room for one, the header tells the
  // newest outcome, and the history stays hidden until the toggle is pressed.
  expect(recordsIn('#databaseConnectionRecordList')).toBe(1);
  expect(element('#databaseConnectionRecordHistoryList').hidden).toBe(true);
  chevron.click();
  await nextFrame();
  expect(recordsIn('#databaseConnectionRecordHistoryList')).toBe(2);
  expect(chevron.ariaExpanded).toBe('true');

  record('success');
  await nextFrame();
  // The element found earlier is read again, so the header has to be updated in place and not
  // replaced.
  expect(status.dataset.result).toBe('success');
  // One status and one toggle make 2; a redraw that added them again would raise the count.
  expect(document.querySelectorAll('#databaseConnectionLatestStatus, [data-connection-history-toggle]')).toHaveLength(
    2,
  );
  expect(document.querySelectorAll('[data-connection-latest-time]')).toHaveLength(1);
});
