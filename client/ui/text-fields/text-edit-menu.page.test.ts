/*
 * Clicks through editable and other elements in one page and checks what the phone app is told:
 * only changes, and each one once. The steps build on each other, since the last state that was
 * told decides whether the next is news.
 */
import { afterEach, expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { element, pretendHidden } from '../page-under-test';
import { startTextEditMenu } from './text-edit-menu';

const frame = document.createElement('div');
document.body.append(frame);
frame.innerHTML = `<input id="one"><textarea id="two"></textarea><div id="free" contenteditable>字</div>
  <input id="tick" type="checkbox"><input id="fixed" readonly value="1"><p>空白</p>`;

const running = new AbortController();
afterEach(() => {
  running.abort();
  delete window.VarnoAndroid;
});

test('the phone app hears once whenever text begins or ceases to be edited', async () => {
  const heard: unknown[] = [];
  let isDeaf = true;
  window.VarnoAndroid = {
    setTextEditFocus: (isEditing) => {
      if (isDeaf) throw new Error('not ready');
      heard.push(isEditing);
    },
  };
  startTextEditMenu(running.signal);
  const visit = async (selector: string): Promise<unknown[]> => {
    await userEvent.click(element(selector));
    return heard.splice(0);
  };
  // The app throws here, so nothing counts as told and the next field reports true again.
  expect(await visit('#one')).toEqual([]);
  isDeaf = false;
  expect(await visit('#two')).toEqual([true]);
  expect(await visit('#free')).toEqual([]);
  expect(await visit('#tick')).toEqual([false]);
  expect(await visit('#one')).toEqual([true]);
  expect(await visit('#fixed')).toEqual([false]);
  expect(await visit('#one')).toEqual([true]);
  // The last field keeps the focus while the page is hidden, so showing the page again reports
  // true.
  pretendHidden(true);
  pretendHidden(false);
  expect(heard.splice(0)).toEqual([false, true]);
  expect(await visit('p')).toEqual([false]);
});
