import { html, setHtml } from '../../core/dom';
import type { TeamCheck } from '../fields/field';

/** Whatever a refusal can name: a field, or boxes that belong together. */
export interface FormPart {
  readonly element: HTMLElement;
  show(problem: string): void;
}

/** Boxes that answer one question together, with a line for what is wrong with the answer. */
export interface CheckGroup extends FormPart {
  /** The values of those that are ticked, in their order. */
  ticked(): string[];
}

export function createCheckGroup(name: string, title: string, checks: readonly TeamCheck[], note = ''): CheckGroup {
  const element = document.createElement('fieldset');
  element.className = 'team-check-group';
  element.dataset.field = name;
  setHtml(
    element,
    html`<legend>${title}</legend>${note && html`<p class="note">${note}</p>`}<div></div>
      <span class="sub bad team-field-error" role="alert" data-about-field></span>`,
  );
  element.querySelector('div')?.append(...checks.map((check) => check.element));
  const show = (problem: string): void => {
    const line = element.querySelector('.team-field-error');
    if (line) line.textContent = problem;
  };
  element.addEventListener('change', () => show(''));
  return {
    element,
    show,
    ticked: () => checks.filter(({ control }) => control.checked).map(({ control }) => control.value),
  };
}
