/*
 * Drives the question dialog in a real browser through its service, buttons and keys, and reads
 * the answers from the promises that come back. The tests share one dialog element and one queue,
 * so the hook after each test empties both. An answer closes the dialog at once, while the next
 * waiting question appears only in a later microtask.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { element } from '../page-under-test';
import { dialogService, startDialog, startPageQuestions } from './dialog';

startDialog();
startPageQuestions();

const part = (name: string): HTMLElement => element(`#varnoAction${name}`);
const dialog = (): HTMLDialogElement => element('#varnoActionDialog');
const nextTurn = (): Promise<void> => new Promise((resolve) => setTimeout(resolve));

afterEach(async () => {
  // Closing declines only the question on show, and the next one then opens the dialog again. The
  // loop goes on until the queue is used up.
  while (dialog().open) {
    dialogService.close();
    await nextTurn();
  }
});

test('asks one question at a time and settles each once, in the order they came', async () => {
  const stillOpen = vi.fn(() => true);
  const first = dialogService.confirm({ title: '一', message: '<b>行</b>\n二' });
  const second = dialogService.confirm({ title: '二', isCurrent: stillOpen });
  expect(part('Title').textContent).toBe('一');
  expect(part('Message').textContent).toBe('<b>行</b>\n二');
  // Whether a question still matters is asked when its turn comes, not when it joins the queue.
  expect(stillOpen).not.toHaveBeenCalled();
  part('Confirm').click();
  // This question follows from the first answer, yet 二 was already waiting and comes before it.
  const third = first.then(() => dialogService.confirm({ title: '三' }));
  expect(await first).toBe(true);
  await nextTurn();
  expect(part('Title').textContent).toBe('二');
  dialogService.close();
  expect(await second).toBe(false);
  await nextTurn();
  expect(part('Title').textContent).toBe('三');
  part('Confirm').click();
  expect(await third).toBe(true);
  expect(dialog().open).toBe(false);
});

test('answers questions that lost their point without showing them', async () => {
  const open = dialogService.confirm('先');
  const stale = dialogService.confirm({ isCurrent: () => false });
  const failing = dialogService.confirm({
    isCurrent: () => {
      throw new Error('gone');
    },
  });
  // One click settles all three: the first by its button, then the other two in turn as false, one
  // because its check says no and one because its check throws.
  part('Cancel').click();
  expect(await Promise.all([open, stale, failing])).toEqual([false, false, false]);
  expect(dialog().open).toBe(false);
});

test('Enter takes the button that the question has its focus on', async () => {
  const careful = dialogService.confirm({ focusCancel: true });
  await userEvent.keyboard('{Enter}');
  expect(await careful).toBe(false);
  const plain = dialogService.confirm();
  await userEvent.keyboard('{Enter}');
  expect(await plain).toBe(true);
});

test('Escape, the close button and the backdrop decline; the card itself does nothing', async () => {
  const escaped = dialogService.confirm();
  const next = dialogService.confirm({ title: '下一个' });
  await userEvent.keyboard('{Escape}');
  expect(await escaped).toBe(false);
  await userEvent.keyboard('{Escape}');
  expect(await next).toBe(false);
  const closed = dialogService.confirm();
  // This click lands inside the card but on no button, whereas dialog().click() below has the
  // dialog itself as its target, as a click on the backdrop has.
  part('Message').click();
  expect(dialog().open).toBe(true);
  part('Close').click();
  expect(await closed).toBe(false);
  const backdrop = dialogService.confirm();
  dialog().click();
  expect(await backdrop).toBe(false);
});

test('a dialog that the browser closes by itself leaves no question open', async () => {
  const answer = dialogService.confirm();
  // No button or key is involved, so the answer comes from the close event, which the browser
  // sends after close() has returned.
  dialog().close();
  expect(await answer).toBe(false);
});

test('can refuse the second click of a double click', async () => {
  const answer = dialogService.confirm({ rejectDoubleClick: true });
  part('Confirm').dispatchEvent(new MouseEvent('click', { bubbles: true, detail: 2 }));
  expect(dialog().open).toBe(true);
  part('Confirm').dispatchEvent(new MouseEvent('click', { bubbles: true, detail: 1 }));
  expect(await answer).toBe(true);
});

test('an acknowledgement has one button unless a cancel text is given', async () => {
  void dialogService.alert('已完成');
  expect(part('Title').textContent).toBe('柏砚提示');
  expect(part('Message').textContent).toBe('已完成');
  expect(part('Cancel').hidden).toBe(true);
  // Settles the first notice; otherwise the second would wait in the queue and the cancel button
  // would stay hidden.
  window.closeVarnoActionDialog?.(true);
  await nextTurn();
  void dialogService.alert({ cancelText: '取消' });
  expect(part('Cancel').hidden).toBe(false);
});
