/*
 * Checks in a real browser that help cards opened from a question mark close after a countdown, by
 * key, by button, by a tap elsewhere or together with their dialog. One page built at the start
 * serves all tests. Timers are fake while a test runs, so it moves the countdown itself, whereas
 * toggle events still come from the browser in their own time.
 */
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { element } from '../page-under-test';
import { startHelpAutoClose } from './help-auto-close';
import '../look/components.css';
import '../look/tokens.css';
import './help.css';

const help = (id: string, text: string, more = ''): string =>
  `<details class="help-popover" id="${id}" ${more}><summary>?</summary>
    <div class="help-popover-content"><strong>题</strong><p>${text}</p></div></details>`;

beforeAll(() => {
  // The box 40 pixels high with hidden overflow would clip a card that stayed inside it; the test
  // on clipping relies on that.
  document.body.innerHTML = `
    <div style="overflow: hidden; height: 40px">${help('short', '字'.repeat(179))}${help('long', '字 '.repeat(180))}</div>
    ${help('own', '短', 'data-help-auto-close-seconds="45"')}
    <dialog id="editor">${help('inEditor', '短')}</dialog>
    <button id="ask">?</button><button id="behind">商品</button>
    <dialog class="account-help-dialog"><header><h2>题</h2><button>×</button></header>短</dialog>`;
  element('#ask').addEventListener('click', () => element<HTMLDialogElement>('.account-help-dialog').showModal());
  startHelpAutoClose();
});
beforeEach(() => vi.useFakeTimers());
afterEach(() => {
  // Comes before the real timers return, because a countdown begun in the test runs on the fake
  // clock.
  window.VarnoHelpAutoClose?.closeOtherQuestionMarkHelp();
  vi.useRealTimers();
});

/**
 * Call this before the action: toggle fires in a later task and the promise takes one event, so a
 * listener added after an await could miss it.
 */
const toggled = (id: string): Promise<Event> =>
  new Promise((resolve) => element(`#${id}`).addEventListener('toggle', resolve, { once: true }));
const open = async (id: string): Promise<HTMLDetailsElement> => {
  const done = toggled(id);
  element(`#${id} > summary`).click();
  await done;
  return element<HTMLDetailsElement>(`#${id}`);
};

test.each([
  ['short', 30],
  ['long', 60],
  ['own', 45],
])('the %s help closes after %i seconds and counts them down', async (id, seconds) => {
  const details = await open(id);
  const badge = element(`#${id} .help-autoclose-countdown`);
  expect(badge.textContent).toBe(`${seconds}秒后自动关闭`);
  // For 45 seconds this goes to 44,000 ms, where the badge must read 1 and the help still be open;
  // the next 1,000 ms close it.
  vi.advanceTimersByTime(seconds * 1000 - 1000);
  expect([badge.textContent, details.open]).toEqual(['1秒后自动关闭', true]);
  vi.advanceTimersByTime(1000);
  expect(details.open).toBe(false);
  expect(vi.getTimerCount()).toBe(0);
});

test('only one help is open, above whatever would clip it', async () => {
  const first = await open('short');
  const card = element('#short .help-popover-content').getBoundingClientRect();
  // The point lies 20 pixels inside the lower left corner of the card. elementFromPoint does not
  // find clipped content, so a card cut off by its box would fail here.
  expect(document.elementFromPoint(card.left + 20, card.bottom - 20)?.closest('details')).toBe(first);
  await open('own');
  expect(first.open).toBe(false);
});

test('Escape and the close button close it; the question mark has the focus again', async () => {
  const details = await open('short');
  const closed = toggled('short');
  await userEvent.keyboard('{Escape}');
  await closed;
  expect([details.open, document.activeElement]).toEqual([false, element('#short > summary')]);
  await open('short');
  element('#short .help-popover-close').click();
  expect(details.open).toBe(false);
  expect(document.activeElement).toBe(element('#short > summary'));
});

test('a help that came into the page later stands in front and closes like the others', async () => {
  document.body.insertAdjacentHTML('beforeend', help('later', '短'));
  const details = await open('later');
  await vi.waitFor(() => expect(element('#later .help-popover-content').matches(':popover-open')).toBe(true));
  element('#later .help-popover-close').click();
  expect(details.open).toBe(false);
  // The page is shared, so the extra help must go again.
  details.remove();
});

test('on a phone a tap beside the card only puts it away', async () => {
  const pressed = vi.fn();
  const behind = element('#behind');
  behind.addEventListener('click', pressed);
  await open('short');
  const closed = toggled('short');
  await userEvent.click(behind);
  // Waits until the help has closed, so the second tap meets no open card and has to reach the
  // button.
  await closed;
  expect(pressed).not.toHaveBeenCalled();
  await userEvent.click(behind);
  expect(pressed).toHaveBeenCalled();
});

test('goes before or with the dialog that it stands in', async () => {
  const dialog = element<HTMLDialogElement>('#editor');
  dialog.showModal();
  const details = await open('inEditor');
  await userEvent.keyboard('{Escape}');
  expect([details.open, dialog.open]).toEqual([false, true]);
  await open('inEditor');
  const closed = toggled('inEditor');
  dialog.close();
  await closed;
  expect(details.open).toBe(false);
});

test('a help dialog that a screen opens from its question mark closes by itself', () => {
  const dialog = element<HTMLDialogElement>('.account-help-dialog');
  element('#ask').click();
  // Read right after the click with no await: the countdown must already stand directly before the
  // close button.
  expect(element('.help-autoclose-countdown + button', dialog).textContent).toBe('×');
  vi.advanceTimersByTime(30_000);
  expect(dialog.open).toBe(false);
});
