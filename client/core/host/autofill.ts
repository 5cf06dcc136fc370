import { addedElements } from '../../ui/added-elements';

/**
 * Product names, prices and till amounts are no personal data: browsers and password managers must not offer to fill
 * them in, nor save what is typed. The treatment only sets attributes, so it may be repeated.
 */

type FormField = HTMLInputElement | HTMLTextAreaElement | HTMLSelectElement;

/** Inputs that take no typed text. */
const ignoredTypes = new Set(['button', 'submit', 'reset', 'image', 'checkbox', 'radio', 'file', 'hidden']);
const formFields = 'input, textarea, select';
const formsAndFields = `form, ${formFields}`;
/** A field that says itself how it is typed, such as a code in capitals, keeps its own hints. */
const textEntries =
  'textarea, input:not([type]), input:is([type="text"], [type="search"], [type="password"], [type="tel"], [type="url"], [type="email"])';
/** Browsers honour `autocomplete="off"` only here and there; fields outside keep the hint that their markup gives. */
const strictContainer = '[data-autofill-off]';

function isFormField(element: Element): element is FormField {
  return element.matches(formFields);
}

export function disableBrowserAutofillField(element: Element | null | undefined): void {
  if (!element || !isFormField(element)) return;
  if (element instanceof HTMLInputElement) {
    const type = (element.getAttribute('type') || 'text').toLowerCase();
    if (ignoredTypes.has(type)) return;
  }
  if (element.closest(strictContainer)) element.setAttribute('autocomplete', 'off');
  else element.setAttribute('data-bwignore', 'true');
  element.setAttribute('data-form-type', 'other');
  element.setAttribute('data-lpignore', 'true');
  element.setAttribute('data-1p-ignore', 'true');
  if (!element.matches(textEntries)) return;
  // One with a list of its own to complete from says so itself.
  if (!element.hasAttribute('aria-autocomplete')) element.setAttribute('aria-autocomplete', 'none');
  if (!element.hasAttribute('autocapitalize')) {
    element.setAttribute('autocorrect', 'off');
    element.setAttribute('autocapitalize', 'off');
    element.setAttribute('spellcheck', 'false');
  }
}

function treat(element: Element): void {
  if (element instanceof HTMLFormElement) {
    element.setAttribute('autocomplete', 'off');
    element.setAttribute('data-form-type', 'other');
  } else disableBrowserAutofillField(element);
}

export function disableBrowserAutofill(root: Document | Element = document): void {
  if (root instanceof Element) disableBrowserAutofillField(root);
  for (const element of root.querySelectorAll(formsAndFields)) treat(element);
}

/** Treats every field of the page, now and later, at the latest when it gets the focus. */
export function keepAutofillOff(): void {
  document.addEventListener(
    'focusin',
    (event) => {
      if (event.target instanceof Element) disableBrowserAutofillField(event.target);
    },
    true,
  );
}

export function watchForFields(): void {
  disableBrowserAutofill();
  new MutationObserver((changes) => {
    for (const element of addedElements(changes, formsAndFields)) treat(element);
  }).observe(document.body, { childList: true, subtree: true });
}
