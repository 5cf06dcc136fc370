/*
 * Drives the real choice dialog by keyboard in a browser: a select is replaced by its trigger, and
 * the form's own events are recorded to show when the list's value really changes.
 */
import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { element } from '../../ui/page-under-test';
import { installCalendarChoices, syncCalendarChoice } from './dialog';

test('the list is chosen from by keyboard and keeps its value when the dialog is left', async () => {
  document.body.innerHTML = `<form><select id="calendarTaskType">
    <option value="monthly">每月循环</option><option value="weekly">每周循环</option>
    <option value="yearly">每年循环</option><option value="once">一次性事件</option></select></form>`;
  installCalendarChoices();
  const list = element<HTMLSelectElement>('#calendarTaskType');
  const trigger = element('[data-calendar-choice-for]');
  const events: string[] = [];
  for (const type of ['input', 'change'])
    element('form').addEventListener(type, () => events.push(`${type} ${list.value}`));

  trigger.focus();
  // The first arrow only opens the dialog on the chosen first option; the second goes up from
  // there and wraps round to the last.
  await userEvent.keyboard('{ArrowDown}{ArrowUp}');
  expect(document.activeElement?.textContent).toContain('一次性事件');
  await userEvent.keyboard('{Escape}');
  await expect.poll(() => document.activeElement).toBe(trigger);
  expect([list.value, ...events]).toEqual(['monthly']);

  // Opens, goes to the last, the first, then the second option, which is weekly.
  await userEvent.keyboard('{ArrowDown}{End}{Home}{ArrowDown}{Enter}');
  expect([trigger.ariaLabel, ...events]).toEqual(['显示方式：每周循环', 'input weekly', 'change weekly']);
  // No option has this value, so nothing is selected and the fallback text must appear.
  list.value = 'gone';
  syncCalendarChoice(list);
  expect(trigger.textContent).toContain('请选择');
});
