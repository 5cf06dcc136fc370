/*
 * Chooses the phone's or the computer's way of showing the status box, and contains the latter.
 * There an observer calls `follow` after changes in the box, and `follow` shows the message, puts
 * the close key back and starts the timer. The timer and the last message are shared by these
 * closures.
 */
import { $, whenParsed } from '../../core/dom';
import { isAndroidApp } from '../../core/host/mode';
import { closeKey, markImportance, messageIn } from './box';
import { startPhoneStatusNotice } from './phone';

/** Whoever has something to say in the editor sets the box's text; when it shows, and for how long, is decided here. */

const ordinaryMs = 15_000;

function startDesktopStatusNotice(box: HTMLElement): void {
  const close = closeKey('×');
  let timer = 0;
  let last = '';
  const hide = (): void => {
    clearTimeout(timer);
    box.classList.add('hidden');
  };
  const follow = (): void => {
    const message = messageIn(box, [close]);
    if (!message) {
      last = '';
      close.remove();
      hide();
      return;
    }
    // Setting the box's text throws out the close key, so its absence means that someone wrote,
    // even if the words are the same. Appending it wakes the observer once more; that round ends
    // at the check below.
    const isRewritten = !box.contains(close);
    if (!isRewritten && message === last) return;
    if (isRewritten) box.append(close);
    last = message;
    clearTimeout(timer);
    box.classList.remove('hidden');
    // Only an ordinary message gets a timer; an important one waits for the close key or new text.
    if (!markImportance(box, message)) timer = window.setTimeout(hide, ordinaryMs);
  };
  close.addEventListener('click', hide);
  new MutationObserver(follow).observe(box, { childList: true, characterData: true, subtree: true });
  follow();
}

export function setupPosEditorStatusNotice(): void {
  const box = $('#posEditorStatus');
  if (!box) return;
  if (isAndroidApp()) startPhoneStatusNotice(box);
  else startDesktopStatusNotice(box);
}

export function startStatusNotice(): void {
  whenParsed(setupPosEditorStatusNotice);
}
