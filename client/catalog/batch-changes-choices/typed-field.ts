import { holdCurrent } from '../../core/current';
import { batchProductEditDialog } from '../batch-changes-state/dialogs';
import { batch } from '../batch-changes-state/workspace';
import { hideMenu, isMenuOpen, showMenu } from './menus';

/** A text field that offers what there is already, in a list below it. */
export interface TypedField {
  isOpen(): boolean;
  show(rows: readonly HTMLElement[]): void;
  close(): void;
}

interface Answers {
  /** Shows what fits the text; an empty one asks for everything. */
  suggest(text: string): void;
  /** The cursor has gone elsewhere. */
  leave?(): void;
  closed?(): void;
}

/** Late enough for a press on the list or on the button beside the field to bring the cursor back. */
const leavingMs = 120;

export function typedField(input: HTMLInputElement, answers: Answers): TypedField | null {
  const section = input.closest<HTMLElement>('[data-batch-field]');
  const anchor = input.parentElement;
  const panel = section?.querySelector<HTMLElement>('[role="listbox"]');
  const toggle = section?.querySelector('button');
  if (!section || !anchor || !panel || !toggle) return null;

  const close = (): void => {
    hideMenu(panel);
    input.ariaExpanded = 'false';
    answers.closed?.();
  };
  const show = (rows: readonly HTMLElement[]): void => {
    panel.replaceChildren(...rows);
    input.ariaExpanded = 'true';
    showMenu({ panel, anchor, close });
  };
  const suggest = (text: string): void => {
    if (!batch.busy) answers.suggest(text);
  };
  const leave = (): void => {
    const isSameEdit = holdCurrent(
      () => batch.generation,
      () => batch.editGeneration,
    );
    setTimeout(() => {
      if (!isSameEdit() || section.contains(document.activeElement)) return;
      if (batchProductEditDialog()?.open && !batch.busy) answers.leave?.();
      close();
    }, leavingMs);
  };

  input.addEventListener('focus', () => suggest(input.value));
  input.addEventListener('click', () => isMenuOpen(panel) || suggest(input.value));
  input.addEventListener('keydown', (event) => {
    if (event.key !== 'ArrowDown') return;
    event.preventDefault();
    if (isMenuOpen(panel)) panel.querySelector<HTMLElement>('[role="option"]')?.focus();
    else suggest(input.value);
  });
  // The field keeps the cursor, and with it the phone its keyboard.
  for (const part of [panel, toggle]) part.addEventListener('mousedown', (event) => event.preventDefault());
  toggle.addEventListener('click', () => {
    if (isMenuOpen(panel)) close();
    else {
      input.focus();
      suggest('');
    }
  });
  section.addEventListener('focusout', leave);
  return { isOpen: () => isMenuOpen(panel), show, close };
}
