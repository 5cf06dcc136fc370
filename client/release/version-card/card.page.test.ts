/*
 * Tests the version card on its real markup, with a mocked `api` in place of the server and a
 * pretended platform identity. Most tests run a check and then read the card's texts, its open
 * state and its download link. The cases cover a browser, the desktop shell with its local
 * service, the progress display, and the removal of the phone app's own message.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import type { ClientReleases } from '../../../contract/release';
import { provide } from '../../core/services';
import { state } from '../../core/state';
import { element, pretendHost } from '../../ui/page-under-test';
import { keepCompletionsOut } from '../android-release/start';
import markup from './card.html?raw';
import { loadClientVersionInfo } from './check';
import { renderClientUpdateProgress } from './progress';
import { bindCard } from './start';

const text = (id: string): string => element(`#${id}`).textContent;
/**
 * Compared with `true` because `hidden` can also hold the string `until-found`.
 */
const isHidden = (id: string): boolean => element(`#${id}`).hidden === true;
const api = vi.fn<(path: string) => Promise<unknown>>();

beforeEach(() => {
  // The tab button lies outside the card's markup but is marked by it too, so it is added by hand.
  document.body.innerHTML = `<button data-management-tab="profile">基础设置<i id="accountUpdateBadge">新</i></button>${markup}`;
  provide({ api: api as never });
  // This state belongs to a module and outlives a test, so an account set by one group must be
  // cleared here.
  state.account = null;
  runAs('WEB', '1.32.48');
});
afterEach(() => {
  vi.unstubAllGlobals();
  // Drops both answers and counted calls, so `toHaveBeenCalledOnce` sees the calls of its own
  // test.
  api.mockReset();
  pretendHost();
});

function runAs(platform: 'WEB' | 'WINDOWS' | 'ANDROID', version: string): void {
  const identity = { platform, version, releasedAt: '', apiVersion: '1' };
  vi.stubGlobal('LumatraPlatform', { clientIdentity: () => identity });
}

/**
 * The size is 1024 × 1024 bytes, shown below as “1.0 MB”.
 */
const windows = { version: '1.34.0', released_at: '', size: 1_048_576, download_url: '/setup' };

describe('in a browser', () => {
  test('all is well in one line; a newer release opens the card and marks its tab', async () => {
    api.mockResolvedValue({ web: { version: '1.32.48', released_at: '' } } satisfies ClientReleases);
    await loadClientVersionInfo();
    expect([text('clientVersionState'), text('clientCurrentVersion')]).toEqual(['已是最新版本', 'v1.32.48']);
    expect(element<HTMLDetailsElement>('#accountVersionCard').open).toBe(false);

    // The answer holds a Windows package as well, but in a browser the card must show neither its
    // size nor its link.
    api.mockResolvedValue({ web: { version: '1.33.0', released_at: '' }, windows } satisfies ClientReleases);
    await loadClientVersionInfo();
    expect([text('clientVersionState'), text('clientLatestVersion')]).toEqual(['有新版本', 'v1.33.0']);
    expect([text('clientPackageSize'), isHidden('downloadLatestClient')]).toEqual(['无需安装包', true]);
    const card = element<HTMLDetailsElement>('#accountVersionCard');
    expect(card.open).toBe(true);
    expect(element('[data-management-tab]').getAttribute('aria-label')).toBe('基础设置，有新版本');
    card.open = false;
    // The same newer release is found a second time; opening the card again would undo the user's
    // choice.
    await loadClientVersionInfo();
    expect(card.open, 'who has closed it has seen it').toBe(false);
  });

  test('two presses start one check, whose failure is told and leaves what is known', async () => {
    bindCard();
    // Stands for the result of an earlier check, which the failed one must leave in place.
    element('#clientLatestVersion').textContent = 'v1.32.48';
    api.mockRejectedValue(new Error('网络没有连接'));
    element('#checkClientVersion').click();
    // Follows at once, before the first request can have failed, so it meets a check still
    // running.
    element('#checkClientVersion').click();
    await expect.poll(() => text('clientVersionState')).toBe('检测失败');
    expect(api).toHaveBeenCalledOnce();
    expect(text('clientVersionCheckStatus')).toContain('网络没有连接');
    // The platform and the running version are known without the server, so they are shown even
    // after a failure.
    expect([text('clientVersionPlatformLabel'), text('clientCurrentVersion')]).toEqual(['柏砚网页版', 'v1.32.48']);
    expect([text('clientLatestVersion'), element('#checkClientVersion span').textContent]).toEqual([
      'v1.32.48',
      '检测最新版本',
    ]);
  });
});

