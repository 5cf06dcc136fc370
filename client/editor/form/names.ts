/*
 * Maps the two name fields of the form to the columns of a legacy database and back.
 * setPosLegacyNameFields sets limits and values and marks the form in its dataset;
 * posLegacyNameChanges reads that mark at saving and rewrites the changes to match. New products
 * and backups enter through their own functions, which decide whether the names are legacy and
 * then use the same setter. It has to run before the changes are made, or the mark of the previous
 * product still counts.
 */
import type { PosProduct, PosProductMetadata } from '../../../contract/editor';
import type { PosProductFields } from '../../../contract/saving';
import { $ } from '../../core/dom';
import { provide } from '../../core/services';
import { formMetadata } from '../choices/fill-selects';
import { arrangePosEditorFields } from './arrangement';

/**
 * A legacy database keeps a product's Chinese name where ours has the additional information, and that in a note of its
 * own. The form shows both under their usual names.
 */

const chineseNameInput = (): HTMLInputElement | null => $('#posEditorChineseName');
const additionalInput = (form: HTMLFormElement): HTMLInputElement | null =>
  form.querySelector('[name="additional_info"]');

function setPosLegacyNameFields(
  form: HTMLFormElement,
  legacy: boolean,
  product?: Partial<PosProduct> | null,
  { backup = false } = {},
): void {
  // dataset holds texts, so the mark is "true" or "false" and is compared as a text at saving.
  form.dataset.legacyNames = String(legacy);
  const additional = additionalInput(form);
  if (!additional) return;
  form.querySelector('[data-additional-info-label]')?.replaceChildren(legacy ? '备注（收银软件）' : '附加信息');
  additional.maxLength = legacy ? 255 : 128;
  additional.readOnly = legacy && backup;
  // Takes away the hint that configureNewPosNameFields may have left for an earlier product.
  additional.removeAttribute('title');
  const chineseName = chineseNameInput();
  if (chineseName) chineseName.maxLength = legacy ? 128 : 2000;
  // Without legacy names, or without a product, labels and limits change but the values stay as
  // they are.
  if (!legacy || !product) return;
  additional.value = product.legacy_note ?? '';
  if (chineseName) chineseName.value = product.additional_info ?? '';
}

function configureNewPosNameFields(
  form: HTMLFormElement,
  metadata: PosProductMetadata,
  draft?: { product: Partial<PosProduct> } | null,
): boolean {
  // For a draft the presence of the key decides, even if its note is empty; the metadata is asked
  // only when there is no draft.
  const legacy = draft ? 'legacy_note' in draft.product : metadata.category_snapshot_required === true;
  setPosLegacyNameFields(form, legacy, draft?.product);
  const additional = additionalInput(form);
  // Has to follow the setter, which resets both readOnly and title.
  if (legacy && additional && !metadata.legacy_note_on_create) {
    additional.readOnly = true;
    additional.title = '这个商品数据库要先建好商品，才能填写备注。';
  }
  return legacy;
}

function setPosBackupNameFields(form: HTMLFormElement, product: Partial<PosProduct>, changes: object): void {
  // Both must hold: the product has a legacy note, and the changes have no chinese_name. The
  // offline branch of posLegacyNameChanges leaves its changes in that shape.
  const legacy = 'legacy_note' in product && !('chinese_name' in changes);
  setPosLegacyNameFields(form, legacy, product, { backup: true });
  const chineseName = chineseNameInput();
  if (!chineseName) return;
  // The setter writes no values when the names aren't legacy, so the Chinese name is filled in
  // here.
  if (!legacy) chineseName.value = product.chinese_name ?? '';
  chineseName.disabled = false;
}

/**
 * Rewrites changes in place; a form without the legacy mark leaves them untouched.
 */
function posLegacyNameChanges(
  form: HTMLFormElement,
  changes: Partial<PosProductFields>,
  { offline = false } = {},
): void {
  if (form.dataset.legacyNames !== 'true') return;
  // Read before additional_info is overwritten below with the Chinese name, or the note would be
  // lost.
  const note = changes.additional_info ?? '';
  // Offline the text comes from the changes themselves, otherwise from the field.
  const chineseName = offline ? changes.chinese_name : chineseNameInput()?.value;
  const isNew = form.dataset.mode === 'create';
  // Thrown before anything in changes is altered, so the caller's object is still whole.
  if (
    !offline &&
    note &&
    isNew &&
    form.dataset.offlineCreate !== 'true' &&
    !formMetadata(form)?.legacy_note_on_create
  ) {
    throw new Error('这个商品数据库要先建好商品，才能填写备注。请清空备注，保存商品后再填。');
  }
  changes.additional_info = (chineseName ?? '').trim();
  // Offline no legacy_note is written. Online it is left out just for a new product without a
  // note; an existing product sends even an empty one, which clears it.
  if (offline) delete changes.chinese_name;
  else if (note || !isNew) changes.legacy_note = note;
}

export function startNameFields(): void {
  provide({
    arrangePosEditorFields,
    setPosLegacyNameFields,
    configureNewPosNameFields,
    setPosBackupNameFields,
    posLegacyNameChanges,
  });
}
