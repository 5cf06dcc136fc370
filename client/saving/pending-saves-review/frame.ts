/*
 * Builds the modal dialog around a review page and keeps its status line and busy mark.
 * showReviewPage fills it, wires the closing and edit keys and opens it; callers add their own
 * keys and listeners to the dialog it returns. The busy mark lives on the dialog element itself,
 * so the edit key here and a caller's save key shut each other out.
 */
import { html, type Markup, setHtml } from '../../core/dom';
import { messageOf } from '../queue/failures';

/** The dialogs in which a waiting save is looked at. They leave the page when they close. */

interface ReviewPage {
  title: string;
  subtitle: string;
  content: Markup;
  closeText: string;
  /** Leads back into the editor, with what was typed there. */
  onEdit?: (() => Promise<unknown>) | null;
  /** Further keys, before the closing edge. */
  keys?: Markup;
}

/**
 * Without lines there is no fold at all, so no heading stands over an empty list.
 */
export function contentFold(title: string, lines: readonly string[], isOpen: boolean): Markup | false {
  if (lines.length === 0) return false;
  const rows = lines.map((line) => html`<li>${line}</li>`);
  // Closed, it stays out of the way of the comparison.
  return isOpen
    ? html`<details class="save-review-content" open><summary>${title}</summary><ul>${rows}</ul></details>`
    : html`<details class="save-review-content"><summary>${title}</summary><ul>${rows}</ul></details>`;
}

export const isBusy = (dialog: HTMLElement): boolean => dialog.dataset.reviewBusy === 'true';

export function setBusy(dialog: HTMLElement, busy: boolean): void {
  // The mark is removed, not set to 'false'; isBusy accepts nothing but 'true'.
  if (busy) dialog.dataset.reviewBusy = 'true';
  else delete dialog.dataset.reviewBusy;
}

export function say(dialog: HTMLElement, text: string): void {
  dialog.querySelector('.save-review-status')?.replaceChildren(text);
}

/**
 * A failed onEdit leaves the dialog open with the message and the key usable again.
 */
async function edit(dialog: HTMLDialogElement, key: HTMLButtonElement, onEdit: () => Promise<unknown>): Promise<void> {
  if (isBusy(dialog)) return;
  setBusy(dialog, true);
  key.disabled = true;
  try {
    await onEdit();
    // onEdit may have closed the dialog itself on its way into the editor.
    if (dialog.open) dialog.close();
  } catch (error) {
    say(dialog, messageOf(error));
  }
  setBusy(dialog, false);
  key.disabled = false;
}

/**
 * Counts the pages opened since loading, so the title ids that aria-labelledby points to stay
 * unique even with two dialogs in the page.
 */
let shown = 0;

export function showReviewPage({ title, subtitle, content, closeText, onEdit, keys }: ReviewPage): HTMLDialogElement {
  const dialog = document.createElement('dialog');
  shown += 1;
  const titleId = `saveReviewTitle${shown}`;
  dialog.className = 'dialog-frame save-page save-review';
  dialog.setAttribute('aria-labelledby', titleId);
  setHtml(
    dialog,
    html`<header class="dialog-head">
        <div><h2 id="${titleId}">${title}</h2><p class="note">${subtitle}</p></div>
      </header>
      <div class="save-page-content">${content}</div>
      <footer>
        <p class="save-review-status" role="status"></p>
        <button class="key" type="button" data-review-close>${closeText}</button>
        ${onEdit && html`<button class="key" type="button" data-review-edit>修改原输入</button>`}
        ${keys}
      </footer>`,
  );
  dialog.querySelector('[data-review-close]')?.addEventListener('click', () => dialog.close());
  const editKey = dialog.querySelector<HTMLButtonElement>('[data-review-edit]');
  if (onEdit) editKey?.addEventListener('click', () => void edit(dialog, editKey, onEdit));
  // Listens to the event and not to the key, so Escape removes the element too.
  dialog.addEventListener('close', () => dialog.remove());
  // Must come before showModal, which throws for a dialog that is not in the document.
  document.body.append(dialog);
  dialog.showModal();
  return dialog;
}
