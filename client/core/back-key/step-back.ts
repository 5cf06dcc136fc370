import { followTyping, isInputGivenUp, losesInput } from './typed-input';
import { followUnfolding, keyOfLastOpened, openedBy, pressWayBack } from './unfolded';

/**
 * What the phone's back key does on every page: one step out of whatever is open, the innermost first. A new form needs
 * nothing for it as long as it folds out of a `details` or of a key with `aria-expanded`, or has a key that leads back or
 * one with `data-cancel`. Another key that does is named by `data-way-back`. With `data-forgets` the user is asked before
 * what he has typed goes.
 */

/** The open one that the user is in, else the one opened last. */
function frontmost<T extends Element>(selector: string): T | undefined {
  const open = [...document.querySelectorAll<T>(selector)];
  return open.findLast((element) => element.contains(document.activeElement)) ?? open.at(-1);
}

/** A dialog that takes the request itself, to ask first or to clean up, is left to it. */
function closeDialog(dialog: HTMLDialogElement, close: (dialog: HTMLDialogElement) => void): void {
  if (dialog.dispatchEvent(new Event('cancel', { cancelable: true }))) close(dialog);
}

/** Out of a help or a dialog, or of what was opened in the dialog. */
export function leaveFrontmost(close = (dialog: HTMLDialogElement): void => dialog.close()): boolean {
  const popover = frontmost<HTMLDetailsElement>('details.help-popover[open]');
  if (popover) {
    if (window.VarnoHelpAutoClose) window.VarnoHelpAutoClose.closePopover(popover);
    else popover.open = false;
    return true;
  }
  const dialog = frontmost<HTMLDialogElement>('dialog[open]');
  if (dialog && !press(keyOfLastOpened(dialog))) closeDialog(dialog, close);
  return dialog !== undefined;
}

/** As the user would. */
function press(key: HTMLElement | undefined): boolean {
  if (key && losesInput(key, openedBy(key))) void isInputGivenUp().then((isGivenUp) => isGivenUp && pressWayBack(key));
  else if (key) pressWayBack(key);
  return key !== undefined;
}

const waysOut = '.varno-return-button:enabled, [data-cancel]:enabled, [data-way-back]';

/** By the page's own way back, else out of what was opened in it. */
export function leaveWithinPage(page: Element | null): boolean {
  if (!page) return false;
  const lastVisible = (selector: string): HTMLElement | undefined =>
    [...page.querySelectorAll<HTMLElement>(selector)].findLast((element) => element.checkVisibility());
  const part = lastVisible(waysOut);
  const key = part?.dataset.wayBack ? lastVisible(part.dataset.wayBack) : part;
  return press(key ?? keyOfLastOpened(page));
}

export function followSteps(): void {
  followUnfolding();
  followTyping();
}
