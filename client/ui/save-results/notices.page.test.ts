/*
 * Runs the notices in a browser page and checks which outcomes are told, for how long and where
 * the toast stands. Tests speak through services.notice or by writing into a status line, and wait
 * a frame for the page to react. An observer collects in said what the toasts were given to say,
 * while onShow reads what is visible now. The page and the observer are shared by all tests, so
 * the time, the toasts and said are reset before each.
 */
import { afterEach, beforeAll, beforeEach, describe, expect, test, vi } from 'vitest';
import { provide, services } from '../../core/services';
import { beginState } from '../../core/state';
import { startRequestBusy } from '../notices/request-busy';
import { showStatusLine } from '../notices/status-line';
import { startToast } from '../notices/toast';
import { element, nextFrame, pretendHidden } from '../page-under-test';
import { startSaveResultNotices } from './notices';
import '../look/components.css';
import '../notices/toast.css';
import markup from '../notices/toast.html?raw';

const said: string[] = [];
const toast = (): HTMLElement => element('#saveResultNotice');
const isShown = (): boolean => toast().checkVisibility();
/** What can be read at the moment, from the top. */
const onShow = (): string[] =>
  [...document.querySelectorAll('.result-toast')]
    .filter((shown) => shown.checkVisibility())
    .sort((one, other) => one.getBoundingClientRect().top - other.getBoundingClientRect().top)
    .map((shown) => shown.querySelector('.ui-toast-message')?.textContent ?? '');

beforeAll(() => {
  // The page has a form with a save button and its status line, a button in another place, a line
  // that is out of sight, and a dialog with two save buttons.
  document.body.innerHTML = `${markup}
    <form><button type="button" id="save">保存</button><p role="status" id="line"></p></form>
    <nav><button type="button" id="elsewhere">税票</button></nav>
    <div class="hidden"><p role="alert" id="unseen"></p></div><dialog id="editor"><button type="button" id="saveEdit">保存</button>
      <button type="button" id="saveNext">保存</button><p role="alert" id="price"></p></dialog>`;
  beginState({ noticeTimer: null });
  provide({});
  startRequestBusy();
  startToast();
  startSaveResultNotices();
  new MutationObserver((records) => {
    // Several records may name the same message; the set lets it count once per batch.
    const messages = new Set(records.map(({ target }) => target as Element));
    for (const message of messages)
      if (message.matches('.result-toast .ui-toast-message')) said.push(message.textContent);
  }).observe(document.body, { childList: true, subtree: true });
});

beforeEach(async () => {
  // Frames stay real, so nextFrame still works while the time of the toasts stands still until a
  // test moves it.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] });
  await nextFrame();
  window.VarnoSaveResultNotices?.dismiss();
  vi.advanceTimersByTime(2000);
  // Emptied last, so that nothing said during the clearing up counts for the test.
  said.length = 0;
});
afterEach(() => {
  // Timers that are left run out on the fake clock, before the real one takes over.
  vi.runAllTimers();
  vi.useRealTimers();
});

test('a message of several lines keeps them', async () => {
  services.notice('YERBA MATE  规格 500\n779\n该商品已在其他设备更新');
  await nextFrame();
  // Two spaces within a line shrink to one, but the line breaks stay.
  expect(said).toEqual(['YERBA MATE 规格 500\n779\n该商品已在其他设备更新']);
});

test('a complaint that its line takes back is gone from the toast as well', async () => {
  element('#save').click();
  showStatusLine(element('#line'), '请填写宽度', true);
  await nextFrame();
  expect(onShow()).toEqual(['请填写宽度']);
  showStatusLine(element('#line'), '');
  // No frame is awaited: the toast has to go together with the words of the line.
  expect(onShow()).toEqual([]);
});

/**
 * Writes to the line directly, as a screen does that calls no function for it, so the change has
 * to be noticed in the page.
 */
const say = async (text: string): Promise<void> => {
  element('#line').textContent = text;
  await nextFrame();
};

test('each outcome is said once and stays as long as its kind deserves', async () => {
  const outcomes = Array.from({ length: 10 }, (_, index) => `保存失败：第 ${index} 件`);
  for (const outcome of outcomes) {
    // The same outcome comes as a notice and in the line, and must be said once.
    services.notice(outcome, true);
    await say(outcome);
    vi.advanceTimersByTime(300);
  }
  expect(said).toEqual(outcomes);
  expect(element('#notice').checkVisibility()).toBe(false);
  expect(toast().dataset.state).toBe('error');
  // With the 300 ms from the loop this makes 9900 ms; the next 100 complete the 10 seconds that an
  // error stays.
  vi.advanceTimersByTime(9600);
  expect(isShown()).toBe(true);
  vi.advanceTimersByTime(100);
  expect(isShown()).toBe(false);
});

