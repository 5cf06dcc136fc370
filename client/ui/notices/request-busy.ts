import { provide } from '../../core/services';
import { takeEvent } from '../../core/taken-event';
import { strikesAnotherDialog } from '../dialogs/double-click';
import { followPage } from '../page-observer';
import { placeOf, presentPress, press, resume, serve } from '../pressed-control';
import type { RequestBusyHandle } from '../services';

const buttons = 'button, .button, [role="button"], input[type="submit"], input[type="button"], input[type="image"]';
const submitControls = 'button:not([type]), button[type="submit"], input[type="submit"], input[type="image"]';
/** Its second press closes what the first one opened, also while that is still being read. */
const folds = '[aria-expanded]';
/**
 * Keys that serve the next customer while the last one's work still runs, and those that only lead to another page: no
 * request makes them wait.
 */
const neverWaits = '[data-never-waits] *, [role="tab"]';
/** Their own screens say how their work stands. */
const saysItself = '[data-ui-no-request-state]';
const busyMark = 'data-ui-request-busy';
const nothingToEnd: RequestBusyHandle = { end: () => undefined };

/** What a control was pressed for and still runs. The marks are for the eye; this decides. */
interface Work {
  readonly form: HTMLFormElement | null;
  requests: number;
}
const works = new Map<Element, Work>();
const busyForms = new Set<Element>();

const isBusy = (element: Element | null): boolean => element !== null && (works.has(element) || busyForms.has(element));

const isUsable = (control: Element | null): control is Element =>
  control !== null && !control.matches(':disabled, [aria-disabled="true"]');

function drawMarks(element: Element | null): void {
  if (!element) return;
  const busy = isBusy(element);
  if (!(element instanceof HTMLFormElement)) element.classList.toggle('is-request-busy', busy);
  for (const name of [busyMark, 'aria-busy']) {
    if (busy) element.setAttribute(name, 'true');
    else element.removeAttribute(name);
  }
}

function beginRequest(): RequestBusyHandle {
  const cause = presentPress();
  if (!cause) return nothingToEnd;
  const work = beginWork(cause.control);
  let ended = false;
  const end = (): void => {
    if (ended) return;
    ended = true;
    serve(cause);
    if (work) endRequest(cause.control, work);
  };
  return { end };
}

function beginWork(control: Element): Work | null {
  // A key that has gone with its dialog would be found dead by the next question.
  if (!isUsable(control) || control.matches(`${folds}, ${neverWaits}, ${saysItself}`) || !control.checkVisibility())
    return null;
  const work = works.get(control) ?? { form: control.closest('form'), requests: 0 };
  work.requests += 1;
  works.set(control, work);
  if (work.form) busyForms.add(work.form);
  drawMarks(control);
  drawMarks(work.form);
  return work;
}

function endRequest(control: Element, work: Work): void {
  work.requests -= 1;
  if (work.requests === 0) free(control, work);
}

function free(control: Element, work: Work): void {
  if (works.get(control) !== work) return;
  works.delete(control);
  if (work.form) busyForms.delete(work.form);
  drawMarks(control);
  drawMarks(work.form);
}

/** What a dialog shows next has nothing to do with what was begun in it before. */
function freeControlsIn(dialog: EventTarget | null): void {
  if (!(dialog instanceof HTMLDialogElement)) return;
  for (const [control, work] of works) if (dialog.contains(control)) free(control, work);
}

export function startRequestBusy(): void {
  document.addEventListener(
    'click',
    (event) => {
      const control = event.target instanceof Element ? event.target.closest(buttons) : null;
      if (strikesAnotherDialog(event) || isBusy(control)) takeEvent(event);
      else if (isUsable(control)) press(control);
    },
    true,
  );
  document.addEventListener(
    'submit',
    (event) => {
      const form = event.target instanceof HTMLFormElement ? event.target : null;
      const submitter = event.submitter ?? form?.querySelector(submitControls) ?? null;
      if (isBusy(form) || isBusy(submitter)) takeEvent(event);
      else if (isUsable(submitter)) press(submitter);
    },
    true,
  );
  document.addEventListener(
    'keydown',
    ({ key, target }) => {
      if (key === 'Enter' && target instanceof HTMLInputElement) serve({ control: target, place: placeOf(target) });
    },
    true,
  );
  document.addEventListener('close', ({ target }) => freeControlsIn(target), true);
  followPage(
    (changes) => {
      for (const element of changes.withAttribute([busyMark])) {
        // A screen that was put back as it stood has brought marks of requests that have ended since.
        if (element.hasAttribute(busyMark) !== isBusy(element)) drawMarks(element);
      }
    },
    [busyMark],
  );
  window.VarnoRequestState = { beginRequest };
  provide({ releasePressedControl: () => resume(null) });
}
