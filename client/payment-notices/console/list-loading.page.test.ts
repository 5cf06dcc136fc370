/*
 * Checks what the phone's list says while it is being read or after it failed, and where it says
 * so. Each test begins with the history unfolded and one page of it read. From there a press on
 * the pager puts the words at the pager, and a plain `load` puts them in the list.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { element, nextFrame } from '../../ui/page-under-test';
import { answers, chooseShop, freshPage, pass, payment, refused, showPanel } from '../console-under-test';

// Needed before the first `freshPage`: `startListLoading` asks for the phone shell once, and adds
// its listeners only then.
document.documentElement.classList.add('android-native-shell');

const list = { items: [payment()], total: 61, has_more: true };
const text = (selector: string): string => document.querySelector(selector)?.textContent?.trim() ?? '';
const press = async (selector: string): Promise<void> => {
  element(selector).click();
  await pass(0);
};

let shops = 0;

beforeEach(async () => {
  freshPage();
  shops += 1;
  // A shop of its own for each test, so nothing kept under an earlier scope is found again.
  chooseShop(`phone shop ${shops}`);
  showPanel();
  // The sums answer the load, the list answers the press that unfolds the history.
  answers.records = [{ summary_only: true, total: 61 }, list];
  await window.VarnoMPBroadcast?.load();
  await press('#mpHistoryToggle');
});

test('the next page is waited for at the pager; what was there stays, and can’t be pressed twice', async () => {
  const scroll = vi.spyOn(Element.prototype, 'scrollIntoView');
  let arrive = (): void => {};
  answers.records = [() => new Promise((resolve) => (arrive = () => resolve({ ...list, page: 2 })))];
  await press('#mpNext');
  expect(text('.mp-pagination')).toContain('正在加载…');
  expect(text('.mp-records-body')).toContain('1.500,00');
  expect(element<HTMLButtonElement>('#mpNext').disabled).toBe(true);
  arrive();
  await pass(0);
  expect(text('.mp-pagination')).not.toContain('正在加载…');
  expect(element<HTMLButtonElement>('#mpNext').disabled).toBe(false);
  // The scroll waits for a real frame, which `pass` doesn't bring.
  await nextFrame();
  expect(scroll.mock.contexts).toEqual([element('#mpHistoryToggle')]);
  scroll.mockRestore();
});

test('a page that didn’t come is asked for again at the pager, another list in the list', async () => {
  // One for the pager, one for the plain load, and the list for the retry.
  answers.records = [refused(500, '服务器出错'), refused(500, '服务器出错'), list];
  await press('#mpNext');
  expect(text('.mp-page-error')).toBe('没有加载出来重试');
  expect(text('.mp-records-body')).toContain('1.500,00');
  await window.VarnoMPBroadcast?.load();
  expect(text('.mp-records-body')).toContain('流水暂时没加载出来，请重试。');
  await press('#mpHistoryRetry');
  expect(text('#mpHistoryRetry')).toBe('');
});

test('the end of a load that has failed leaves the failure on the screen', async () => {
  answers.records = [refused(500, '服务器出错')];
  await window.VarnoMPBroadcast?.load();
  // After a failure the phase is "error", and `end` acts only on "loading".
  window.VarnoMPHistoryLoading?.end(0);
  expect(text('#mpHistoryRetry')).toBe('重新加载');
  // A 403 clears the state instead, so no retry is offered.
  answers.records = [refused(403, '没有权限')];
  await window.VarnoMPBroadcast?.load();
  expect(text('#mpHistoryRetry')).toBe('');
});
