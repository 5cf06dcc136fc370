import { followPage, type PageChanges } from '../page-observer';
import { placeOf } from '../pressed-control';
import { textWithout } from '../text-without';
import { awaitsOutcome, beginSaveAction, currentSaveAction, dialogClosed, keyPressed } from './attempts';
import { dismissComplaints, followDialogs, isInResultToast, pageToasts, placeToasts, showResult } from './toast';
import { classifyOutcome, isNoNews, namesSaving, oneLine, shortSuccess, tellsOfSave, tidyLines } from './words';

/** What stands beside a field is about what was typed there, not about the outcome of anything. */
const statusLines = ':is([role="status"], [role="alert"]):not([data-about-field])';
const notTheMessage = 'button, summary, select, [aria-hidden="true"]';
const promotionArea = '#promotionEditorHost, #promotionStatus';
const buttons = 'button, .button, [role="button"], input[type="submit"], input[type="button"]';
const toastMessages = '#authNotice, #noticeMessage, .ui-toast-message, [data-native-notice-message]';
const stateMarks = ['class', 'hidden', 'data-state'];
const watchedAttributes = [...stateMarks, 'style', 'open'];

const isHidden = (element: HTMLElement): boolean =>
  element.hasAttribute('hidden') || element.classList.contains('hidden') || element.style.display === 'none';

/** The last thing that each line told, so that it tells it once for each attempt to save. */
let told = new WeakMap<Element, string>();

/** Shows what a toast of the page says in the one result toast, which has the time that the outcome deserves. */
export function takeOver(pageToast: HTMLElement): void {
  if (!pageToast.isConnected) return;
  if (isHidden(pageToast)) {
    delete pageToast.dataset.saveResultMirrored;
    return;
  }
  const message = pageToast.id === 'authNotice' ? pageToast : pageToast.querySelector(toastMessages);
  const text = tidyLines(message?.textContent);
  if (!text) return;
  const hint = toneOf(pageToast);
  pageToast.dataset.saveResultMirrored = 'true';
  showResult(text, classifyOutcome(text, hint) ?? hint, pageToast);
}

function toneOf(pageToast: HTMLElement): 'error' | 'warning' | 'success' {
  const { state } = pageToast.dataset;
  if (state === 'error' || pageToast.matches('.error, [role="alert"]')) return 'error';
  return state === 'warning' ? 'warning' : 'success';
}

function isShown(line: Element): boolean {
  if (!line.isConnected || line.closest('[hidden], .hidden')) return false;
  const { width, height } = line.getBoundingClientRect();
  return width > 0 && height > 0 && getComputedStyle(line).visibility === 'visible';
}

/** Outside an attempt to save only outcomes of saves are news; right after one, any outcome is. */
function readStatusLine(line: Element, promotionPending: boolean): void {
  if (isInResultToast(line) || line.closest(pageToasts)) return;
  const text = oneLine(textWithout(line, notTheMessage));
  if (!text || isNoNews(text)) return;
  const kind = classifyOutcome(text, line.matches('.error, [role="alert"]') ? 'error' : '');
  if (!kind || !(tellsOfSave(text) || awaitsOutcome(line))) return;
  const ofPromotion = line.closest(promotionArea) !== null || text.includes('活动');
  if (kind === 'success' && promotionPending && ofPromotion) return;
  const shown = kind === 'success' ? shortSuccess(text) : text;
  const key = `${currentSaveAction()}|${kind}|${shown}`;
  if (told.get(line) === key || !isShown(line)) return;
  told.set(line, key);
  showResult(shown, kind, line);
}

interface PageWatch {
  /** A promotion rule that was written still waits for its result. */
  promotionPending(): boolean;
  saveActionBegan(): void;
  /** After every batch of changes. */
  pageChanged(): void;
}

export function watchOutcomes(watch: PageWatch): void {
  listenForPresses(watch);
  document.addEventListener('close', ({ target }) => leaveDialog(target), true);
  followPage((changes) => {
    watch.pageChanged();
    for (const pageToast of changedToasts(changes)) takeOver(pageToast);
    for (const line of changedLines(changes)) readStatusLine(line, watch.promotionPending());
    if (changes.records.some(mayMoveToast)) followDialogs();
    for (const element of changes.withAttribute(['style'])) if (element.matches(pageToasts)) placeToasts(element);
  }, watchedAttributes);
  for (const pageToast of document.querySelectorAll<HTMLElement>(pageToasts)) takeOver(pageToast);
}

/** A toast that only went elsewhere with its dialog has nothing new to say. */
function changedToasts(changes: PageChanges): Set<HTMLElement> {
  const toasts = new Set([...changes.added(pageToasts)].filter(({ dataset }) => !dataset.saveResultMirrored));
  for (const message of changes.around(toastMessages)) {
    const pageToast = message.closest<HTMLElement>(pageToasts);
    if (pageToast) toasts.add(pageToast);
  }
  for (const element of changes.withAttribute(stateMarks)) if (element.matches(pageToasts)) toasts.add(element);
  return toasts;
}

function changedLines(changes: PageChanges): Set<Element> {
  const lines = new Set<Element>([...changes.added(statusLines), ...changes.around(statusLines)]);
  for (const element of changes.withAttribute(watchedAttributes)) {
    const line = element.closest(statusLines);
    if (line) lines.add(line);
  }
  return lines;
}

/** A dialog opened or closed, or content came or went: the toast may belong elsewhere now. */
function mayMoveToast({ type, target, attributeName }: MutationRecord): boolean {
  return (type === 'childList' || attributeName === 'open') && !isInResultToast(target);
}

function leaveDialog(dialog: EventTarget | null): void {
  if (!(dialog instanceof HTMLDialogElement)) return;
  dialogClosed(dialog);
  dismissComplaints((place) => dialog.contains(place));
}

const saves = (key: Element): boolean =>
  namesSaving(oneLine(key.textContent) || (key instanceof HTMLInputElement ? key.value : ''));

function listenForPresses(watch: PageWatch): void {
  /** Who tries again gets another answer; what was wrong before counts no more. */
  const tryAgain = (origin: Element, toSave: boolean): void => {
    const place = placeOf(origin);
    dismissComplaints((complained, weight) => complained === place && (toSave || weight !== 'unsaved'));
    if (!toSave) {
      keyPressed(origin);
      return;
    }
    beginSaveAction(origin);
    told = new WeakMap();
    watch.saveActionBegan();
  };
  document.addEventListener(
    'click',
    ({ target }) => {
      const key = target instanceof Element ? target.closest(buttons) : null;
      if (key && !isInResultToast(key)) tryAgain(key, saves(key));
    },
    true,
  );
  document.addEventListener(
    'submit',
    ({ target }) => {
      if (target instanceof HTMLFormElement) tryAgain(target, [...target.querySelectorAll(buttons)].some(saves));
    },
    true,
  );
}