test('what weighs less stands beside an error and covers nothing', async () => {
  const news: [string, boolean][] = [
    ['商品还没确认保存成功。你填的内容还在。', true],
    ['商品列表没有刷新：连接请求失败', true],
    ['已保存：YERBA', false],
    ['已切换为外网远程', false],
    ['已切换为局域网内', false],
  ];
  for (const [text, isError] of news) {
    services.notice(text, isError);
    await nextFrame();
  }
  // The fourth message is missing because the fifth, of the same weight, took its place. The
  // others stand together in the order in which they came.
  expect(onShow()).toEqual(news.map(([text]) => text).toSpliced(3, 1));
  vi.advanceTimersByTime(6000);
  // After 6 seconds only the two errors are left.
  expect(onShow()).toEqual(news.map(([text]) => text).slice(0, 2));
  services.notice('商品还没保存：价格无效', true);
  await nextFrame();
  // A new failure to save replaces the earlier one and leaves the error about the list alone.
  expect(onShow()).toEqual(['商品还没保存：价格无效', '商品列表没有刷新：连接请求失败']);
});

test('the same toast said again has its whole time again', async () => {
  services.notice('商品已保存');
  await nextFrame();
  vi.advanceTimersByTime(5500);
  services.notice('商品已保存');
  await nextFrame();
  vi.advanceTimersByTime(5500);
  // 11 seconds have passed since the first notice but 5.5 since the second, less than the 6 that
  // end a success.
  expect(isShown()).toBe(true);
});

test('a status line is news when it tells of a save, or right after an attempt to save', async () => {
  await say('请先填写名称');
  await say('正在保存…');
  await say('上次没有保存成功：连接请求失败');
  element('#unseen').textContent = '保存失败';
  await nextFrame();
  // Without an attempt to save, a request to fill in a field, a save in progress and a report on
  // an earlier save are no news, and neither is a line that can't be seen.
  expect(said).toEqual([]);
  element('#save').click();
  await say('请先填写名称');
  await say('保存成功，共 12 件');
  // After a new press the same words are a new outcome. The count behind the comma isn't said in
  // either case.
  element('#save').click();
  vi.advanceTimersByTime(1000);
  await say('');
  await say('保存成功，共 12 件');
  expect(said).toEqual(['请先填写名称', '保存成功', '保存成功']);
});

describe('what was wrong with a form', () => {
  const editor = (): HTMLDialogElement => element('#editor');
  // Answers the press at once with a refusal; a test that needs a silent press replaces it for one
  // call.
  const refuse = vi.fn(() => services.notice('还不能保存：请填写规格', true));

  // Added once and kept for the tests that follow, which therefore use the other save button when
  // nothing may answer.
  beforeAll(() => element('#saveEdit').addEventListener('click', refuse));
  beforeEach(async () => {
    editor().showModal();
    element('#saveEdit').click();
    await nextFrame();
    expect(onShow()).toEqual(['还不能保存：请填写规格']);
  });
  afterEach(async () => {
    editor().close();
    await nextFrame();
  });

  test('is no longer said once it is closed, while a failure that came unasked is', async () => {
    // The clock is faked and stands still, so without this step the failure would come at the very
    // time of the press.
    vi.advanceTimersByTime(1);
    services.notice('商品列表没有刷新', true);
    await nextFrame();
    editor().close();
    await nextFrame();
    expect(onShow()).toEqual(['商品列表没有刷新']);
  });

  test('belongs to the press also when the answer took a while', async () => {
    refuse.mockImplementationOnce(() => {});
    element('#saveEdit').click();
    const request = window.VarnoRequestState?.beginRequest();
    // The request stays open for these 5 seconds, which ties the late answer to the press that
    // began it. Closing the form then takes the answer away too.
    vi.advanceTimersByTime(5000);
    request?.end();
    services.notice('网络超时', true);
    await nextFrame();
    editor().close();
    await nextFrame();
    expect([said.at(-1), onShow()]).toEqual(['网络超时', []]);
  });

  test('is no longer said once the user tries again', () => {
    refuse.mockImplementationOnce(() => {});
    element('#saveEdit').click();
    expect(onShow()).toEqual([]);
  });
});

