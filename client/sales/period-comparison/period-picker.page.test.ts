/*
 * Exercises the grid that replaces the select in the phone app, from opening to choosing, moving
 * by keys and locking. Each test gets a fresh panel and starts the picker itself, because one of
 * them first leaves the phone app.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { element, nextFrame } from '../../ui/page-under-test';
import panel from './panel.html?raw';
import { startPeriodPicker } from './period-picker';

const root = document.documentElement;
const select = (): HTMLSelectElement => element('#salesComparisonPeriods');
const trigger = (): HTMLButtonElement => element('#salesComparisonPeriodTrigger');
const dialog = (): HTMLDialogElement => element('#salesComparisonPeriodDialog');
const focused = (): string | undefined => document.activeElement?.textContent;

// The class on the root stands for the phone app. Refilling the body also removes the dialog that
// the last test appended to it.
beforeEach(() => {
  root.classList.add('android-native-shell');
  document.body.innerHTML = panel;
  element<HTMLDetailsElement>('#salesComparisonDetails').open = true;
});
afterEach(() => root.classList.remove('android-native-shell'));

test('outside the phone app the select stays', () => {
  root.classList.remove('android-native-shell');
  startPeriodPicker();
  expect([document.querySelector('#salesComparisonPeriodTrigger'), select().className]).toEqual([null, 'box']);
});

test('a new choice reaches the select and whoever listens to it, the same one nobody', async () => {
  startPeriodPicker();
  // The second start must find the trigger and do nothing.
  startPeriodPicker();
  expect(document.querySelectorAll('#salesComparisonPeriodTrigger')).toHaveLength(1);
  const changed = vi.fn();
  // Listening on an ancestor proves that the event bubbles.
  element('#salesComparisonDetails').addEventListener('change', changed);
  const choose = async (value: number): Promise<void> => {
    await userEvent.click(trigger());
    await userEvent.click(element(`[data-period-value="${value}"]`));
  };
  // 4 is chosen from the start, so the dialog closes and nobody is told.
  await choose(4);
  expect([changed.mock.calls.length, dialog().open]).toEqual([0, false]);
  await choose(8);
  expect([changed.mock.calls.length, select().value, trigger().textContent]).toEqual([1, '8', '8 个']);
});

test('keys move through the grid and round its ends, and Escape leads back', async () => {
  startPeriodPicker();
  await userEvent.click(trigger());
  expect([focused(), trigger().ariaExpanded]).toEqual(['4 个', 'true']);
  const press = async (key: string): Promise<string | undefined> => {
    await userEvent.keyboard(`{${key}}`);
    return focused();
  };
  // 4 个 is at index 2; three back is -1, which wraps to the last key. Left of that is 11 个, and
  // three on from there wraps to index 1, 3 个.
  expect(await press('ArrowUp')).toBe('12 个');
  expect(await press('ArrowLeft')).toBe('11 个');
  expect(await press('ArrowDown')).toBe('3 个');
  expect([await press('End'), await press('Home')]).toEqual(['12 个', '2 个']);
  await press('Escape');
  // The dialog's close event, which returns the focus, arrives a little after the key.
  await nextFrame();
  expect([dialog().open, document.activeElement, trigger().ariaExpanded]).toEqual([false, trigger(), 'false']);
});

test('while the select is locked, so is the choice', async () => {
  startPeriodPicker();
  await userEvent.click(trigger());
  select().disabled = true;
  // The change is noticed by an observer, not at once, hence the wait.
  await nextFrame();
  expect([dialog().open, trigger().disabled]).toEqual([false, true]);
});
