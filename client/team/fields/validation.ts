import { shopToday } from '../../ui/dates/buenos-aires-time';
import { isComposing } from '../../ui/text-fields/enter-key';
import { fieldProblem } from './field-rules';

export type TeamControl = HTMLInputElement | HTMLSelectElement;

/** The shop's calendar day. */
export interface TeamFieldValidator {
  /** Checks the field now, shows what is wrong and answers it; empty when nothing is. */
  check(): string;
  /** Shows what somebody else found wrong, until the field changes; an empty text takes it back. */
  show(problem: string): void;
}

/**
 * Checks a field by the rules of its name once the user has left it, and from then on while it is typed. Nobody is told
 * that a name is missing before having had a chance to write one. `emptyProblem` takes the place of the name's own rule.
 */
export function attachTeamFieldValidator(
  control: TeamControl,
  errorLine: HTMLElement,
  emptyProblem = '',
): TeamFieldValidator {
  let wasChecked = false;
  const show = (problem: string): void => {
    wasChecked ||= problem !== '';
    errorLine.textContent = problem;
    control.setCustomValidity(problem);
    control.setAttribute('aria-invalid', String(problem !== ''));
  };
  const check = (): string => {
    wasChecked = true;
    const problem =
      emptyProblem && !control.value.trim()
        ? emptyProblem
        : fieldProblem(control.name, control.value, shopToday(), control.validity.badInput);
    show(problem);
    return problem;
  };
  const checkAgain = (event: Event): void => {
    if (wasChecked && !isComposing(event)) check();
  };
  control.addEventListener('blur', check);
  control.addEventListener('change', check);
  control.addEventListener('input', checkAgain);
  control.addEventListener('compositionend', checkAgain);
  return { check, show };
}
