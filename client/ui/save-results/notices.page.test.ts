import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { provide, services } from '../../core/services';
import { beginState } from '../../core/state';
import { startToast } from '../notices/toast';
import { element, nextFrame, pretendHidden } from '../page-under-test';
import { uiState } from '../state';
import { startSaveResultNotices } from './notices';
import '../look/components.css';
import '../notices/toast.css';
import markup from '../notices/toast.html?raw';

const said: string[] = [];
const toast = (): HTMLElement => element('#saveResultNotice');
const isShown = (): boolean => toast().checkVisibility();

beforeAll(() => {
  document.body.innerHTML = `${markup}
    <form><button type="button" id="save">保存</button><p role="status" id="line"></p></form>
    <div class="hidden"><p role="alert" id="unseen"></p></div><dialog id="editor"></dialog>`;
  beginState(uiState, { noticeTimer: null });
  provide({});
  startToast();
  startSaveResultNotices();
  window.VarnoSaveResultNotices?.showResult('开始');
  const message = element('#saveResultNotice .ui-toast-message');
  new MutationObserver(() => said.push(message.textContent)).observe(message, { childList: true });
});

beforeEach(async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] });
  await nextFrame();
  window.VarnoSaveResultNotices?.dismiss();
  vi.advanceTimersByTime(2000);
  said.length = 0;
});
afterEach(() => {
  vi.runAllTimers();
  vi.useRealTimers();
});

test('a message of several lines keeps them', async () => {
  services.notice('YERBA MATE  规格 500\n779\n该商品已在其他设备更新');
  await nextFrame();
  expect(said).toEqual(['YERBA MATE 规格 500\n779\n该商品已在其他设备更新']);
});

const say = async (text: string): Promise<void> => {
  element('#line').textContent = text;
  await nextFrame();
};

test('of ten outcomes in a row each is said once and the last stays as long as its kind deserves', async () => {
  const outcomes = Array.from({ length: 10 }, (_, index) =>
    index % 2 ? `保存失败：第 ${index} 件` : `第 ${index} 件已保存`,
  );
  for (const outcome of outcomes) {
    services.notice(outcome, outcome.includes('失败'));
    await say(outcome);
    vi.advanceTimersByTime(300);
  }
  expect(said).toEqual(outcomes);
  expect(element('#notice').checkVisibility()).toBe(false);
  expect(toast().dataset.state).toBe('error');
  vi.advanceTimersByTime(9600);
  expect(isShown()).toBe(true);
  vi.advanceTimersByTime(100);
  expect(isShown()).toBe(false);
});

test('the same toast said again has its whole time again', async () => {
  services.notice('商品已保存');
  await nextFrame();
  vi.advanceTimersByTime(5500);
  services.notice('商品已保存');
  await nextFrame();
  vi.advanceTimersByTime(5500);
  expect(isShown()).toBe(true);
});

test('a status line is news when it tells of a save, or right after an attempt to save', async () => {
  await say('请先填写名称');
  await say('正在保存…');
  element('#unseen').textContent = '保存失败';
  await nextFrame();
  expect(said).toEqual([]);
  element('#save').click();
  await say('请先填写名称');
  await say('保存成功，共 12 件');
  element('#save').click();
  vi.advanceTimersByTime(1000);
  await say('');
  await say('保存成功，共 12 件');
  expect(said).toEqual(['请先填写名称', '保存成功', '保存成功']);
});

test('stands above an open dialog and returns to the page when it closes', async () => {
  element<HTMLDialogElement>('#editor').showModal();
  services.notice('已保存');
  await nextFrame();
  expect(toast().parentElement?.id).toBe('editor');
  element<HTMLDialogElement>('#editor').close();
  await nextFrame();
  expect(toast().parentElement).toBe(document.body);
  expect(isShown()).toBe(true);
});

test('is told while another window hides the page', async () => {
  pretendHidden(true);
  services.notice('保存失败', true);
  await Promise.resolve();
  expect(toast().textContent).toContain('保存失败');
  pretendHidden(false);
});

test.each([
  [{ status: 'QUEUED', message: '等待门店电脑' }, '等待门店电脑', 'pending'],
  [{ success: false, error: '日期冲突' }, '活动保存失败：日期冲突', 'error'],
  [{ id: '7', type: 'bound' }, '活动已保存', 'success'],
  [new Error('没有回应'), '活动保存失败：没有回应', 'error'],
  [new DOMException('', 'AbortError'), undefined, undefined],
])('tells the outcome of a promotion rule: %j', async (reply, text, kind) => {
  const bridge = Object.freeze({ api: async () => (reply instanceof Error ? Promise.reject(reply) : reply) });
  Reflect.set(window, 'LumatraAppBridge', bridge);
  await say(`新页面 ${String(kind)}`);
  const answer = window.LumatraAppBridge?.api('/api/pos-promotions/rules/7', { method: 'put' });
  expect(await answer?.catch((error: unknown) => error)).toBe(reply);
  vi.runOnlyPendingTimers();
  await nextFrame();
  expect(said).toEqual(text ? [text] : []);
  if (kind === 'pending') {
    await say('活动已保存');
    expect(said).toEqual([text]);
  }
});
