/*
 * Connects the calendar's buttons, lists and forms to the code that acts on them. Pickers and
 * choices are installed first, then the listeners, and at the end both forms are reset and both
 * managers closed. The listeners bound here end with the signal, and an element the page lacks is
 * skipped.
 */
import { $ } from '../../core/dom';
import { installCalendarChoices } from '../choice/dialog';
import { startAnnualDatePicker } from '../pickers/annual-date';
import { startCredentialDatePicker } from '../pickers/credential-date';
import { credentialForm, showReminderGist } from './credential-form';
import { handleCalendarListClick } from './list-actions';
import { showCalendarManager, toggleCalendarManager } from './managers';
import { refreshCredentialSearch, searchCalendarCredentials } from './search';
import { taskForm, updateTaskScheduleFields } from './task-form';

/** Binds what makes and changes tasks and credentials, until the signal; both begin closed and empty. */
export function bindCalendarForms(signal: AbortSignal): void {
  installCalendarChoices();
  startAnnualDatePicker();
  startCredentialDatePicker();

  const on = (type: string, id: string, act: (event: Event) => unknown): void =>
    $(`#${id}`)?.addEventListener(type, act, { signal });
  const onSubmit = (id: string, act: () => unknown): void =>
    on('submit', id, (event) => {
      // Without this the browser would submit the form itself and leave the page.
      event.preventDefault();
      void act();
    });
  on('click', 'openCalendarTasks', () => toggleCalendarManager('task'));
  on('click', 'openCalendarCredentials', () => toggleCalendarManager('credential'));
  for (const name of ['Tasks', 'TasksBottom', 'Credentials', 'CredentialsBottom'])
    on('click', `closeCalendar${name}`, () => showCalendarManager(null));
  // Listening on the containers means that cards drawn later need no listeners of their own.
  for (const list of ['calendarTaskList', 'calendarCredentialList', 'calendarCredentialSearchResult'])
    on('click', list, handleCalendarListClick);

  onSubmit('calendarTaskForm', () => taskForm.save());
  // `save` also resolves when a wrong field or a failed request stops it, so an open search is
  // refreshed then as well.
  onSubmit('calendarCredentialForm', () => credentialForm.save().then(refreshCredentialSearch));
  onSubmit('calendarCredentialSearch', searchCalendarCredentials);
  for (const form of [taskForm, credentialForm]) {
    form.element?.querySelector('[data-cancel-edit]')?.addEventListener('click', () => form.reset(), { signal });
    form.element?.addEventListener('input', () => form.forgetProblem(), { signal });
    // For tasks this also sets the default days and shows the one field that fits the recurrence.
    form.reset();
  }
  on('input', 'calendarTaskForm', updateTaskScheduleFields);
  on('change', 'calendarTaskForm', updateTaskScheduleFields);
  on('input', 'calendarCredentialRemindDays', showReminderGist);
  showCalendarManager(null);
}
