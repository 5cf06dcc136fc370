import { stopEvent } from '../../core/taken-event';
import { followPage } from '../../ui/page-observer';
import { closeQuestionHelp, isInQuestionHelp, openQuestionHelp, openTrigger, positionQuestionHelp } from './panel';

/** Whatever would open a help of the page opens the phone's card instead. */

/** A dialog that opens so soon after a question mark was tapped answers it. */
const answersWithinMs = 1500;

let asked: { readonly mark: HTMLElement; readonly at: number } | null = null;

function followTap(event: MouseEvent): void {
  const { target } = event;
  if (!(target instanceof Element)) return;
  const control = target.closest<HTMLElement>('button, summary, a, [role="button"]');
  const isMark = control !== null && /^\s*[?？]\s*$/.test(control.textContent);
  if (!isMark || control === openTrigger()) {
    // A tap beside the card is only meant to put it away.
    if (!isInQuestionHelp(target) && closeQuestionHelp()) stopEvent(event);
    return;
  }
  asked = { mark: control, at: Date.now() };
  const help = control.closest('details.help-popover');
  if (!help) return;
  stopEvent(event);
  openQuestionHelp(help, control);
}

/** The inquiry's title stands for its question mark. */
function triggerOf(help: HTMLDetailsElement): HTMLElement | null {
  const title =
    help.matches('.inquiry-help') && help.parentElement?.querySelector<HTMLElement>('.inquiry-heading-title');
  return title || help.querySelector('summary');
}

function takeOverHelp({ target }: Event): void {
  if (!(target instanceof HTMLDetailsElement) || !target.matches('.help-popover[open]')) return;
  const trigger = triggerOf(target);
  if (trigger) openQuestionHelp(target, trigger);
}

/** Under a dialog nobody sees the card, and the back key would seem dead. */
function followDialog(dialog: HTMLElement): void {
  if (!(dialog instanceof HTMLDialogElement) || !dialog.open) return;
  if (!dialog.contains(openTrigger())) closeQuestionHelp();
  if (/help/i.test(`${dialog.id} ${dialog.className}`)) takeOverDialog(dialog);
}

function takeOverDialog(dialog: HTMLDialogElement): void {
  if (!asked?.mark.isConnected || Date.now() - asked.at > answersWithinMs) return;
  if (!openQuestionHelp(dialog, asked.mark)) return;
  window.VarnoHelpAutoClose?.cancel(dialog);
  dialog.close();
}

function closeByEscape(event: KeyboardEvent): void {
  if (event.key === 'Escape' && closeQuestionHelp()) stopEvent(event);
}

export function followQuestionMarks(): void {
  document.addEventListener('click', followTap, true);
  document.addEventListener('toggle', takeOverHelp, true);
  document.addEventListener('keydown', closeByEscape, true);
  followPage((changes) => changes.withAttribute(['open']).forEach(followDialog), ['open']);

  document.addEventListener('scroll', positionQuestionHelp, { capture: true, passive: true });
  for (const type of ['resize', 'scroll']) window.visualViewport?.addEventListener(type, positionQuestionHelp);
  window.addEventListener('resize', positionQuestionHelp);
  screen.orientation?.addEventListener('change', positionQuestionHelp);

  const back = window.VarnoNativeBack;
  if (!back) return;
  const { consume } = back;
  back.consume = () => closeQuestionHelp() || consume();
}
