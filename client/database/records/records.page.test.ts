/*
 * Plays the record card and the diagnostics dialog through their real HTML and a real trace, with
 * mocks for the clipboard, the check, the notice and the confirmation. Each test starts the
 * records itself, makes attempts with `record` and clicks with `press`. What it then reads from
 * the page has come through the trace's subscription or an explicit redraw.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { provide, services } from '../../core/services';
import { element } from '../../ui/page-under-test';
import { connectionTrace } from '../trace/trace';
import dialogs from './dialogs.html?raw';
import { renderDatabaseConnectionRecords, startConnectionRecords } from './records';
import card from './records.html?raw';

/**
 * Outlives the single tests, unlike `check`, which is made anew for each.
 */
const copied = vi.fn(async (_text: string) => {});
let check = vi.fn(async (): Promise<undefined> => undefined);

beforeEach(() => {
  // Emptied before the trace is created, so no stored record of an earlier test can reach it.
  localStorage.clear();
  document.body.innerHTML = `<section id="settings">${card}</section>${dialogs}`;
  vi.spyOn(navigator.clipboard, 'writeText').mockImplementation(copied);
  check = vi.fn(async () => undefined);
  provide({
    databaseConnectionTrace: connectionTrace.create(),
    databaseDetection: { ...services.databaseDetection, whenSettled: () => undefined },
    loadDatabaseAccess: check,
    notice: vi.fn(),
    prepareAndroidDatabaseCards: () => {},
    showVarnoConfirm: vi.fn(async () => true),
  });
});
afterEach(() => {
  // Takes the spy off the clipboard. The calls of `copied` are cleared separately, so `lastCall`
  // can't come from an earlier test.
  vi.restoreAllMocks();
  copied.mockClear();
});

/**
 * Runs a whole attempt: start, LAN route, one successful step, end. `failed` goes through `fail`
 * with an error, from which the title's reason is derived; other results go straight to `finish`.
 */
function record(computerName: string, result = 'success'): void {
  const trace = services.databaseConnectionTrace.start('manual-retry');
  trace.setRoute({ mode: 'lan', computer_name: computerName, database_url: 'http://192.168.2.5:3001' });
  trace.step('lan-probe', '查找局域网数据库电脑').finish('success');
  if (result === 'failed') trace.fail(new Error('Failed to fetch'));
  else trace.finish(result);
}

const press = (selector: string): void => element(selector).click();
const shownRecords = (): string[] =>
  [...document.querySelectorAll('.connection-record-title')].map((title) => title.textContent);

it('shows names with markup in them as text, and copies the record that is meant', async () => {
  startConnectionRecords();
  record('CAJA 1');
  // Made last, so it stands at position 0 and `CAJA 1` moves to position 1, which is the one
  // copied below.
  record('<img src=x onerror=alert(1)>');
  renderDatabaseConnectionRecords();
  // An `img` element here would mean that the name had been parsed as HTML.
  expect(document.querySelector('#databaseConnectionRecordList img')).toBeNull();
  expect(element('[data-connection-record-details="0"]').textContent).toContain('<img src=x onerror=alert(1)>');
  press('[data-copy-connection-record="1"]');
  expect(copied.mock.lastCall?.[0]).toContain('电脑名称：CAJA 1');
});

it('keeps open what the user has opened when a newer record comes, and empties on request', async () => {
  startConnectionRecords();
  record('CAJA 1');
  element<HTMLDetailsElement>('#databaseConnectionRecordsInline').open = true;
  // The browser sends a `details` element's `toggle` event later, not during the assignment, so
  // the first drawing has to be waited for.
  await vi.waitFor(() => expect(shownRecords()).toHaveLength(1));
  press('[data-connection-record-toggle="0"]');
  element<HTMLDetailsElement>('.connection-record-more').open = true;
  // The card is open, so the end of this attempt redraws the list at once. The older record moves
  // from position 0 to 1, and its open state has to follow its key.
  record('CAJA 1', 'failed');
  expect(shownRecords()).toEqual(['连接失败：暂时联系不上电脑', '局域网连接成功']);
  expect(element('[data-connection-record-details="0"]').hidden).toBe(true);
  expect(element('[data-connection-record-details="1"]').hidden).toBe(false);
  expect(element<HTMLDetailsElement>('[data-connection-record-details="1"] details').open).toBe(true);

  press('[data-clear-connection-records]');
  // Clearing goes on only after the confirmation's promise, so the empty list can't be there right
  // after the click.
  await vi.waitFor(() => expect(element('#databaseConnectionRecordList').textContent).toBe('尚无连接记录。'));
});

it('follows the next check in the dialog, and none after it', async () => {
  startConnectionRecords();
  press('[data-open-connection-diagnostics]');
  await vi.waitFor(() => expect(check).toHaveBeenCalledWith({ force: true, trigger: 'manual-diagnostic' }));
  const title = element('#databaseConnectionDiagnosticsTitle');
  // Asking for a check is not yet an attempt: the title waits until a trace starts.
  expect(title.textContent).toBe('等待下一次连接');
  const trace = services.databaseConnectionTrace.start('manual-diagnostic');
  trace.step('database-access', '读取访问配置');
  expect(title.textContent).toBe('正在连接');
  expect(element('#databaseConnectionDiagnosticsSteps').textContent).toContain('读取访问配置');
  // With an empty message, the status alone has to lead to the reason in the title.
  trace.fail({ message: '', status: 401 });
  expect(title.textContent).toBe('连接失败：登录已失效');
  // A later attempt runs from start to end, and the dialog has to keep the result of the one it
  // followed.
  record('CAJA 2');
  expect(title.textContent).toBe('连接失败：登录已失效');

  // Refuses a single copy; later calls use the usual mock again.
  copied.mockRejectedValueOnce(new Error('denied'));
  press('[data-copy-connection-diagnostics]');
  await vi.waitFor(() => expect(services.notice).toHaveBeenCalledWith(expect.stringContaining('无法复制'), true));
  press('footer [data-close-connection-diagnostics]');
  expect(document.querySelector('dialog[open]')).toBeNull();
});