describe('in the desktop shell', () => {
  // Differs from the shell's own version “0”, so the test can tell which of the two is shown.
  const status = { installed_version: '1.33.0', installed_released_at: '2026-09-07T12:00:00-03:00' };
  beforeEach(() => {
    pretendHost('VarnoWindows/0');
    runAs('WINDOWS', '0');
    state.account = { is_store_computer: true } as never;
  });

  test('its own service knows what is installed and what is newest', async () => {
    const latest = { version: '1.35.0', released_at: '' };
    // Answers by path: the local service names 1.35.0, the general list 1.34.0. The version
    // expected below comes from the service, while the package size and link come from the list.
    api.mockImplementation(async (path) =>
      path.startsWith('/api/local-client') ? { ...status, latest } : { windows },
    );
    expect(await loadClientVersionInfo()).toMatchObject({
      currentVersion: '1.33.0',
      currentReleasedAt: status.installed_released_at,
      latestVersion: '1.35.0',
      available: true,
    });
    expect([text('clientPackageSize'), isHidden('downloadLatestClient')]).toEqual(['1.0 MB', false]);
    // `pathname` is compared because `href` gives the address in full, with the origin of the test
    // page.
    expect(element<HTMLAnchorElement>('#downloadLatestClient').pathname).toBe('/setup');
  });

  // The local service fails in both halves and the account stays the same; what changes is the
  // host. In the shell the error ends the check, and in a browser the check still gives a result.
  test('a service that fails there fails the check; in a browser on that computer it does not', async () => {
    api.mockImplementation(async (path) => {
      if (path.startsWith('/api/local-client')) throw new Error('服务没有启动');
      return { windows };
    });
    expect(await loadClientVersionInfo()).toBeUndefined();
    expect(text('clientVersionCheckStatus')).toContain('服务没有启动');
    // Without a name the pretended shell is gone, while the platform identity is still that of
    // Windows.
    pretendHost();
    expect(await loadClientVersionInfo({ manual: true })).toBeDefined();
  });
});

// 140 is capped, `NaN` becomes 0 and 12.6 is rounded to 13. A message from the report is shown as
// the text, and the reminder is gone once the package is being verified or the download has
// failed.
test.each([
  [{ percent: 140 }, '100%', '', true],
  [{ percent: Number.NaN, state: 'preparing' }, '0%', '准备下载…', true],
  [{ percent: 12.6, state: 'verifying' }, '13%', '正在核对安装包…', false],
  [{ state: 'failed', message: '空间不足' }, '0%', '空间不足', false],
] as const)('%j shows %s and “%s”', (report, percent, said, isReminded) => {
  renderClientUpdateProgress(report);
  expect([text('clientUpdateProgressPercent'), text('clientUpdateProgressText')]).toEqual([percent, said]);
  expect([isHidden('clientUpdateProgress'), isHidden('clientDownloadReminder')]).toEqual([false, !isReminded]);
  // The text “空间不足” marks the one failed row, so the other rows also prove that the class is
  // absent.
  expect(element('#clientUpdateProgress').classList.contains('is-failed')).toBe(said === '空间不足');
});

test('what the phone app says of a completed check is taken away again', async () => {
  keepCompletionsOut();
  // The spaces around the words must not keep the message from being recognised.
  element('#clientVersionCheckStatus').textContent = ' 检测完成 ';
  // The text is taken away a little after it was set, so the test polls for the change.
  await expect.poll(() => text('clientVersionCheckStatus')).toBe('');
  element('#clientVersionCheckStatus').textContent = '请稍候';
  // Gives the watcher a turn to act; another message must survive it.
  await Promise.resolve();
  expect(text('clientVersionCheckStatus')).toBe('请稍候');
});
