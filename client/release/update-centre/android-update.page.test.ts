/*
 * Runs the update centre against the real card markup with a pretended phone app. Tests send the
 * app's two window events or press the download button, then read the button, the status line and
 * the calls that reached the app. Starting and ending with an `AbortController` keeps the
 * listeners of one test out of the next.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { provide } from '../../core/services';
import { element } from '../../ui/page-under-test';
import type { UpdateProgressReport } from '../services';
import { renderClientVersionInfo } from '../version-card/card';
import markup from '../version-card/card.html?raw';
import { startUpdateCentre } from './start';

/**
 * The installed version is 1.4.0, which the announced releases below are measured against.
 */
const app = {
  getVersionInfo: () => JSON.stringify({ version_name: '1.4.0' }),
  downloadLatestUpdate: vi.fn(),
  installReadyUpdate: vi.fn(),
};
const notice = vi.fn();
let page: AbortController;

beforeEach(() => {
  document.body.innerHTML = markup;
  vi.stubGlobal('VarnoAndroid', app);
  provide({ renderClientVersionInfo, notice });
  page = new AbortController();
  // Comes last, because starting looks up the buttons, tests for the app and draws at once.
  startUpdateCentre(page.signal);
});
afterEach(() => {
  page.abort();
  // Aborting takes away listeners but not this property, which was assigned to `window`.
  Reflect.deleteProperty(window, 'VarnoClientUpdateUI');
  vi.unstubAllGlobals();
  vi.clearAllMocks();
});

const button = () => element<HTMLAnchorElement>('#downloadLatestClient');
/**
 * The pair that most tests compare: the label, and `aria-disabled` as the string the attribute
 * holds.
 */
const shown = () => [element('span', button()).textContent, button().getAttribute('aria-disabled')];
const report = (detail: UpdateProgressReport | object): void => {
  window.dispatchEvent(new CustomEvent('varno-update-state', { detail }));
};
/**
 * The release names no platform, as `announce` in the tested class fills that in.
 */
const announce = (version_name: string, version_code: number): void => {
  const release = { version_name, version_code, size: 5, sha256: 'a'.repeat(64) };
  window.dispatchEvent(new CustomEvent('varno-release-metadata', { detail: { release } }));
};

test('the pages come with the app: they are neither refreshed nor repaired there', () => {
  expect([element('#refreshWebVersion').hidden, element('#repairWebCache').hidden]).toEqual([true, true]);
});

// A report without a state counts as downloading. 150 is capped at 100, and a percent that isn't a
// number becomes 0. An unknown state is ignored, so the button keeps the text it had at the start.
test.each([
  [{ state: 'preparing' }, '正在准备…', true, false],
  [{ percent: 150 }, '正在下载 100%', true, false],
  [{ state: 'downloading', percent: 'half' }, '正在下载 0%', true, false],
  [{ state: 'ready' }, '安装包已下载', false, true],
  [{ state: 'permission' }, '继续安装', false, true],
  [{ state: 'failed' }, '重新下载', false, false],
  [{ state: 'current' }, '下载安卓最新版', false, false],
  [{ state: 'unheard of' }, '下载安卓最新版', false, false],
])('%j is shown as “%s”', (detail, text, isDisabled, canInstall) => {
  report(detail);
  expect(shown()).toEqual([text, String(isDisabled)]);
  expect(element('#installReadyAndroidUpdate').hidden).toBe(!canInstall);
  // Only `current` brings a notice; for the other rows the list of calls must be empty.
  expect(notice.mock.calls).toEqual('state' in detail && detail.state === 'current' ? [['已是最新版本']] : []);
});

test('a press downloads, waits, installs, and tries again after a failure; the link is never followed', () => {
  const followed = vi.fn();
  // The tested code listens on `window` in the capture phase and stops the event there, so this
  // listener on the button itself must stay silent.
  button().addEventListener('click', followed);
  button().click();
  // The first press has set the state to `preparing`, which disables the button, so this one does
  // nothing.
  button().click();
  expect(app.downloadLatestUpdate).toHaveBeenCalledOnce();
  report({ state: 'permission' });
  button().click();
  expect(app.installReadyUpdate).toHaveBeenCalledOnce();
  report({ state: 'failed' });
  // The app throws within the call, which must bring the button back from `preparing` to a state
  // that can be pressed.
  app.downloadLatestUpdate.mockImplementationOnce(() => {
    throw new Error('没有存储空间');
  });
  button().click();
  expect([shown()[0], element('#clientVersionCheckStatus').textContent]).toEqual(['重新下载', '没有存储空间']);
  expect(followed).not.toHaveBeenCalled();
});

// Codes decide, not the order of arrival: 149 after 150 is dropped, while an equal 150 replaces
// the earlier release. “1.6” is refused in spite of its higher code, because its name lacks a
// third part.
test('the newest release that the app tells of counts, and only a newer one is offered', () => {
  announce('1.4.0', 140);
  expect(shown()).toEqual(['已是最新版本', 'true']);
  announce('1.5.0', 150);
  announce('1.4.9', 149);
  expect(shown()).toEqual(['下载安卓最新版', 'false']);
  expect(element('#clientLatestVersion').textContent).toBe('v1.5.0');
  announce('1.5.1', 150);
  expect(window.VarnoClientUpdateUI?.selectRelease(undefined)?.version_name).toBe('1.5.1');
  announce('1.6', 160);
  expect(window.VarnoClientUpdateUI?.selectRelease(undefined)?.version_name).toBe('1.5.1');
});
