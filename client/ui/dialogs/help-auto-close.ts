/*
 * Gives an open help a limited time on screen and closes the other open ones when one opens. A
 * weak map holds the two timers of a running countdown, and the closing paths here go through
 * cancel, which clears both. A details popover is driven by its toggle event: opening closes the
 * others, starts the countdown and floats the card, while closing stops the countdown and sinks
 * the card. A dialog gets its countdown through openDialog. The listeners on window and document
 * are added once the page is parsed.
 */
import { whenParsed } from '../../core/dom';
import type { HelpAutoClose } from '../services';
import { helpTextLength, showRemaining } from './help-countdown';
import { canFloat, floatHelp, isBesideHelp, isFloating, placeFloatingHelp, sinkHelp } from './help-floating';
import { lastOpenDialog } from './open-dialogs';

const shortDelay = 30_000;
const longDelay = 60_000;
const shortLength = 180;
const helpDialogs = 'dialog:is(.account-help-dialog, .help-dialog)[open]';

interface Countdown {
  close: ReturnType<typeof setTimeout>;
  tick: ReturnType<typeof setInterval>;
}

/**
 * An entry exists only while its timers run, so has() also tells whether a dialog is already
 * counting down.
 */
const countdowns = new WeakMap<Element, Countdown>();
const boundDialogs = new WeakSet<HTMLDialogElement>();
const boundPopovers = new WeakSet<HTMLDetailsElement>();

function resolveDelayMs(help: Element | null | undefined): number {
  // A missing attribute gives 0 and a word gives NaN, and both fall through to the length of the
  // text. "45" gives 45,000 ms.
  const own = Number(help?.getAttribute('data-help-auto-close-seconds')) * 1000;
  if (Number.isFinite(own) && own > 0) return own;
  // The limit itself still counts as short: 180 characters get 30 s, 181 get 60 s.
  return helpTextLength(help) > shortLength ? longDelay : shortDelay;
}

function schedule(help: Element | null | undefined, close: () => void, delay?: number): void {
  if (!help || typeof close !== 'function') return;
  // A second call starts the time anew. Without this the old timeout would go on running and close
  // the help too early.
  cancel(help);
  // A delay of 0, NaN, infinity or below zero counts as none given, and the help's own delay is
  // used.
  const time = delay && Number.isFinite(delay) && delay > 0 ? delay : resolveDelayMs(help);
  // Each tick works out the rest from this fixed moment, so ticks that come late don't add up to a
  // wrong countdown.
  const deadline = Date.now() + time;
  showRemaining(help, time);
  countdowns.set(help, {
    tick: setInterval(() => showRemaining(help, deadline - Date.now()), 1000),
    close: setTimeout(() => {
      // Stops the tick and removes the entry before close runs, so the cancel inside closeDialog
      // or closePopover finds nothing left to do.
      cancel(help);
      showRemaining(help, 0);
      close();
    }, time),
  });
}

function cancel(help: Element | null | undefined): void {
  const countdown = help && countdowns.get(help);
  if (!countdown) return;
  clearTimeout(countdown.close);
  clearInterval(countdown.tick);
  countdowns.delete(help);
}

function openDialog(dialog: HTMLDialogElement | null | undefined): void {
  if (!dialog) return;
  // The dialog itself is passed as the one to keep; if it is already open it must not be closed
  // and shown again.
  closeOtherQuestionMarkHelp(dialog);
  if (!boundDialogs.has(dialog)) {
    boundDialogs.add(dialog);
    // Bound once for each dialog. It ends the countdown too when the dialog is closed by Escape or
    // by code that doesn't call closeDialog.
    for (const ending of ['close', 'cancel']) dialog.addEventListener(ending, () => cancel(dialog));
  }
  // showModal can throw on a dialog that is already open. Skipping it lets an open dialog still
  // get a fresh countdown.
  if (!dialog.open) dialog.showModal();
  schedule(dialog, () => closeDialog(dialog));
}

function closeDialog(dialog: HTMLDialogElement | null | undefined): void {
  cancel(dialog);
  if (dialog?.open) dialog.close();
}

function closePopover(popover: HTMLDetailsElement | null | undefined): void {
  if (!popover) return;
  cancel(popover);
  // This queues a toggle event whose listener calls closePopover once more. That second pass finds
  // no countdown and no floating record, and setting open to false again fires nothing, so it ends
  // there.
  popover.open = false;
  sinkHelp(popover);
}

/** By the user's own doing: the question mark has the focus again. */
function dismissPopover(popover: HTMLDetailsElement, event: Event): void {
  // For Escape this also keeps the browser from closing the dialog around the card by its own
  // default.
  event.preventDefault();
  event.stopImmediatePropagation();
  closePopover(popover);
  popover.querySelector('summary')?.focus({ preventScroll: true });
}

/** The browser has hidden the card by then, and tells of it only after the click. */
function keepTapFromPage(event: MouseEvent): void {
  // In a window wider than 700 px isBesideHelp is false, so there the click closes the card and
  // still reaches what lies under it.
  if (!isBesideHelp(event.target)) return;
  event.preventDefault();
  event.stopImmediatePropagation();
}

