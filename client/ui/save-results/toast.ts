import { html, setHtml } from '../../core/dom';
import { lastOpenDialog } from '../dialogs/open-dialogs';
import { prefersReducedMotion } from '../motion/preference';
import type { ResultKind } from '../services';
import { oneLine, tidyLines, withoutFinalMarks } from './words';

export type ResultSource = Element | string | null;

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
const icons: Record<string, string> = { success: '✓', pending: '…' };
const repeatTime = 1000;

/** The page's other toasts, which this one speaks for. */
export const pageToasts = '#notice, #authNotice, #nativeNotification';

interface Shown {
  key: string;
  kind: string;
  source: ResultSource;
  saveAction: number;
  at: number;
}

let toast: HTMLElement | null = null;
let hideTimer: ReturnType<typeof setTimeout> | undefined;
let ring: Animation | undefined;
let last: Shown | null = null;
let saveAction = 0;
let armed = false;

/** Tells apart what is said before and after the user's newest attempt to save. */
export const currentSaveAction = (): number => saveAction;

/** Since the user pressed a save button, nothing has been shown yet. */
export const awaitsOutcome = (): boolean => armed;

export function beginSaveAction(): void {
  saveAction += 1;
  armed = true;
}

export const isInResultToast = (node: Node | null): boolean => toast?.contains(node) === true;

function buildToast(): HTMLElement {
  const element = document.createElement('div');
  element.id = 'saveResultNotice';
  element.className = 'ui-toast hidden';
  element.hidden = true;
  element.setAttribute('aria-atomic', 'true');
  setHtml(
    element,
    html`<span class="ui-toast-icon" aria-hidden="true"></span>
      <span class="ui-toast-copy"><span class="ui-toast-message" id="saveResultNoticeMessage"></span></span>
      <button class="ui-toast-close" id="saveResultNoticeClose" type="button" aria-label="关闭提示">
        <svg class="ui-toast-time-ring" viewBox="0 0 40 40" aria-hidden="true">
          <circle cx="20" cy="20" r="17" pathLength="1" />
        </svg>
        <span aria-hidden="true">×</span>
      </button>`,
  );
  element.querySelector('#saveResultNoticeClose')?.addEventListener('click', dismiss);
  document.body.append(element);
  return element;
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

export function showResult(message: unknown, kind = 'success', source: ResultSource = null): boolean {
  const text = oneLine(message);
  if (!text) return false;
  toast ??= buildToast();
  const shown = { key: withoutFinalMarks(text), kind, source, saveAction, at: Date.now() };
  if (isRepeat(shown)) {
    placeToast(source);
    return false;
  }
  last = shown;
  armed = false;
  const calm = kind === 'success' || kind === 'info';
  toast.setAttribute('role', ['error', 'warning', 'pending'].includes(kind) ? 'alert' : 'status');
  toast.setAttribute('aria-live', calm ? 'polite' : 'assertive');
  toast.dataset.state = kind;
  toast.classList.toggle('error', kind === 'error');
  toast.classList.remove('hidden');
  toast.hidden = false;
  toast.querySelector('.ui-toast-message')?.replaceChildren(tidyLines(message));
  toast.querySelector('.ui-toast-icon')?.replaceChildren(icons[kind] ?? '!');
  placeToast(source);
  runOut(toast, durationOf(kind));
  return true;
}

/** The ring runs as an animation, so that nothing has to wake the page until the time is over. */
function runOut(element: HTMLElement, duration: number): void {
  clearTimeout(hideTimer);
  hideTimer = setTimeout(dismiss, duration);
  ring?.cancel();
  ring = element.querySelector('circle')?.animate([{ strokeDashoffset: 0 }, { strokeDashoffset: 1 }], {
    duration,
    easing: prefersReducedMotion() ? `steps(${duration / 1000})` : 'linear',
    fill: 'forwards',
  });
}

export function dismiss(): void {
  clearTimeout(hideTimer);
  ring?.cancel();
  if (!toast) return;
  toast.hidden = true;
  toast.classList.add('hidden');
}

/** Into the dialog that it belongs to, so that it stands above it, at the height of the page's own toast. */
export function placeToast(source: ResultSource): void {
  if (!toast || toast.hidden) return;
  const element = source instanceof Element ? source : null;
  const host = element?.closest<HTMLDialogElement>('dialog[open]') ?? lastOpenDialog() ?? document.body;
  if (toast.parentElement !== host) host.append(toast);
  const reference = element?.matches(pageToasts) ? element : document.querySelector('#notice');
  const top = reference ? getComputedStyle(reference).top : 'auto';
  if (top !== 'auto') toast.style.top = top;
}
