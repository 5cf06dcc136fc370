import { $, type Markup, setHtml } from '../../core/dom';
import { holdOpener } from './focus';

/** The page's one dialog, for a movement on the computer and for the ways in which money came. */

const dialog = (): HTMLDialogElement | null => $<HTMLDialogElement>('#mpDetailDialog');

export const dialogBody = (): HTMLElement | null => $('#mpDetailBody');

/** Raised by whatever is shown next, or nothing: an answer that comes late must not take its place. */
let contents = 0;
let drawAnew: (() => Markup) | null = null;
let leadBack = (): void => {};

export const dialogContents = (): number => contents;

function change(draw: (() => Markup) | null): void {
  contents += 1;
  drawAnew = draw;
}

/** What is given as a function follows the payments. */
export function openDetailDialog(title: string, body: Markup | (() => Markup)): void {
  const isFollowing = typeof body === 'function';
  change(isFollowing ? body : null);
  const heading = $('#mpDetailTitle');
  if (heading) heading.textContent = title;
  setHtml(dialogBody(), isFollowing ? body() : body);
  if (dialog()?.open) return;
  leadBack = holdOpener();
  dialog()?.showModal();
}

/** Whoever reads sums while somebody pays goes on reading. */
export function redrawDetailDialog(): void {
  if (drawAnew) setHtml(dialogBody(), drawAnew());
}

export function closeDetailDialog(): void {
  dialog()?.close();
  dialogBody()?.replaceChildren();
}

export function startDetailDialog(): void {
  $('#mpDetailClose')?.addEventListener('click', () => dialog()?.close());
  dialog()?.addEventListener('click', ({ target, currentTarget }) => {
    // Beside it: what is inside has targets of its own.
    if (target === currentTarget) dialog()?.close();
  });
  dialog()?.addEventListener('close', () => {
    if (dialog()?.open) return;
    change(null);
    leadBack();
  });
}
