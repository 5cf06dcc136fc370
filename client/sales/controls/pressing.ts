import { $ } from '../../core/dom';
import { showFailure } from '../../core/requests/show-failure';
import { services } from '../../core/services';

export const onClick = (selector: string, press: (event: MouseEvent) => void): void =>
  $(selector)?.addEventListener('click', press);

export const onSubmit = (selector: string, submit: (event: SubmitEvent) => void): void =>
  $(selector)?.addEventListener('submit', (event) => {
    event.preventDefault();
    submit(event);
  });

/** The word beside a fold says what pressing it does. */
export function followFold(fold: string, word: string, opened: () => void = () => {}): void {
  const details = $<HTMLDetailsElement>(fold);
  details?.addEventListener('toggle', () => {
    const text = $(word);
    if (text) text.textContent = details.open ? '收起' : '展开';
    if (details.open) opened();
  });
}

/** Presses one of a group's buttons; false for the one that is pressed already, and beside them. */
export function chooseOption({ target, currentTarget }: Event): boolean {
  const chosen = target instanceof Element ? target.closest('button') : null;
  if (!(currentTarget instanceof Element) || !chosen || chosen.ariaPressed === 'true') return false;
  for (const option of currentTarget.querySelectorAll('button')) {
    option.classList.toggle('active', option === chosen);
    option.setAttribute('aria-pressed', String(option === chosen));
  }
  return true;
}

/** A settings dialog that closes by its key, by a press beside it, and once it is saved. */
export function startSettingsDialog(name: string, { draw, save }: { draw: () => void; save: () => void }): void {
  const dialog = $<HTMLDialogElement>(`#${name}TableSettingsDialog`);
  if (!dialog) return;
  const key = `${name[0]?.toUpperCase()}${name.slice(1)}TableSettings`;
  onClick(`#open${key}`, () => {
    draw();
    dialog.showModal();
  });
  onClick(`#close${key}`, () => dialog.close());
  dialog.addEventListener('click', ({ target }) => {
    if (target === dialog) dialog.close();
  });
  onSubmit(`#${name}TableSettingsForm`, () => {
    try {
      save();
      dialog.close();
      services.notice('显示设置已保存');
    } catch (error) {
      showFailure(error);
    }
  });
}
