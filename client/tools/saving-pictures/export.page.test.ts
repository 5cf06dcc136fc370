/*
 * Plays the phone app to the picture export: mocks take the pages, and `answer` reports how each
 * try ended. The tests go through the page as a user does, from the export key to the preview and
 * its keys. Each try has its own id, which the tests catch from the mock in order to answer it
 * early, late or twice. The export keeps its job outside the page, so every test has to end with
 * its preview closed.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { element, nextFrame } from '../../ui/page-under-test';
import { startSavingPictures } from './start';

const saveCalculatorJpegToGallery = vi.fn();
const cancelCalculatorJpeg = vi.fn();

const key = (name: string): HTMLButtonElement => element(`[data-export-${name}]`);
const exportKey = (): HTMLButtonElement => element('#exportBoxCalculator');
const status = (): string | null => element('[role="status"]').textContent;
const message = (): HTMLElement => element('[data-export-message]');
const preview = (): HTMLDialogElement | null => document.querySelector('#calculatorExportPages[open]');

/** As many rows as fill three pages. */
const rows = Array.from({ length: 60 }, (_, index) => ({ note: '', expression: `${index}`, subtotal: `${index * 3}` }));

beforeEach(() => {
  document.body.innerHTML = `
    <div class="box-calculator-toolbar"><button id="clearBoxCalculator">清空</button></div>
    <p id="boxCalculatorChineseTotal">五千三百一十</p>`;
  window.LumatraBoxCalculator = {
    activate: () => undefined,
    getExportSnapshot: () => ({ mode: 'box', total: '5.310', rows }),
  };
  window.VarnoAndroid = { saveCalculatorJpegToGallery, cancelCalculatorJpeg };
  startSavingPictures();
});

// Real time comes back first. Then the preview is closed and the test waits until its dialog has
// gone: a job that was left over would make the next test's press of the export key do nothing.
afterEach(async () => {
  vi.useRealTimers();
  preview()?.close();
  await vi.waitFor(() => expect(document.querySelector('dialog')).toBeNull());
  delete window.VarnoAndroid;
  vi.resetAllMocks();
});

async function openPreview(): Promise<void> {
  exportKey().click();
  // Three pages are drawn first.
  while (!preview()) await nextFrame();
  // Time is faked once the preview is open, because drawing waits on a real `setTimeout`.
  // Animation frames stay real.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
}

/** What the app was given for the page that it is to save next. */
async function nextAttempt(count: number): Promise<{ id: string; fileName: string; time: number }> {
  // The page becomes a picture for the phone in an asynchronous step, so the call comes some time
  // after the click. `count` covers all calls in the test so far.
  await vi.waitFor(() => expect(saveCalculatorJpegToGallery).toHaveBeenCalledTimes(count));
  const [, fileName, id, time] = saveCalculatorJpegToGallery.mock.lastCall ?? [];
  return { id, fileName, time };
}

const answer = (id: string, outcome: 'saved' | 'cancelled' | 'error', error = ''): void =>
  window.VarnoCalculatorExport?.complete({ id, status: outcome, error });

test('a late answer to an earlier try says nothing about the present one', async () => {
  await openPreview();
  key('save').click();
  const first = await nextAttempt(1);
  answer(first.id, 'error', '没有权限');
  expect([message().textContent, key('save').textContent, key('save').disabled]).toEqual(['没有权限', '保存', false]);

  key('save').click();
  const second = await nextAttempt(2);
  // The second try has replaced the job's id, so this answer matches nothing and the key goes on
  // saying that it saves.
  answer(first.id, 'saved');
  expect([key('save').textContent, key('save').disabled]).toEqual(['保存中', true]);
  answer(second.id, 'saved');
  // The id still matches, but no page is being saved any more, so a second answer can't undo the
  // first.
  answer(second.id, 'error');
  expect([message().textContent, key('save').textContent]).toEqual(['第 1 / 3 页已保存到相册', '已保存']);

  key('next').click();
  await vi.waitFor(() => expect(key('page').textContent).toBe('2 / 3'));
  expect([key('save').textContent, message().textContent]).toEqual(['保存', '']);
});

