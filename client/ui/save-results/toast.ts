import { answeredPlace } from '../answers';
import { lastOpenDialog } from '../dialogs/open-dialogs';
import { placeOf } from '../pressed-control';
import type { ResultKind } from '../services';
import { currentSaveAction, outcomeTold } from './attempts';
import { moveToFreePlace } from './free-place';
import { type News, ResultToast } from './result-toast';
import { oneLine, type Weight, weightOf, withoutFinalMarks } from './words';

type ResultSource = Element | string | null;

export const durations: Readonly<Record<ResultKind, number>> = Object.freeze({
  success: 6000,
  info: 6000,
  warning: 10000,
  pending: 10000,
  error: 10000,
});
const durationOf = (kind: string): number => {
  const known: Readonly<Record<string, number | undefined>> = durations;
  return known[kind] ?? 10000;
};
const repeatTime = 1000;

/** The page's other toasts, which this one speaks for. */
export const pageToasts = '#notice, #authNotice, #nativeNotification';
const isPageToast = (element: Element): boolean => element.matches(pageToasts);

interface Shown extends News {
  source: ResultSource;
  saveAction: number;
  at: number;
}

const toasts: ResultToast[] = [];
let last: Shown | null = null;

export const isInResultToast = (node: Node | null): boolean => toasts.some(({ element }) => element.contains(node));

/**
 * News takes the place of what the same line said before, of news of its own weight, and of what matters least. It never
 * covers what weighs more, nor a save that worked.
 */
function toastFor({ line, weight }: News): ResultToast {
  return (
    toasts.find(({ news }) => news && line && news.line === line) ??
    toasts.find(({ news }) => news?.weight === weight) ??
    toasts.find(({ news }) => !news || news.weight === 'news') ??
    buildToast()
  );
}

function buildToast(): ResultToast {
  const toast = new ResultToast(`saveResultNotice${toasts.length || ''}`);
  toasts.push(toast);
  return toast;
}

function isRepeat(shown: Shown): boolean {
  return (
    last !== null &&
    last.saveAction === shown.saveAction &&
    last.key === shown.key &&
    last.kind === shown.kind &&
    last.source !== shown.source &&
    shown.at - last.at < repeatTime
  );
}

/** The form or dialog that something is wrong with; nothing where nobody can know. */
function placeOfComplaint(message: unknown, kind: string, source: ResultSource): Element | null {
  if ((kind !== 'error' && kind !== 'warning') || !(source instanceof Element)) return null;
  const answered = answeredPlace(source, String(message));
  if (answered !== undefined) return answered;
  return isPageToast(source) ? null : placeOf(source);
}

export function showResult(message: unknown, kind = 'success', source: ResultSource = null): boolean {
  const text = oneLine(message);
  if (!text) return false;
  const news: News = {
    key: withoutFinalMarks(text),
    kind,
    weight: weightOf(text, kind),
    line: source instanceof Element && !isPageToast(source) ? source : null,
    place: placeOfComplaint(message, kind, source),
  };
  const shown = { ...news, source, saveAction: currentSaveAction(), at: Date.now() };
  if (isRepeat(shown)) {
    placeToasts(source);
    return false;
  }
  last = shown;
  outcomeTold();
  const toast = toastFor(news);
  toast.show(news, message, durationOf(kind));
  place(toast, source);
  return true;
}

/** Takes back one message, or all that are on show. */
export function dismiss(message?: string): void {
  const key = message && withoutFinalMarks(oneLine(message));
  for (const toast of toasts) if (!key || toast.news?.key === key) toast.hide();
}

/** Takes back what was wrong in a place, once that is no longer true. */
export function dismissComplaints(isOutdated: (place: Element, weight: Weight) => boolean): void {
  for (const toast of toasts) {
    if (toast.news?.place && isOutdated(toast.news.place, toast.news.weight)) toast.hide();
  }
}

/** Into the dialog that it belongs to, so that it stands above it, and where it covers nothing that is needed. */
function place({ element }: ResultToast, source: ResultSource): void {
  const origin = source instanceof Element ? source : null;
  const host = origin?.closest<HTMLDialogElement>('dialog[open]') ?? lastOpenDialog() ?? document.body;
  if (element.parentElement !== host) host.append(element);
  const reference = origin && isPageToast(origin) ? origin : document.querySelector('#notice');
  const top = reference ? getComputedStyle(reference).top : 'auto';
  moveToFreePlace(element, top === 'auto' ? '' : top);
}

export function placeToasts(source: ResultSource): void {
  for (const toast of toasts) if (toast.news) place(toast, source);
}

/** After dialogs may have opened or closed. */
export function followDialogs(): void {
  // Looking for dialogs goes through the whole page, and most changes find no toast on show.
  if (!toasts.some(({ news }) => news)) return;
  const host = lastOpenDialog() ?? document.body;
  for (const toast of toasts) if (toast.news && toast.element.parentElement !== host) place(toast, null);
}
