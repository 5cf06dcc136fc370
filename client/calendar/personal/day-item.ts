/*
 * Draws one entry of a day, with facts chosen by `kind` and a button for its completion.
 * `personalItem` merges a tick that is still being saved into the item before any part is drawn,
 * so the class, the button's text and `aria-pressed` agree.
 */
import { html, type Markup } from '../../core/dom';
import { calendar } from '../page-state';
import type { CalendarDayItem } from '../services';
import { calendarCompletionKey } from './completion';
import { credentialNote, credentialProgress } from './credentials';
import { recurrenceText, taskNotes } from './tasks';
import { remainingTime } from './validity';

/** One task or credential in the dialog of its day, with the button that ticks it off. */
export function personalItem(known: CalendarDayItem): Markup {
  // The day may have been drawn before it was ticked off.
  const saving = calendar.pendingCompletions.get(calendarCompletionKey(known.kind, known.id, known.date));
  // A pending `false` must win over a known `true` when the user reopens something, hence `??` and
  // not `||`.
  const item = { ...known, completed: saving ?? known.completed };
  return html`<article class="calendar-day-detail ${item.kind}${item.completed && ' completed'}">
      <span class="calendar-mark" aria-hidden="true">${item.kind === 'credential' ? '证' : '待'}</span>
      <div>${item.kind === 'credential' ? credentialFacts(item) : taskFacts(item)}</div>
      ${completionButton(item, saving !== undefined)}
    </article>`;
}

const credentialFacts = (item: CalendarDayItem & { kind: 'credential' }): Markup => html`<b>${item.name}</b>
    <small>${remainingTime(item)}</small>
    ${credentialNote(item)}
    ${credentialProgress(item)}`;

const taskFacts = (item: CalendarDayItem & { kind: 'task' }): Markup => html`<b>${item.title}</b>
    <small>${recurrenceText(item)}</small>
    ${taskNotes(item)}`;

export const completionText = (isCompleted: boolean): string => (isCompleted ? '已完成' : '标记为完成');

/**
 * The data attributes carry the three parts from which `calendarCompletionKey` builds its key.
 * While a change is being saved the button is disabled, so it can't be pressed a second time for
 * the same occurrence.
 */
function completionButton({ kind, id, date, completed }: CalendarDayItem, isSaving: boolean): Markup {
  return html`<button class="key calendar-complete-button${completed && ' completed'}" type="button"
      data-complete-calendar-kind="${kind}" data-complete-calendar-id="${id}" data-complete-calendar-date="${date}"
      aria-pressed="${String(completed)}" ${isSaving && html`aria-busy="true" disabled`}>${completionText(completed)}</button>`;
}
