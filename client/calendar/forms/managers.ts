import { $ } from '../../core/dom';
import { fullMotionAllowed } from '../../ui/motion/preference';
import { renderCredentialList } from '../personal/credentials';
import { renderTaskList } from '../personal/tasks';
import { credentialForm } from './credential-form';
import { taskForm } from './task-form';

export type ManagerKind = 'task' | 'credential';

/** Where tasks and credentials are made and changed: below the page's heading, one of the two at a time. */
const managers = {
  task: { section: '#calendarTaskDialog', opener: '#openCalendarTasks', form: taskForm, render: renderTaskList },
  credential: {
    section: '#calendarCredentialDialog',
    opener: '#openCalendarCredentials',
    form: credentialForm,
    render: renderCredentialList,
  },
} as const;

export function showCalendarManager(shown: ManagerKind | null): void {
  for (const [kind, { section, opener }] of Object.entries(managers)) {
    const manager = $(section);
    const isLeft = kind !== shown && manager?.contains(document.activeElement);
    if (manager) manager.hidden = kind !== shown;
    $(opener)?.setAttribute('aria-expanded', String(kind === shown));
    // The key that folded it away is gone, and the keyboard's place with it.
    if (isLeft) $(opener)?.focus({ preventScroll: true });
  }
}

/** With an empty form, unless a record is to be put into it. */
export function openCalendarManager(kind: ManagerKind, { reset = true } = {}): void {
  const { section, form, render } = managers[kind];
  if (reset) form.reset();
  render();
  showCalendarManager(kind);
  if (reset) $(section)?.scrollIntoView({ block: 'start', behavior: fullMotionAllowed() ? 'smooth' : 'auto' });
}

export function toggleCalendarManager(kind: ManagerKind): void {
  if ($(managers[kind].section)?.hidden === false) showCalendarManager(null);
  else openCalendarManager(kind);
}