/** Escape is for the card in front, not for the editor that it stands in. */
function closeByEscape(event: KeyboardEvent): void {
  if (event.key !== 'Escape') return;
  // With a dialog open, only popovers inside it are looked for. One that is open behind it is left
  // alone, and Escape goes on to the dialog.
  const popover = (lastOpenDialog() ?? document).querySelector<HTMLDetailsElement>('details.help-popover[open]');
  if (popover) dismissPopover(popover, event);
}

function closeOtherQuestionMarkHelp(kept?: Element | null): void {
  for (const popover of document.querySelectorAll<HTMLDetailsElement>('details.help-popover[open]')) {
    if (popover !== kept) closePopover(popover);
  }
  for (const dialog of document.querySelectorAll<HTMLDialogElement>(helpDialogs)) {
    if (dialog !== kept) closeDialog(dialog);
  }
}

function bindInlinePopovers(root: ParentNode = document): void {
  for (const popover of root.querySelectorAll<HTMLDetailsElement>('details.help-popover')) {
    bindOnce(popover);
  }
}

function bindOnce(popover: HTMLDetailsElement): void {
  // bindInlinePopovers can meet the same element again, and so can bindOpened. A second binding
  // would run each toggle and close click twice.
  if (boundPopovers.has(popover)) return;
  boundPopovers.add(popover);
  bindPopover(popover);
}

/** Much of the page comes later than this service: its help is bound when it first opens. */
function bindOpened({ target }: Event): void {
  // The toggle event is caught here on its way down, so the listener that bindOnce adds to the
  // target still runs for this same event. The first opening therefore gets its countdown as well.
  if (target instanceof HTMLDetailsElement && target.matches('.help-popover')) bindOnce(target);
}

function bindPopover(popover: HTMLDetailsElement): void {
  const content = popover.querySelector<HTMLElement>('.help-popover-content');
  if (popover.classList.contains('inquiry-help') && canFloat()) popover.dataset.helpFloats = 'true';
  // The button has to be there before the first countdown, because showRemaining puts its badge
  // beside it and shows none without it.
  if (content && !content.querySelector('.help-popover-close')) content.prepend(closeButton());
  content?.querySelector('.help-popover-close')?.addEventListener('click', (event) => dismissPopover(popover, event));
  // A click beside the card: the browser hides it, the section has to follow.
  content?.addEventListener('toggle', () => {
    // sinkHelp removes the floating record before it hides the card, so a hiding that began there
    // doesn't pass this test and isn't handled twice.
    if (isFloating(popover) && !content.matches(':popover-open')) closePopover(popover);
  });
  popover.addEventListener('toggle', () => {
    // Covers a closing by the summary itself, where nothing has yet stopped the timers or sunk the
    // card.
    if (!popover.open) {
      closePopover(popover);
      return;
    }
    const close = (): void => closePopover(popover);
    closeOtherQuestionMarkHelp(popover);
    // Comes before floatHelp, so that the badge and its header are already in the card when its
    // size is measured.
    schedule(popover, close);
    floatHelp(popover, close);
  });
}

function closeButton(): HTMLButtonElement {
  const button = document.createElement('button');
  button.type = 'button';
  button.className = 'help-popover-close';
  button.ariaLabel = '关闭说明';
  button.textContent = '×';
  return button;
}

function bindQuestionMarkDialogs(root: ParentNode & EventTarget = document): void {
  root.addEventListener('click', ({ target }) => {
    const button = target instanceof Element ? target.closest('button, summary') : null;
    if (button?.textContent.trim() !== '?') return;
    for (const dialog of root.querySelectorAll<HTMLDialogElement>(helpDialogs)) {
      // The selector matches only open dialogs, so this gives a countdown to one that is open by
      // the time the click arrives here. One that is counting already keeps its remaining time.
      if (!countdowns.has(dialog)) openDialog(dialog);
    }
  });
}

/** Help doesn't stay on screen for ever, and only one is open at a time. */
export function startHelpAutoClose(): void {
  const service: HelpAutoClose = {
    DEFAULT_DELAY_MS: shortDelay,
    SHORT_DELAY_MS: shortDelay,
    LONG_DELAY_MS: longDelay,
    SHORT_CONTENT_MAX_LENGTH: shortLength,
    helpTextLength,
    resolveDelayMs,
    schedule,
    cancel,
    openDialog,
    closeDialog,
    closePopover,
    bindInlinePopovers,
    bindQuestionMarkDialogs,
    closeOtherQuestionMarkHelp,
  };
  // Set at once, so other code can call the service before the page is parsed; only the binding
  // below waits.
  window.VarnoHelpAutoClose = service;
  whenParsed(() => {
    bindInlinePopovers();
    bindQuestionMarkDialogs();
    window.addEventListener('keydown', closeByEscape, true);
    document.addEventListener('click', keepTapFromPage, true);
    document.addEventListener('toggle', bindOpened, true);
    window.addEventListener('resize', placeFloatingHelp, { passive: true });
    // Scroll events of inner containers don't bubble. Capturing them keeps the card at its sign
    // when a list or dialog body scrolls.
    document.addEventListener('scroll', placeFloatingHelp, { passive: true, capture: true });
    window.visualViewport?.addEventListener('resize', placeFloatingHelp, { passive: true });
    window.visualViewport?.addEventListener('scroll', placeFloatingHelp, { passive: true });
  });
}
