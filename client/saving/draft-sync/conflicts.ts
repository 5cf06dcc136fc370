/*
 * Builds one pair of radio buttons per conflicting field and shows them in a modal dialog that is
 * already in the page. The promise settles once: with a side for each field when the user applies,
 * or with null when they pause or close the dialog. Nothing is written here; the caller acts on
 * the answers.
 */
import { $, html, type Markup, setHtml } from '../../core/dom';
import type { OfflineProductDraft } from '../../core/host/bridges';
import { services } from '../../core/services';
import type { ConflictAnswers, DraftConflict } from '../drafts/services';
import { offlineProductFieldLabel } from '../field-labels';
import { shownValue } from '../shown-values';
import { draftName } from './rows';

/** The same field was changed on the phone and in the database: the user says which value stays. */

interface Sides {
  phone: unknown;
  computer: unknown;
  original: unknown;
}

/** The category that each side's subcategory lies below. */
function categoriesOf(conflicts: readonly DraftConflict[], draft: OfflineProductDraft | null): Sides {
  const own = conflicts.find(({ field }) => field === 'category_code');
  const { base, changes } = draft ?? {};
  const phone = changes?.category_code ?? base?.category_code;
  // Without a conflict over the category itself, both present sides share the phone's: base 10
  // changed to 12 gives original 10, phone 12, computer 12.
  return own ?? { original: base?.category_code, phone, computer: phone };
}

function conflictRow(conflict: DraftConflict, categories: Sides): Markup {
  const { field } = conflict;
  const lists = services.offlineProductDraftContext({ preview: true })?.metadata ?? null;
  const shown = (side: keyof Sides): string => shownValue(field, conflict[side], lists, categories[side]);
  const choice = (side: 'phone' | 'computer', owner: string): Markup => html`
    <label class="product-conflict-choice">
      <input type="radio" name="${field}" value="${side}"><span><small>${owner}</small><b>${shown(side)}</b></span>
    </label>`;
  return html`<fieldset>
    <legend><b>${offlineProductFieldLabel(field)}</b> <small>原来是 ${shown('original')}</small></legend>
    ${choice('phone', '手机改成')}${choice('computer', '电脑上现在是')}
  </fieldset>`;
}

/** Null when the user puts it off. `draft` names the product that the fields belong to. */
export function chooseOfflineProductConflicts(
  conflicts: readonly DraftConflict[],
  draft: OfflineProductDraft | null = null,
): Promise<ConflictAnswers | null> {
  const dialog = $<HTMLDialogElement>('#offlineProductConflictDialog');
  const items = $('#offlineProductConflictItems');
  // A page without the dialog gives the same answer as a user who puts it off.
  if (!dialog || !items) return Promise.resolve(null);
  const categories = categoriesOf(conflicts, draft);
  setHtml(
    items,
    html`${draft && html`<h3>${draftName(draft)}</h3>`}${conflicts.map((row) => conflictRow(row, categories))}`,
  );

  const answers = (): ConflictAnswers => {
    // The radio's name is the field, so each field yields at most one entry.
    const chosen = [...items.querySelectorAll<HTMLInputElement>(':checked')];
    return Object.fromEntries(chosen.map(({ name, value }) => [name, value === 'phone' ? 'phone' : 'computer']));
  };
  const apply = $<HTMLButtonElement>('#applyOfflineProductConflict');
  const allowApply = (): void => {
    // With three conflicts and two answered, 2 < 3 keeps the key disabled. This count needs each
    // field to occur only once in the conflicts.
    if (apply) apply.disabled = Object.keys(answers()).length < conflicts.length;
  };
  // No radio starts out checked, so a key left enabled by an earlier question is disabled again.
  allowApply();

  return new Promise((resolve) => {
    const open = new AbortController();
    const { signal } = open;
    const answer = (chosen: ConflictAnswers | null): void => {
      if (signal.aborted) return;
      // Must precede the close: it removes the listeners from elements that outlive this question,
      // so the dialog's own close event can't answer null as well.
      open.abort();
      if (dialog.open) dialog.close();
      resolve(chosen);
    };
    items.addEventListener('change', allowApply, { signal });
    apply?.addEventListener('click', () => answer(answers()), { signal });
    $('#pauseOfflineProductConflict')?.addEventListener('click', () => answer(null), { signal });
    // Covers Escape too, which closes the dialog without pressing either key.
    dialog.addEventListener('close', () => answer(null), { signal });
    dialog.showModal();
  });
}
