import { errorMessage } from '../../core/requests/error';
import { setWorking } from '../../ui/working-button';

/** The panel that a button stands in. */
export interface TeamButtonPlace {
  /** False once the panel was taken away or belongs to another account or store: nothing answers any more. */
  isLive(): boolean;
  /** Into the panel's line for messages. */
  tell(text: string): void;
}

export type TeamButtonKind = 'main' | 'plain' | 'bare' | 'danger';

const looks: Readonly<Record<TeamButtonKind, string>> = {
  main: 'key main',
  plain: 'key',
  bare: 'key bare',
  danger: 'key team-danger',
};

/** Can't be pressed again while its action runs, and says why the action failed. */
export function createTeamButton(
  label: string,
  action: () => unknown,
  place: TeamButtonPlace,
  kind: TeamButtonKind = 'plain',
): HTMLButtonElement {
  const button = document.createElement('button');
  button.type = 'button';
  button.className = `${looks[kind]} team-button`;
  button.dataset.label = label;
  button.textContent = label;
  button.addEventListener('click', async () => {
    if (button.disabled || !place.isLive()) return;
    setWorking(button, true);
    try {
      await action();
    } catch (error) {
      if (place.isLive()) place.tell(errorMessage(error) || '没有完成，请重试。');
    } finally {
      setWorking(button, false);
    }
  });
  return button;
}
