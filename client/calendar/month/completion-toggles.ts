/*
 * Handles the buttons that mark a task or credential as done for one date. A click reads the
 * occurrence from the button's data attributes, shows the new state on each button for that
 * occurrence, and then saves it. If saving fails, the former state returns with a message; if it
 * succeeds, the month, the reminders and the list of upcoming dates are refreshed. The buttons
 * themselves hold the state, in aria-pressed.
 */
import type { CalendarCompletion } from '../../../contract/calendar';
import { services } from '../../core/services';
import { calendar } from '../page-state';
import { calendarCompletionKey, changeCompletion, completionKey } from '../personal/completion';
import { completionText } from '../personal/day-item';
import { refreshCredentialReminders } from '../personal/reminders';

const toggles = '[data-complete-calendar-id]';

/** For markup that was just drawn. */
export function bindCompletionToggles(container: HTMLElement): void {
  // Each call adds a listener, so binding the same buttons twice would make one click run twice.
  for (const toggle of container.querySelectorAll<HTMLButtonElement>(toggles))
    toggle.addEventListener('click', () => void toggleCalendarCompletion(toggle));
}

/** Ticks one occurrence off, or opens it again. It shows at once, and is taken back when it can't be saved. */
async function toggleCalendarCompletion(toggle: HTMLButtonElement): Promise<void> {
  const occurrence = occurrenceOf(toggle);
  if (toggle.disabled || !occurrence) return;
  // A button drawn while the occurrence is still being saved isn't disabled yet. It is only made
  // busy here; showCompletion looks the buttons up afresh, so the end of the running change can
  // free this one too.
  if (calendar.pendingCompletions.has(completionKey(occurrence))) {
    setBusy(toggle, true);
    return;
  }
  // Anything but 'true', a missing attribute included, counts as open, so the click completes it.
  const completed = toggle.getAttribute('aria-pressed') !== 'true';
  showCompletion(occurrence, completed, { isSaving: true });
  celebrate(occurrence, completed);
  try {
    await changeCompletion({ ...occurrence, completed });
  } catch (error) {
    // The state before the click is the opposite of the one asked for. This call also enables the
    // buttons again and puts the reason in their tooltip.
    showCompletion(occurrence, !completed, { problem: (error instanceof Error && error.message) || '保存失败' });
    window.VarnoCalendarConfetti?.stop();
    void window.LumatraDialog?.alert({
      icon: '!',
      title: '保存失败',
      message: '这一项没有保存，已恢复原来的状态。请检查网络后再试一次。',
    });
    return;
  }
  // Same state as before the request, but without the busy mark. It comes before the redraws, so
  // the buttons are free even if the month isn't drawn again.
  showCompletion(occurrence, completed);
  if (calendar.year) services.renderCalendarMonth(calendar.year);
  refreshCredentialReminders();
  // The list stays as it is when a year can't be read; the next refresh says so.
  services.renderUpcomingDates().catch(() => {});
}

function occurrenceOf({ dataset }: HTMLElement): CalendarCompletion | null {
  const {
    completeCalendarKind: item_kind,
    completeCalendarId: item_id,
    completeCalendarDate: occurrence_date,
  } = dataset;
  // Without a known kind, an id and a date there is nothing to save, and the click does nothing.
  if ((item_kind !== 'task' && item_kind !== 'credential') || !item_id || !occurrence_date) return null;
  return { item_kind, item_id, occurrence_date };
}

/** A closed dialog keeps what it showed last: the same occurrence can stand in several places. */
function togglesOf(occurrence: CalendarCompletion): HTMLButtonElement[] {
  // Matching relies on both key functions building the same text from the same three values.
  const key = completionKey(occurrence);
  return [...document.querySelectorAll<HTMLButtonElement>(toggles)].filter((toggle) => {
    const { completeCalendarKind = '', completeCalendarId = '', completeCalendarDate = '' } = toggle.dataset;
    return calendarCompletionKey(completeCalendarKind, completeCalendarId, completeCalendarDate) === key;
  });
}

function showCompletion(
  occurrence: CalendarCompletion,
  completed: boolean,
  { isSaving = false, problem = '' }: { isSaving?: boolean; problem?: string } = {},
): void {
  for (const toggle of togglesOf(occurrence)) {
    toggle.textContent = completionText(completed);
    toggle.classList.toggle('completed', completed);
    toggle.setAttribute('aria-pressed', String(completed));
    toggle.closest('.calendar-day-detail')?.classList.toggle('completed', completed);
    // The empty default clears the message of an earlier failure.
    toggle.title = problem;
    setBusy(toggle, isSaving);
  }
}

function setBusy(toggle: HTMLButtonElement, isSaving: boolean): void {
  toggle.disabled = isSaving;
  // Null removes the attribute.
  toggle.ariaBusy = isSaving ? 'true' : null;
}

function celebrate(occurrence: CalendarCompletion, completed: boolean): void {
  if (!completed) {
    window.VarnoCalendarConfetti?.stop();
    return;
  }
  // An element that isn't rendered, as in a closed dialog, has no client rects. The burst thus
  // starts from a button on screen, or doesn't happen.
  const shown = togglesOf(occurrence).find((toggle) => toggle.getClientRects().length > 0);
  if (shown) window.VarnoCalendarConfetti?.burst(shown);
}
