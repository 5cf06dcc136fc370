import type { RequestBusyHandle } from '../services';

const buttons = 'button, .button, [role="button"], input[type="submit"], input[type="button"], input[type="image"]';
const submitControls = 'button:not([type]), button[type="submit"], input[type="submit"], input[type="image"]';
const nothingToEnd: RequestBusyHandle = { end: () => undefined };

const requests = new WeakMap<Element, number>();
let activated: Element | null = null;
let activation = 0;

const isBusy = (element: Element | null): boolean => element?.getAttribute('data-ui-request-busy') === 'true';

const isUsable = (control: Element | null): control is Element =>
  control !== null && !control.matches(':disabled, [aria-disabled="true"]');

function mark(control: Element, form: Element | null, busy: boolean): void {
  control.classList.toggle('is-request-busy', busy);
  for (const [element, name] of [
    [control, 'data-ui-request-busy'],
    [control, 'aria-busy'],
    [form, 'data-ui-request-busy'],
    [form, 'aria-busy'],
  ] as const) {
    if (busy) element?.setAttribute(name, 'true');
    else element?.removeAttribute(name);
  }
}

/** Remembered for the rest of this event turn: requests begun in it are the control's. */
function remember(control: Element): void {
  activated = control;
  activation += 1;
  const own = activation;
  setTimeout(() => {
    if (activation === own) activated = null;
  });
}

function refuse(event: Event): void {
  event.preventDefault();
  event.stopPropagation();
}

function beginRequest(): RequestBusyHandle {
  const control = activated;
  if (!isUsable(control)) return nothingToEnd;
  const form = control.closest('form');
  requests.set(control, (requests.get(control) ?? 0) + 1);
  mark(control, form, true);
  let ended = false;
  const end = (): void => {
    if (ended) return;
    ended = true;
    const left = (requests.get(control) ?? 1) - 1;
    if (left > 0) {
      requests.set(control, left);
      return;
    }
    requests.delete(control);
    mark(control, form, false);
  };
  return { end };
}

export function startRequestBusy(): void {
  document.addEventListener(
    'click',
    (event) => {
      const control = event.target instanceof Element ? event.target.closest(buttons) : null;
      if (isBusy(control)) refuse(event);
      else if (isUsable(control)) remember(control);
    },
    true,
  );
  document.addEventListener(
    'submit',
    (event) => {
      const form = event.target instanceof HTMLFormElement ? event.target : null;
      const submitter = event.submitter ?? form?.querySelector(submitControls) ?? null;
      if (isBusy(form) || isBusy(submitter)) refuse(event);
      else if (isUsable(submitter)) remember(submitter);
    },
    true,
  );
  window.VarnoRequestState = { beginRequest };
}
