import { isComposing, isEnter } from '../../ui/text-fields/enter-key';

const textInputs = 'input[type="text"]:enabled';

/** Enter leads from one field to the next that is on screen, and from the last to the main key. */
export function goOnWithEnter(area: HTMLElement): void {
  const answer = (event: Event): void => {
    const { target } = event;
    if (!isEnter(event) || !(target instanceof HTMLInputElement) || !target.matches(textInputs)) return;
    event.preventDefault();
    if (isComposing(event) || (event instanceof KeyboardEvent && event.repeat)) return;
    const inputs = [...area.querySelectorAll<HTMLInputElement>(textInputs)].filter((input) => input.checkVisibility());
    const next = inputs[inputs.indexOf(target) + 1];
    if (next) next.focus();
    else area.querySelector<HTMLButtonElement>('.key.main')?.click();
  };
  area.addEventListener('keydown', answer);
  // Many phone keyboards send the line break alone.
  area.addEventListener('beforeinput', answer);
}
