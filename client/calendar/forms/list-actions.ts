/*
 * Handles the buttons on saved tasks and credentials through one delegated click handler. The id
 * in a button's data attribute picks the action. Editing looks the record up in the page state,
 * opens its manager and fills the form; deleting asks first, sends the request, then clears a form
 * that still holds the record and updates what is on show. The `kinds` table supplies the wording,
 * path and form, so both kinds share one deletion.
 */
import { calendarPaths } from '../../../contract/calendar';
import type { Id } from '../../../contract/values';
import { errorMessage, errorStatus } from '../../core/requests/error';
import { services } from '../../core/services';
import { calendar } from '../page-state';
import { calendarRequest } from '../request';
import { showStoredChange } from './changes';
import { beginCredentialEdit, credentialForm } from './credential-form';
import { type ManagerKind, openCalendarManager } from './managers';
import { refreshCredentialSearch } from './search';
import { beginTaskEdit, taskForm } from './task-form';

const kinds = {
  task: { word: '待办', counter: '条', path: calendarPaths.tasks, form: taskForm },
  credential: { word: '证件', counter: '个', path: calendarPaths.credentials, form: credentialForm },
} as const;

/** The keys of a saved task or credential. */
export function handleCalendarListClick({ target }: Event): void {
  // A click may land on an element inside the button, so the nearest enclosing button is what
  // counts.
  const button = target instanceof Element && target.closest<HTMLElement>('button');
  if (!button) return;
  const { editCalendarTask, editCalendarCredential, deleteCalendarTask, deleteCalendarCredential } = button.dataset;
  if (editCalendarTask) editTask(editCalendarTask);
  else if (editCalendarCredential) editCredential(editCalendarCredential);
  else if (deleteCalendarTask) void deleteCalendarItem('task', deleteCalendarTask);
  else if (deleteCalendarCredential) void deleteCalendarItem('credential', deleteCalendarCredential);
}

function editTask(id: Id): void {
  const task = calendar.tasks.find((each) => each.id === id);
  if (!task) return;
  // The section has to be visible before the edit begins, because `begin` moves the focus into the
  // form. It also resets the form itself, hence `reset: false`.
  openCalendarManager('task', { reset: false });
  beginTaskEdit(task);
}

function editCredential(id: Id): void {
  const credential = calendar.credentials.find((each) => each.id === id);
  if (!credential) return;
  openCalendarManager('credential', { reset: false });
  beginCredentialEdit(credential);
}

async function deleteCalendarItem(kind: ManagerKind, id: Id): Promise<void> {
  const { word, counter, path, form } = kinds[kind];
  const isConfirmed = await services.showVarnoConfirm({
    icon: '删',
    title: `删除${word}`,
    message: `确定删除${nameOf(kind, id)}这${counter}${word}吗？`,
    confirmText: '删除',
    focusCancel: true,
  });
  if (!isConfirmed) return;
  try {
    await calendarRequest(`${path}/${encodeURIComponent(id)}`, { method: 'DELETE' });
  } catch (error) {
    // Whoever presses again after a lost answer has what he wanted.
    if (errorStatus(error) !== 404) {
      // Nothing has been touched yet, so form and lists stay as they were.
      await services.showVarnoHelp({ icon: '!', title: '没有删除', message: errorMessage(error) });
      return;
    }
  }
  // Otherwise the next save would send a PUT for an id that is gone. A form holding another record
  // keeps its contents.
  if (form.id === id) form.reset();
  await showStoredChange('已删除');
  await refreshCredentialSearch();
}

function nameOf(kind: ManagerKind, id: Id): string {
  const names =
    kind === 'task'
      ? calendar.tasks.map((task) => [task.id, task.title] as const)
      : calendar.credentials.map((credential) => [credential.id, credential.name] as const);
  // An id that isn't in the page state gives an empty name, and the question is then asked without
  // one.
  const name = new Map(names).get(id);
  return name ? `“${name}”` : '';
}
