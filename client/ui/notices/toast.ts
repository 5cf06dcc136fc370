import { connectionErrorText } from '../../core/connection-errors';
import { $, whenParsed } from '../../core/dom';
import { hasPhoneShell, isAndroidApp } from '../../core/host/mode';
import { editorDialog } from '../../core/navigation/product-editor';
import { type NoticeOptions, provide, services } from '../../core/services';
import { state } from '../../core/state';
import { noteAnswer } from '../answers';
import { lastOpenDialog, openDialogs } from '../dialogs/open-dialogs';
import { prefersReducedMotion } from '../motion/preference';
import { updatedProduct } from './product-update';

const icons: Record<string, string> = { error: '!', success: '✓', cancel: '–', info: 'i', warning: '!' };
const saveFailurePrefix = /^(?:商品保存失败|保存失败|保存未完成|未保存)[：:]\s*/;
const exitTime = 240;

interface ToastState {
  exitTimer?: ReturnType<typeof setTimeout>;
  /** When the toast goes, in milliseconds; 0 without one. */
  deadline: number;
  /** Runs out around the close button. */
  ring?: Animation;
  /** Where the toast stands while no dialog is open. */
  home?: Element | null;
}

let own: ToastState = { deadline: 0 };

/** How the toast may move; empty when it may not. */
function noticeMotionMode(): string {
  const root = document.documentElement;
  const still = root.dataset.varnoMotionPaused === 'true' || prefersReducedMotion();
  return hasPhoneShell() && !still ? (root.dataset.varnoMotion ?? '') : '';
}

const motionIsOn = (): boolean => ['standard', 'lite'].includes(noticeMotionMode());

function hostDialog(): HTMLDialogElement | null {
  const focused = isAndroidApp() ? openDialogs().findLast((dialog) => dialog.contains(document.activeElement)) : null;
  return focused ?? lastOpenDialog();
}

/** What the editor's status box says, without its close button. */
function statusText(box: Element): string {
  const texts = [...box.childNodes].filter((node) => !(node instanceof Element && node.id === 'posEditorStatusClose'));
  return texts.map((node) => node.textContent).join('');
}

const openEditorsBox = (): HTMLElement | null => (editorDialog()?.open ? $('#posEditorStatus') : null);

/** The editor itself has said so already: then it is about the product on screen. */
const isSaidIn = (box: Element, message: string): boolean =>
  connectionErrorText(statusText(box)).includes(connectionErrorText(message).replace(saveFailurePrefix, ''));

/** Writes an error into the open product editor; answers whether that was all there was to do. */
function tellProductEditor(box: HTMLElement, message: string, isSaid: boolean, host: Element | null): boolean {
  if (!isAndroidApp()) {
    if (!isSaid) writeStatus(box, message);
    return false;
  }
  if (host !== editorDialog()) return false;
  // Writing it anew starts the box's own time again, also when the text stays.
  if (isSaid) showFailure(box, connectionErrorText(statusText(box)));
  else writeStatus(box, connectionErrorText(message));
  hideNotice();
  box.classList.remove('hidden');
  return true;
}

/** The box goes by the mark: an error is one whatever its words are. */
function showFailure(box: HTMLElement, text: string): void {
  box.dataset.failure = text.trim();
  box.textContent = text;
}

function writeStatus(box: HTMLElement, text: string): void {
  noteAnswer(box, text);
  showFailure(box, text);
}

function stopTimers(): void {
  if (state.noticeTimer !== null) clearTimeout(state.noticeTimer);
  clearTimeout(own.exitTimer);
  state.noticeTimer = null;
}

function moveInto(toast: Element, host: Element | null): void {
  own.home ??= toast.parentElement;
  const parent = host ?? own.home;
  if (parent && toast.parentElement !== parent) parent.append(toast);
}

function notice(message: string, isError = false, { showCountdown = false, tone }: NoticeOptions = {}): void {
  const host = hostDialog();
  const box = isError ? openEditorsBox() : null;
  const isSaid = box !== null && isSaidIn(box, String(message));
  if (box && tellProductEditor(box, String(message), isSaid, host)) return;
  const toast = $('#notice');
  if (!toast) return;
  stopTimers();
  const shownTone = tone ?? (isError ? 'error' : 'success');
  toast.dataset.showCountdown = String(showCountdown);
  delete toast.dataset.noticeMotion;
  toast.dataset.state = shownTone;
  moveInto(toast, host);
  const text = isError ? connectionErrorText(message) : String(message);
  noteAnswer(toast, text, isSaid ? box : null);
  ($('#noticeMessage') ?? toast).textContent = text;
  toast.setAttribute('role', isError ? 'alert' : 'status');
  toast.setAttribute('aria-live', isError ? 'assertive' : 'polite');
  toast.classList.toggle('error', shownTone === 'error');
  toast.classList.remove('hidden');
  $('#noticeIcon')?.replaceChildren(icons[shownTone] ?? 'i');
  if (motionIsOn()) {
    // Reading a measure makes the browser take note of the removed mark, so the same animation starts again.
    toast.getBoundingClientRect();
    toast.dataset.noticeMotion = 'enter';
  }
  const duration = isAndroidApp() ? 8000 : 5000;
  own.deadline = Date.now() + duration;
  runRing(duration);
  updateNoticeCountdown();
}

/** On the phone the ring around the close button empties as the time runs out. */
function runRing(duration: number): void {
  own.ring?.cancel();
  const ring = $<SVGCircleElement>('#noticeCloseProgress');
  if (!isAndroidApp() || typeof ring?.animate !== 'function') return;
  own.ring = ring.animate([{ strokeDashoffset: '0' }, { strokeDashoffset: '100' }], {
    duration,
    easing: noticeMotionMode() ? 'linear' : `steps(${duration / 1000})`,
    fill: 'forwards',
  });
}

function updateNoticeCountdown(): void {
  const remaining = own.deadline - Date.now();
  if (!(remaining > 0)) {
    hideNotice({ animate: true });
    return;
  }
  $('#noticeCountdown')?.replaceChildren(`${Math.ceil(remaining / 1000)} 秒后关闭`);
  state.noticeTimer = setTimeout(updateNoticeCountdown, Math.min(1000, remaining));
}

function hideNotice({ animate = false }: { animate?: boolean } = {}): void {
  stopTimers();
  own.deadline = 0;
  own.ring?.cancel();
  $('#noticeCountdown')?.replaceChildren();
  const toast = $('#notice');
  if (!toast) return;
  const finish = (): void => {
    toast.classList.add('hidden');
    delete toast.dataset.noticeMotion;
  };
  if (!animate || toast.classList.contains('hidden') || !motionIsOn()) {
    finish();
    return;
  }
  toast.dataset.noticeMotion = 'exit';
  own.exitTimer = setTimeout(finish, exitTime);
}

export function startToast(): void {
  own = { deadline: 0 };
  provide({ notice, hideNotice });
  window.lumatraNotice = notice;
  whenParsed(() => $('#noticeClose')?.addEventListener('click', () => hideNotice({ animate: true })));
}

/**
 * From now on the page's own notices go through here: the bare barcode of a product changed on another device becomes a
 * notice that names the product, and messages may have several lines.
 */
export function startProductUpdateNotices(): void {
  const plainNotice = services.notice;
  provide({
    notice: (message, isError = false, options = {}) => {
      const barcode = isError ? undefined : updatedProduct(String(message));
      if (barcode) {
        void services.noticeRemoteProductUpdate(barcode);
        return;
      }
      plainNotice(message, isError, options);
      const text = $('#noticeMessage');
      if (text) text.style.whiteSpace = 'pre-line';
    },
  });
}
