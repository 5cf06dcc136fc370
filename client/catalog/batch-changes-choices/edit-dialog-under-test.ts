/*
 * Builds the batch edit dialog for tests from the real markup of its fields, opens it and fills
 * the shared `batch` with small metadata. `openEditDialog` replaces the whole body and the
 * services, so parts that look for elements or services are started after it. `type` then works on
 * the fields inside the dialog.
 */
import { provide, type Services } from '../../core/services';
import { state } from '../../core/state';
import { element, pretendHost } from '../../ui/page-under-test';
import fields from '../batch-changes-fields/panel.html?raw';
import { batch } from '../batch-changes-state/workspace';

/** For tests: the edit dialog as it stands open over the workspace, with a small shop's categories and units. */
export function openEditDialog(host = '', answers: Partial<Services> = {}): void {
  pretendHost(host);
  document.body.innerHTML = `<dialog id="batchProductEditDialog">
    <div id="batchProductEditFields">${fields}</div><p id="batchProductEditStatus"></p>
  </dialog>`;
  element<HTMLDialogElement>('dialog').showModal();
  state.databaseAccessSession = null;
  // The answers of the test come last and so replace the simple ones given here.
  provide({
    posProductMetadataCacheKey: () => 'shop',
    posUnitDisplayName: ({ code, name }) => name || code,
    posUnitMatchesQuery: ({ name }, query) => name.startsWith(query),
    parsePosMoneyValue: Number,
    ...answers,
  });
  Object.assign(batch, { active: true, contextKey: 'shop|', busy: false, saving: false });
  // Codes and names differ in most entries, as with 'kg' under the code '2', so a test can tell
  // which of them was taken.
  batch.metadata = {
    categories: [
      { id: 1, code: '01', name: '饮料', tax_rate: 21, default_profit_percent: null },
      { id: 2, code: '02', name: '乳品', tax_rate: 21, default_profit_percent: null },
    ],
    subcategories: [
      { id: 3, code: '0101', name: '果汁', category_code: '01' },
      { id: 4, code: '0201', name: '奶酪', category_code: '02' },
    ],
    units: [
      { id: 1, code: 'u', name: 'u' },
      { id: 2, code: '2', name: 'kg' },
      { id: 3, code: 'k', name: 'kilo' },
    ],
  };
}

/** Puts a text into a field as the user would. */
export function type(selector: string, text: string): void {
  const input = element<HTMLInputElement | HTMLSelectElement>(selector);
  input.focus();
  // The text replaces what was there. A value set from a script fires no event, so the input event
  // is sent by hand, and it bubbles to reach listeners further up.
  input.value = text;
  input.dispatchEvent(new InputEvent('input', { bubbles: true }));
}
