/*
 * Connects the page's buttons, grid, dialogs, wheels and forms with the functions that act on
 * them. One abort signal goes through all the binding, so an attempt that breaks off halfway can
 * be undone as a whole. The page counts as set up only once everything is bound, which lets a
 * later call start again from nothing.
 */
import { $ } from '../../core/dom';
import { openCalendarManager } from '../forms/managers';
import { bindCalendarForms } from '../forms/setup';
import { openPressedDay, returnToOpenedDay } from '../month/grid';
import { openReminders } from '../personal/reminders';
import { moveByKey } from './keys';
import { shiftCalendarMonth, showToday } from './months';
import { bindCalendarSwipe } from './swipe';
import { bindCalendarWheels, confirmCalendarWheel, openCalendarWheel } from './wheel';

let isSetUp = false;

/** Binds the page's controls, once. What failed is tried again, without anything bound twice. */
export function setupCalendarPage(): void {
  // A page without the calendar isn't marked as set up, so a call after it has appeared still
  // binds it.
  if (isSetUp || !$('#calendar')) return;
  const attempt = new AbortController();
  try {
    bindControls(attempt.signal);
    isSetUp = true;
  } catch (error) {
    // Takes off the listeners bound before the error; otherwise the next attempt would make one
    // press act twice.
    attempt.abort();
    console.error('The calendar could not be set up.', error);
  }
}

function bindControls(signal: AbortSignal): void {
  // A control that isn't on the page is passed over and doesn't stop the rest.
  const onClick = (id: string, act: () => unknown): void => $(`#${id}`)?.addEventListener('click', act, { signal });
  onClick('calendarPrevMonth', () => shiftCalendarMonth(-1, 'prev'));
  onClick('calendarNextMonth', () => shiftCalendarMonth(1, 'next'));
  onClick('calendarToday', showToday);
  onClick('calendarMonthPickerButton', openCalendarWheel);
  onClick('confirmCalendarWheel', confirmCalendarWheel);
  onClick('calendarDueSummary', openReminders);
  onClick('openCalendarUpcoming', () => $<HTMLDialogElement>('#calendarUpcomingDialog')?.showModal());
  for (const [button, dialog] of closeButtons) onClick(button, () => $<HTMLDialogElement>(`#${dialog}`)?.close());

  const grid = $('#calendarGrid');
  grid?.addEventListener('click', openPressedDay, { signal });
  grid?.addEventListener('keydown', moveByKey, { signal });
  if (grid) bindCalendarSwipe(grid, signal);
  // Listens to the dialog's own event, so the focus also goes back when Escape closes it and no
  // button was pressed.
  for (const id of ['calendarDayDialog', 'holidayDetailDialog'])
    $(`#${id}`)?.addEventListener('close', returnToOpenedDay, { signal });
  bindCalendarWheels(signal);

  bindCalendarForms(signal);
  onClick('manageCalendarReminder', () => {
    $<HTMLDialogElement>('#calendarReminderDialog')?.close();
    openCalendarManager('credential');
  });
}

/**
 * Each button with the dialog that it merely closes. `confirmCalendarWheel` isn't among them,
 * because its handler reads the wheels before it closes the dialog.
 */
const closeButtons = [
  ['cancelCalendarWheel', 'calendarWheelDialog'],
  ['closeCalendarWheel', 'calendarWheelDialog'],
  ['closeCalendarUpcoming', 'calendarUpcomingDialog'],
  ['closeCalendarReminder', 'calendarReminderDialog'],
  ['confirmCalendarReminder', 'calendarReminderDialog'],
  ['closeHolidayDetail', 'holidayDetailDialog'],
  ['closeCalendarDay', 'calendarDayDialog'],
] as const;
