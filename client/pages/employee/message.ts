import { connectionErrorText, isAbortError } from '../../core/connection-errors';
import { $ } from '../../core/dom';
import { holdPerson } from './session';

export const failed = '没有完成，请再试一次。';

const cardAlert = (): HTMLElement | null => $('#staffCardAlert');

export function tellStaff(text: string, isError = false): void {
  const line = $('#staffMessage');
  line?.replaceChildren(text);
  line?.classList.toggle('error', isError);
}

export function clearMessages(): void {
  tellStaff('');
  cardAlert()?.replaceChildren();
}

/** Said where the person looks: on the page, and on the sign-in card while that is open. */
export function reportStaffError(error: unknown, isSamePerson: () => boolean = () => true): void {
  if (!isSamePerson() || isAbortError(error)) return;
  const text = connectionErrorText(error) || failed;
  const isCardShown = $('#staffCard')?.hidden === false;
  cardAlert()?.replaceChildren(isCardShown ? text : '');
  tellStaff(text, true);
}

/** What goes wrong is said, unless somebody else is at the page by then. */
export async function runReported(action: () => Promise<unknown>): Promise<void> {
  const isSamePerson = holdPerson();
  try {
    await action();
  } catch (error) {
    reportStaffError(error, isSamePerson);
  }
}
