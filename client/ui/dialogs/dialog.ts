/*
 * Asks the user questions in one shared modal dialog and gives each answer as a promise of true or
 * false. A call puts its question in a queue; the first that still matters fills the dialog, and a
 * button, Escape, the backdrop or a call to close settles it before the next gets its turn. The
 * question on show is held in module state, and while it is set new ones only queue.
 */
import { $, html, setHtml, whenParsed } from '../../core/dom';
import { provide } from '../../core/services';
import { type Press, resume, servedPress } from '../pressed-control';
import type { DialogOptions, DialogService, HelpOptions } from '../services';
import { expectNewClick } from './double-click';

interface Question {
  options: DialogOptions;
  /** What led to it. */
  press: Press | null;
  answer(confirmed: boolean): void;
}

const confirmDefaults: DialogOptions = {
  icon: '✓',
  title: '请确认',
  message: '',
  confirmText: '确认',
  cancelText: '取消',
};
const alertDefaults: DialogOptions = {
  icon: '!',
  title: '柏砚提示',
  message: '',
  confirmText: '知道了',
  cancelText: '',
};

const waiting: Question[] = [];
const wired = new WeakSet<HTMLDialogElement>();
let current: Question | null = null;

/**
 * A plain string is taken as the message. Options given as null or undefined fall back to the
 * defaults, but an empty string counts as given, so a cancelText of '' removes the cancel button
 * from a confirmation. Only an empty message is replaced by the default.
 */
function withDefaults(given: DialogOptions | string | undefined, defaults: DialogOptions): DialogOptions {
  const options = typeof given === 'string' ? { message: given } : given;
  const present = Object.entries(options ?? {}).filter(([, value]) => value !== undefined && value !== null);
  const all: DialogOptions = { ...defaults, ...Object.fromEntries(present) };
  return { ...all, message: String(all.message || defaults.message) };
}

function ask(given: DialogOptions | string | undefined, defaults: DialogOptions): Promise<boolean> {
  return new Promise((answer) => {
    // servedPress is read here, while the caller is still running, because the question may be
    // shown and answered much later.
    waiting.push({ options: withDefaults(given, defaults), press: servedPress(), answer });
    showNext();
  });
}

function stillMatters({ isCurrent }: DialogOptions): boolean {
  if (typeof isCurrent !== 'function') return true;
  try {
    return Boolean(isCurrent());
  } catch {
    return false;
  }
}

function showNext(): void {
  if (current) return;
  const next = waiting.shift();
  if (!next) return;
  if (!stillMatters(next.options)) {
    next.answer(false);
    // A dropped question never becomes current, so the queue has to be moved on from here;
    // otherwise those behind it would wait until somebody asks again.
    queueMicrotask(showNext);
    return;
  }
  current = next;
  // The dialog may come up again under the pointer within a double click; this makes the second
  // click count as meant for the question before.
  expectNewClick();
  show(next.options);
}

const part = (name: 'Icon' | 'Title' | 'Message' | 'Cancel' | 'Confirm'): HTMLElement | null =>
  $(`#varnoAction${name}`);
const dialogElement = (): HTMLDialogElement | null => $<HTMLDialogElement>('#varnoActionDialog');

function show(options: DialogOptions): void {
  const dialog = dialogElement() ?? buildDialog();
  wire(dialog);
  // replaceChildren turns strings into text nodes, so markup in a title or message shows as plain
  // characters.
  part('Icon')?.replaceChildren(options.icon ?? '');
  part('Title')?.replaceChildren(options.title ?? '');
  part('Message')?.replaceChildren(options.message ?? '');
  part('Cancel')?.replaceChildren(options.cancelText ?? '');
  part('Confirm')?.replaceChildren(options.confirmText ?? '');
  const cancel = part('Cancel');
  if (cancel) cancel.hidden = !options.cancelText;
  dialog.returnValue = '';
  if (!dialog.open) {
    // Toasts go into the last open dialog of the page: let that be the topmost one.
    document.body.append(dialog);
    dialog.showModal();
  }
  // focusCancel counts only if there is a cancel button to see; otherwise the focus goes to the
  // confirm button.
  const focused = options.focusCancel && options.cancelText ? cancel : part('Confirm');
  focused?.focus({ preventScroll: true });
}

