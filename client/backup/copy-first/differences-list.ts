/*
 * Draws the changed fields as a list of old and new values, with a select beside those where the
 * user's own input conflicts, and reads the selects back by field name. The choices object belongs
 * to the caller and is written to here, so a later drawing with the same object shows what was
 * chosen before.
 */
import { html, setHtml } from '../../core/dom';
import { services } from '../../core/services';
import { quantity } from '../../ui/numbers/amounts';
import type { BackupFirstView, EditorInput } from './services';
import { labelOf } from './texts';

/** What the copy says and what the database says, one under the other; where the user typed too, he chooses. */

const keepOwn = 'keep';

export function valueText(value: unknown): string {
  if (typeof value === 'number') return quantity(value, { atMost: 4 });
  // Null, undefined and blank text become a dash, while the number 0 has already been formatted
  // above.
  return String(value ?? '').trim() || '—';
}

export const inputText = (input: EditorInput | undefined): string =>
  valueText(typeof input === 'object' ? input.value : input);

export function drawDifferences(
  list: Element,
  { base, latest = {}, changes, conflicts }: BackupFirstView,
  choices: Record<string, string>,
): void {
  // Without a conflict no typed value is shown, so the form needn't be read.
  const typed = conflicts.length > 0 ? services.captureBackupFirstInputs() : {};
  const [before, now] = [new Map(Object.entries(base)), new Map(Object.entries(latest))];
  const choice = (field: string) => html`<p>您输入的：${inputText(typed[field])}</p>
    <select class="box" data-backup-first-choice="${field}" aria-label="${labelOf(field)}用哪个">
      <option value="${keepOwn}">用我输入的</option>
      <option value="latest">使用最新值</option>
    </select>`;
  const rows = changes.map(
    (field) => html`<li>
      <b>${labelOf(field)}</b> ${valueText(before.get(field))} → ${valueText(now.get(field))}
      ${conflicts.includes(field) && choice(field)}
    </li>`,
  );
  setHtml(list, html`${rows}`);
  for (const select of selectsIn(list)) {
    const field = select.dataset.backupFirstChoice ?? '';
    // Drawing makes new selects, so the value has to be set again; a field without a choice stands
    // on the user's own input.
    select.value = choices[field] ?? keepOwn;
    select.addEventListener('change', () => {
      choices[field] = select.value;
    });
  }
}

export const chosenIn = (list: Element | null): Record<string, string> =>
  Object.fromEntries(selectsIn(list).map(({ dataset, value }) => [dataset.backupFirstChoice ?? '', value]));

const selectsIn = (list: Element | null): HTMLSelectElement[] => [
  ...(list?.querySelectorAll<HTMLSelectElement>('[data-backup-first-choice]') ?? []),
];