test('a dialog that is open for something else says nothing of the last save', async () => {
  const editor = element<HTMLDialogElement>('#editor');
  editor.showModal();
  element('#saveNext').click();
  // Nothing was said before the dialog closed, so the outcome is now awaited on the page, the rule
  // that dialogClosed keeps. The line in the reopened dialog is therefore ignored, and the one on
  // the page is told.
  editor.close();
  await nextFrame();
  editor.showModal();
  element('#price').textContent = '零售价低于成本价，请核对';
  await nextFrame();
  expect(said).toEqual([]);
  editor.close();
  await nextFrame();
  element('#line').textContent = '请先填写名称';
  await nextFrame();
  expect(said).toEqual(['请先填写名称']);
});

test('after a save without a word, the captions of another page are no outcome', async () => {
  element('#save').click();
  // A press in another place ends the wait for an outcome, so the caption after it is not taken
  // for one.
  element('#elsewhere').click();
  await say('尚未保存');
  expect(said).toEqual([]);
});

test('a notice that was closed does not come back with the next question', async () => {
  const question = element<HTMLDialogElement>('#editor');
  question.showModal();
  services.notice('已复制');
  await nextFrame();
  element('#saveResultNoticeClose').click();
  question.close();
  // Puts the dialog at the end of the body before it opens again, which must not bring the closed
  // toast back.
  document.body.append(question);
  question.showModal();
  await nextFrame();
  expect(onShow()).toEqual([]);
  question.close();
});

test('stands above an open dialog and returns to the page when it closes', async () => {
  element<HTMLDialogElement>('#editor').showModal();
  services.notice('已保存');
  await nextFrame();
  // A modal dialog lies above the page and makes the rest of it inert, so the toast has to stand
  // inside to be seen and closed.
  expect(toast().parentElement?.id).toBe('editor');
  element<HTMLDialogElement>('#editor').close();
  await nextFrame();
  expect(toast().parentElement).toBe(document.body);
  expect(isShown()).toBe(true);
});

test('leaves the answers of a question free', async () => {
  const question = document.createElement('dialog');
  question.style.cssText = 'top: 0; margin: 0 auto; width: 460px; padding: 0';
  question.innerHTML = `<header><h2>要保存吗？</h2></header>
    <footer><button type="button" style="width: 100%; height: 80px">保存</button></footer>`;
  document.body.append(question);
  // Said before the dialog opens, so the toast is already on show when it has to make room for the
  // answer.
  services.notice('连接已断开', true);
  question.showModal();
  await nextFrame();
  const answer = question.querySelector('button');
  const { left, top, width, height } = answer?.getBoundingClientRect() ?? new DOMRect();
  // What lies at the middle of the button must be the button itself, not the toast.
  expect([isShown(), document.elementFromPoint(left + width / 2, top + height / 2)]).toEqual([true, answer]);
  question.remove();
});

test('is told while another window hides the page', async () => {
  pretendHidden(true);
  services.notice('保存失败', true);
  // Waits for a microtask and not for a frame, because browsers hold frames back while a page is
  // hidden.
  await Promise.resolve();
  expect(toast().textContent).toContain('保存失败');
  pretendHidden(false);
});

test.each([
  [{ status: 'QUEUED', message: '等待门店电脑' }, '等待门店电脑', 'pending'],
  [{ success: false, error: '日期冲突' }, '活动保存失败：日期冲突', 'error'],
  [{ id: '7', type: 'bound' }, '活动已保存', 'success'],
  [new Error('没有回应'), '活动保存失败：没有回应', 'error'],
  [new Error('连接请求超时，请检查网络后重试'), '没有收到答复，不知道是否已保存。请核对后再试。', 'error'],
  [new DOMException('', 'AbortError'), undefined, undefined],
])('tells the outcome of a promotion rule: %j', async (reply, text, kind) => {
  // An Error in the table stands for a rejected call, anything else for an answer. The object is
  // frozen, so its api can't be exchanged in place.
  const bridge = Object.freeze({ api: async () => (reply instanceof Error ? Promise.reject(reply) : reply) });
  Reflect.set(window, 'LumatraAppBridge', bridge);
  await say(`新页面 ${String(kind)}`);
  // Read from window after the change in the page, so a wrapped bridge is the one that gets
  // called. The method in small letters has to count as well.
  const answer = window.LumatraAppBridge?.api('/api/pos-promotions/rules/7', { method: 'put' });
  // The caller gets the very same answer or error; telling the outcome must not alter it.
  expect(await answer?.catch((error: unknown) => error)).toBe(reply);
  vi.runOnlyPendingTimers();
  await nextFrame();
  // A call that was aborted says nothing, and a timeout is told as unknown, not as a failure.
  expect(said).toEqual(text ? [text] : []);
  if (kind === 'pending') {
    // While the promotion waits, a line that claims it is saved must not be told as its outcome.
    await say('活动已保存');
    expect(said).toEqual([text]);
  }
});
