/*
 * Puts a show and hide button beside password fields, both those present at the start and those
 * added later. enhanceInput wraps a field once and marks it, and set is the one place that
 * switches the field's type and keeps the button's label, icon and pressed state in step.
 * Resetting a form hides its fields again, and the same functions are offered on the window for
 * other scripts.
 */
import { whenParsed } from '../../core/dom';
import { icon } from '../look/icons';
import { followPage } from '../page-observer';

const passwordInputs = 'input[type="password"]';
/**
 * A shown field has the type text, so reset finds fields by this mark instead of their type.
 */
const enhancedInputs = 'input[data-password-enhanced="1"]';

export function startPasswordVisibility(signal?: AbortSignal): void {
  window.VarnoPasswordVisibility = { enhance, set, reset };
  whenParsed(() => {
    enhance();
    followPage(
      (changes) => {
        for (const input of changes.added(passwordInputs)) if (input instanceof HTMLInputElement) enhanceInput(input);
      },
      [],
      signal,
    );
  });
  document.addEventListener(
    'reset',
    (event) => {
      const form = event.target;
      // The event comes before the form is reset; the timeout waits until its handling is over.
      if (form instanceof Element) setTimeout(() => reset(form));
    },
    { capture: true, signal },
  );
}

/**
 * querySelectorAll looks only below the root, so a root that is itself a matching field is added
 * separately.
 */
function within(root: ParentNode, selector: string): HTMLInputElement[] {
  const own = root instanceof HTMLInputElement && root.matches(selector) ? [root] : [];
  return [...own, ...root.querySelectorAll<HTMLInputElement>(selector)];
}

function enhance(root: ParentNode = document): void {
  within(root, passwordInputs).forEach(enhanceInput);
}

function reset(root: ParentNode = document): void {
  for (const input of within(root, enhancedInputs)) set(input, false);
}

function enhanceInput(input: HTMLInputElement): void {
  // Wrapping moves the field, which the page observer can report as newly added; the mark keeps it
  // from being wrapped twice.
  if (input.dataset.passwordEnhanced === '1' || input.dataset.passwordToggle === 'off') return;
  const control = document.createElement('span');
  control.className = 'password-field-control';
  const toggle = document.createElement('button');
  // Inside a form a button submits by default.
  toggle.type = 'button';
  toggle.className = 'password-visibility-toggle';
  toggle.setAttribute('aria-controls', input.id);
  toggle.addEventListener('click', () => set(input, input.type === 'password'));
  // Has to be read before the move, which takes the focus away.
  const isInUse = input === document.activeElement;
  input.before(control);
  control.append(input, toggle);
  // Moved, it would lose the cursor in the middle of a word typed while the page was still loading.
  if (isInUse) input.focus();
  input.dataset.passwordEnhanced = '1';
  set(input, false);
}

function set(input: HTMLInputElement | null | undefined, isShown: boolean): void {
  if (!input) return;
  input.type = isShown ? 'text' : 'password';
  const toggle = input.closest('.password-field-control')?.querySelector('.password-visibility-toggle');
  if (!(toggle instanceof HTMLButtonElement)) return;
  const label = isShown ? '隐藏密码' : '显示密码';
  toggle.setAttribute('aria-pressed', String(isShown));
  toggle.setAttribute('aria-label', label);
  toggle.title = label;
  toggle.innerHTML = icon(isShown ? 'eyeOff' : 'eye');
}