function answerCurrent(confirmed: boolean): void {
  const answered = current;
  if (!answered) return;
  // Has to be null before the dialog closes and the answer goes out: a further call then returns
  // at once and cannot settle the question twice.
  current = null;
  const dialog = dialogElement();
  if (dialog) {
    dialog.returnValue = confirmed ? 'confirmed' : 'cancelled';
    if (dialog.open) dialog.close();
  }
  // What follows is still done for whom it was asked, not for a key that is gone.
  resume(answered.press);
  answered.answer(confirmed);
  // The caller goes on first; a question that follows from the answer queues behind those that already wait.
  queueMicrotask(showNext);
}

function buildDialog(): HTMLDialogElement {
  const dialog = document.createElement('dialog');
  dialog.id = 'varnoActionDialog';
  dialog.className = 'varno-action-dialog';
  dialog.setAttribute('aria-labelledby', 'varnoActionTitle');
  dialog.setAttribute('aria-describedby', 'varnoActionMessage');
  setHtml(
    dialog,
    html`<div class="varno-action-card ask">
      <header>
        <span class="varno-action-icon badge" id="varnoActionIcon" aria-hidden="true">✓</span>
        <div><small>柏砚提示</small><h2 id="varnoActionTitle">请确认</h2></div>
        <button class="key bare close-sign" id="varnoActionClose" type="button" aria-label="关闭提示">×</button>
      </header>
      <p class="varno-action-message" id="varnoActionMessage"></p>
      <footer>
        <button class="secondary key" id="varnoActionCancel" type="button">取消</button>
        <button class="primary key main" id="varnoActionConfirm" type="button">确认</button>
      </footer>
    </div>`,
  );
  return dialog;
}

function wire(dialog: HTMLDialogElement): void {
  if (wired.has(dialog)) return;
  wired.add(dialog);
  dialog.addEventListener('click', (event) => {
    const target = event.target instanceof Element ? event.target : null;
    if (target?.closest('#varnoActionConfirm')) {
      // Enter on the button gives a detail of 0 and a single click 1, so only a repeated click is
      // refused. It ends here and does not reach the cancel branch.
      if (!(current?.options.rejectDoubleClick && event.detail > 1)) answerCurrent(true);
    } else if (target === dialog || target?.closest('#varnoActionCancel, #varnoActionClose')) answerCurrent(false);
  });
  dialog.addEventListener('cancel', (event) => {
    event.preventDefault();
    answerCurrent(false);
  });
  // A browser may close a dialog without asking, at the second Escape in a row; the question must not stay open then.
  dialog.addEventListener('close', () => {
    // The close event arrives after the call that closed the dialog. If the next question has
    // opened it again by then, the old event must not answer that one.
    if (!dialog.open) answerCurrent(false);
  });
}

export const dialogService: DialogService = {
  confirm: (options) => ask(options, confirmDefaults),
  alert: (options) => ask(options, alertDefaults),
  close: () => answerCurrent(false),
};

function closeVarnoActionDialog(confirmed = false): void {
  const dialog = dialogElement();
  if (!dialog) return;
  if (current) answerCurrent(Boolean(confirmed));
  else if (dialog.open) dialog.close();
}

export function startDialog(): void {
  window.LumatraDialog = dialogService;
  // Builds the dialog only if the page does not already hold one with this id.
  whenParsed(() => dialogElement() ?? document.body.append(buildDialog()));
}

/** The forms under which the main page's own code and its scripts ask. */
export function startPageQuestions(): void {
  const showVarnoConfirm = (options?: DialogOptions): Promise<boolean> => dialogService.confirm(options);
  // A help is an acknowledgement with its own icon and title; as it passes no cancelText, it has
  // one button.
  const showVarnoHelp = ({ icon = '?', title = '使用说明', message = '', confirmText = '知道了' }: HelpOptions = {}) =>
    dialogService.alert({ icon, title, message, confirmText });
  provide({ showVarnoConfirm, showVarnoHelp, closeVarnoActionDialog });
  Object.assign(window, { showVarnoConfirm, closeVarnoActionDialog });
}