test('saving all stops at the page that was cancelled, and goes on with those that are missing', async () => {
  await openPreview();
  key('save-all').click();
  const first = await nextAttempt(1);
  answer(first.id, 'saved');
  // One millisecond short of the pause between pages, so the second page mustn't have been sent
  // yet.
  await vi.advanceTimersByTimeAsync(1099);
  expect(saveCalculatorJpegToGallery).toHaveBeenCalledTimes(1);
  expect([key('save-all').disabled, key('next').disabled]).toEqual([true, true]);
  // While time is faked, `waitFor` moves it on between its checks, and that takes the test past
  // the last millisecond.
  const second = await nextAttempt(2);
  answer(second.id, 'cancelled');
  expect(message().textContent).toBe('已取消本页保存，可以重新保存');
  // Far longer than the pause: a cancelled page ends the run, and no timer may send another.
  await vi.advanceTimersByTimeAsync(5000);
  expect(saveCalculatorJpegToGallery).toHaveBeenCalledTimes(2);

  key('save-all').click();
  const again = await nextAttempt(3);
  // It starts again with the second page, not the first. Each page is dated a second before the
  // one in front of it, so page 2 has the time of page 1 less 1000 ms.
  expect(again).toMatchObject({ fileName: second.fileName, time: first.time - 1000 });
  answer(again.id, 'saved');
  await vi.advanceTimersByTimeAsync(1100);
  answer((await nextAttempt(4)).id, 'saved');
  expect(message().textContent).toBe('全部 3 页已保存到相册');
  expect([message().dataset.exportResult, key('save-all').disabled]).toEqual(['saved', true]);
});

test('closing the preview gives up the page on its way, and its answer finds nobody', async () => {
  await openPreview();
  key('save-all').click();
  const { id } = await nextAttempt(1);
  key('close').click();
  await vi.waitFor(() => expect(cancelCalculatorJpeg).toHaveBeenCalledWith(id));
  expect([exportKey().textContent, exportKey().disabled, status()]).toEqual(['导出', false, '']);
  answer(id, 'saved');
  // Long enough for a next page to have been sent, had the late answer set the run going again.
  await vi.advanceTimersByTimeAsync(5000);
  expect([status(), saveCalculatorJpegToGallery.mock.calls.length]).toEqual(['', 1]);

  // Opening draws again, and that needs the real timers.
  vi.useRealTimers();
  await openPreview();
  expect([key('save').textContent, key('save').disabled]).toEqual(['保存', false]);
  answer(id, 'saved');
  expect(key('save').textContent).toBe('保存');
});

test('an app that is too old for pictures asks for a new one', async () => {
  // The app is there but has none of the methods for pictures.
  window.VarnoAndroid = {};
  await openPreview();
  key('save').click();
  await vi.waitFor(() => expect(message().textContent).toContain('更新 App'));
  expect(key('save').disabled).toBe(false);
});

test('a table that gives no picture leaves the reason below its key, which can be pressed again', async () => {
  window.LumatraBoxCalculator = { activate: () => undefined };
  exportKey().click();
  // No waiting is needed: the failure comes before the export's first `await`, so the click has
  // already dealt with it.
  expect(exportKey().disabled).toBe(false);
  expect(status()).toBe('没有可以导出的计算表格');

  // A heading of 4,000 characters makes the drawing itself fail, so this error comes after the
  // waiting has begun.
  const heading = { key: 'text', label: '列名'.repeat(2000), numeric: false };
  const getExportSnapshot = vi.fn(() => ({ mode: 'box' as const, total: '', columns: [heading], rows }));
  window.LumatraBoxCalculator = { activate: () => undefined, getExportSnapshot };
  exportKey().click();
  // The second click falls into the running export. The count of snapshots below shows that it
  // started nothing.
  exportKey().dispatchEvent(new MouseEvent('click'));
  expect([exportKey().textContent, status()]).toEqual(['导出中', '正在生成分页图片…']);
  while (!status()?.includes('表头太高')) await nextFrame();
  await nextFrame();
  expect([exportKey().textContent, getExportSnapshot.mock.calls.length, preview()]).toEqual(['导出', 1, null]);
});
