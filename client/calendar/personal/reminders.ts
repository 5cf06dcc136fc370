import type { CalendarCredential } from '../../../contract/calendar';
import { $, html, type Markup, setHtml } from '../../core/dom';
import { readText, writeText } from '../../core/storage';
import { today } from '../days';
import { calendar } from '../page-state';
import { calendarCompletionKey } from './completion';
import { credentialNote, credentialProgress } from './credentials';
import { credentialReminderTitle } from './validity';

/** An answer may come late: whoever sells or scans on another page by then is told at his next visit. */
const isLookedAt = (): boolean => $('#calendar')?.checkVisibility() === true;

/** Brings up to date what says that credentials expire. The dialog opens by itself once a day and browser session. */
export function refreshCredentialReminders(mayOpen = false): void {
  const due = calendar.credentials.filter(
    ({ reminder_due, id, calendar_date }) =>
      reminder_due && !calendar.completedKeys.has(calendarCompletionKey('credential', id, calendar_date)),
  );
  const summary = $('#calendarDueSummary');
  if (summary) {
    summary.hidden = due.length === 0;
    summary.textContent = `${due.length} 项证件需要处理`;
  }
  const title = $('#calendarReminderTitle');
  const [first, second] = due;
  if (title) title.textContent = first && !second ? credentialReminderTitle(first) : `${due.length}项证件到期提醒`;
  setHtml($('#calendarReminderList'), html`${due.map((credential) => reminder(credential, due.length > 1))}`);
  if (mayOpen && first && isLookedAt() && isNews(due)) openReminders();
}

const reminder = (
  credential: CalendarCredential,
  isOneOfSeveral: boolean,
): Markup => html`<article class="calendar-reminder-item">
    ${isOneOfSeveral && html`<h3>${credentialReminderTitle(credential)}</h3>`}
    ${credentialNote(credential)}
    ${credentialProgress(credential)}
  </article>`;

/** One more that is due makes it news again. */
function isNews(due: readonly CalendarCredential[]): boolean {
  const pairs = due.map(({ id, calendar_date }) => `${id}:${calendar_date}`).sort();
  const key = `varno-calendar-reminder:${today()}:${pairs.join('|')}`;
  if (readText(key, 'session')) return false;
  writeText(key, 'shown', 'session');
  return true;
}

export function openReminders(): void {
  const dialog = $<HTMLDialogElement>('#calendarReminderDialog');
  if (dialog && !dialog.open) dialog.showModal();
}
