import { followPage, type PageChanges } from '../page-observer';
import {
  awaitsOutcome,
  beginSaveAction,
  currentSaveAction,
  isInResultToast,
  pageToasts,
  placeToast,
  showResult,
} from './toast';
import { classifyOutcome, isInProgress, namesSaving, oneLine, shortSuccess, tellsOfSave, tidyLines } from './words';

const statusLines = '[role="status"], [role="alert"]';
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

function messageOf(line: Element): string {
  const copy = line.cloneNode(true);
  if (copy instanceof Element) for (const part of copy.querySelectorAll(notTheMessage)) part.remove();
  return oneLine(copy.textContent);
}

/** Outside an attempt to save only outcomes of saves are news; right after one, any outcome is. */
function readStatusLine(line: Element, promotionPending: boolean): void {
  if (isInResultToast(line) || line.closest(pageToasts)) return;
  const text = messageOf(line);
  if (!text || isInProgress(text)) return;
  const kind = classifyOutcome(text, line.matches('.error, [role="alert"]') ? 'error' : '');
  if (!kind || !(tellsOfSave(text) || awaitsOutcome())) return;
  const ofPromotion = line.closest(promotionArea) !== null || text.includes('活动');
  if (kind === 'success' && promotionPending && ofPromotion) return;
  const shown = kind === 'success' ? shortSuccess(text) : text;
  const key = `${currentSaveAction()}|${kind}|${shown}`;
  if (told.get(line) === key || !isShown(line)) return;
  told.set(line, key);
  showResult(shown, kind, line);
}

export interface PageWatch {
  /** A promotion rule that was written still waits for its result. */
  promotionPending(): boolean;
  saveActionBegan(): void;
  /** After every batch of changes. */
  pageChanged(): void;
}

export function watchOutcomes(watch: PageWatch): void {
  listenForSaves(watch);
  followPage((changes) => {
    watch.pageChanged();
    for (const pageToast of changedToasts(changes)) takeOver(pageToast);
    for (const line of changedLines(changes)) readStatusLine(line, watch.promotionPending());
    if (changes.records.some(mayMoveToast)) placeToast(null);
    for (const element of changes.withAttribute(['style'])) if (element.matches(pageToasts)) placeToast(element);
  }, watchedAttributes);
  for (const pageToast of document.querySelectorAll<HTMLElement>(pageToasts)) takeOver(pageToast);
}

function changedToasts(changes: PageChanges): Set<HTMLElement> {
  const toasts = new Set(changes.added(pageToasts));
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

function listenForSaves(watch: PageWatch): void {
  const begin = (): void => {
    beginSaveAction();
    told = new WeakMap();
    watch.saveActionBegan();
  };
  const saves = (button: Element | null): boolean => {
    if (!button || isInResultToast(button)) return false;
    return namesSaving(oneLine(button.textContent) || (button instanceof HTMLInputElement ? button.value : ''));
  };
  document.addEventListener(
    'click',
    ({ target }) => {
      if (target instanceof Element && saves(target.closest(buttons))) begin();
    },
    true,
  );
  document.addEventListener(
    'submit',
    ({ target }) => {
      if (target instanceof HTMLFormElement && [...target.querySelectorAll(buttons)].some(saves)) begin();
    },
    true,
  );
}
