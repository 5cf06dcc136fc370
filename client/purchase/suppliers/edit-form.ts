/*
 * Runs the one editing form for suppliers, a single element that moves into the row of the
 * supplier being edited and back out again. Opening sets `directory.edited`, fills the controls
 * from that record, locks some, validates and then shows the form; closing clears
 * `directory.edited` again. Other modules read that shared field to tell whether an edit is under
 * way, so it must be set and cleared together with the form's visibility. What may be pressed is
 * worked out anew from the flags in `directory` and not remembered here.
 */
import type { SupplierRecord } from '../../../contract/suppliers';
import { $ } from '../../core/dom';
import { setWorking } from '../../ui/working-button';
import { supplierKey } from '../supplier-groups/groups';
import { directory, mayManageSuppliers } from './directory';
import { refreshControls, supplierList, tellSuppliers } from './view';

export const supplierForm = (): HTMLFormElement | null => $<HTMLFormElement>('#supplierEditForm');
const container = (): HTMLElement | null => $('#supplierManagementEditor');

/**
 * These are keys of the record and names of the form's controls at once; filling, comparing and
 * saving walk this same list. A field left out of it, such as `mobile`, can't be typed here.
 */
export const formTexts = [
  'name',
  'code',
  'contact',
  'phone',
  'address',
  'email',
  'website',
  'note',
] as const satisfies readonly (keyof SupplierRecord)[];
type FormText = (typeof formTexts)[number];

export function formField(name: FormText): HTMLInputElement | HTMLTextAreaElement | null {
  const field = supplierForm()?.elements.namedItem(name);
  // `namedItem` can also give a group of controls or another kind of element, which has no usable
  // text value; such a result counts as no field.
  return field instanceof HTMLInputElement || field instanceof HTMLTextAreaElement ? field : null;
}

interface FormButton {
  text: string;
  press: () => unknown;
}

export function tellForm(text: string, isFailure = false, button?: FormButton): void {
  const status = $('#supplierEditStatus');
  if (!status) return;
  status.dataset.look = isFailure ? 'failed' : '';
  // This also removes a button that an earlier message left behind, so an old action can't be
  // pressed under a new text.
  status.replaceChildren(text);
  if (!button) return;
  const key = document.createElement('button');
  key.type = 'button';
  key.className = 'key dense';
  key.textContent = button.text;
  key.addEventListener('click', () => button.press());
  status.append(key);
}

export function openSupplierForm(supplier: SupplierRecord): void {
  const form = supplierForm();
  if (!form || !directory.list || directory.isReading || directory.isWriting || !mayManageSuppliers()) return;
  // After a write without a clear answer the list may be out of date, so no form opens until a
  // reading has settled it.
  if (directory.isOutcomeUnknown) {
    tellSuppliers('上次的修改没有得到答复，请先点“重新查询”核对。', true);
    return;
  }
  // Must come before the next line: closing sets `directory.edited` to null, and it takes the mark
  // off the row that held the form before.
  closeSupplierForm();
  directory.edited = supplier;
  for (const name of formTexts) {
    const field = formField(name);
    if (field) field.value = supplier[name] ?? '';
  }
  // An empty id means that the shop doesn't have this supplier yet.
  const isNew = supplier.id === '';
  const title = $('#supplierEditTitle');
  if (title) title.textContent = isNew ? '新建供应商' : `修改供应商 ${supplier.code} ${supplier.name}`;
  lockFields(supplier);
  tellForm('');
  checkSupplierForm();
  refreshForm();
  placeForm(supplier);
  refreshControls();
  formField('name')?.focus({ preventScroll: true });
  // Other areas add keys to it
  requestAnimationFrame(() => form.scrollIntoView({ block: 'nearest' }));
}

/** What the shop's older sales software keeps by itself can't be changed from here. */
function lockFields({ source, id }: SupplierRecord): void {
  const [code, website] = [formField('code'), formField('website')];
  const hint = $('#supplierWebsiteHint');
  if (code) {
    // A new supplier can be given a code whatever its source; an existing one can have it changed
    // only when the source is LUMATRA.
    code.disabled = id !== '' && source !== 'LUMATRA';
    code.inputMode = source === 'LUMATRA' ? 'numeric' : 'text';
  }
  if (website) website.disabled = source === 'ES_GYSLIST';
  if (hint) hint.textContent = source === 'ES_GYSLIST' ? '原来的收银软件不保存供应商网址。' : '';
}

/** In the row of its supplier; a new one has none yet and stands above the list. */
function placeForm(supplier: SupplierRecord): void {
  const place = container();
  if (!place) return;
  place.hidden = false;
  if (!supplier.id) return;
  // The key stands inside a quoted attribute value, where an unescaped quote or backslash would
  // break the selector.
  const row = supplierList()?.querySelector(`[data-key="${CSS.escape(supplierKey(supplier))}"]`);
  row?.classList.add('is-edited');
  row?.append(place);
}

export function closeSupplierForm(): void {
  const place = container();
  if (!place || place.hidden) return;
  // Looked up before the form is moved, since afterwards it no longer stands in the row that needs
  // the focus and the scrolling.
  const row = place.closest('.supplier-table-row');
  row?.classList.remove('is-edited');
  place.hidden = true;
  $('#supplierDirectoryStatus')?.after(place);
  directory.edited = null;
  refreshControls();
  row?.scrollIntoView({ block: 'nearest' });
  // Whoever works with the keyboard goes on where he was
  row?.querySelector<HTMLElement>('.supplier-table-settings')?.focus({ preventScroll: true });
}

export function refreshForm(isDeleting = false): void {
  const { edited, isOutcomeUnknown, isWriting } = directory;
  const [remove, cancel] = [$<HTMLButtonElement>('#supplierDelete'), $<HTMLButtonElement>('#supplierEditCancel')];
  setWorking(remove, isWriting && isDeleting);
  // A new supplier has an empty id, so there is nothing to delete.
  if (remove) remove.disabled = isWriting || isOutcomeUnknown || !edited?.id;
  if (cancel) cancel.disabled = isWriting;
  const save = $<HTMLButtonElement>('#supplierSave');
  setWorking(save, isWriting && !isDeleting);
  if (save) save.disabled = isWriting || isOutcomeUnknown;
}

/** A supplier keeps the number it has always had, whatever that is. */
function supplierCodeFault({ source, id, code: stored }: SupplierRecord, typed: string): string {
  if (!typed) return '请填写供应商编号';
  // Outside LUMATRA any non-empty code passes. Within it a stored '12345678' passes as long as it
  // is left alone, while changing it to '12345679' is refused for having eight digits.
  const mayBeAny = source !== 'LUMATRA' || (id !== '' && typed === stored);
  return mayBeAny || /^[0-9]{1,7}$/.test(typed) ? '' : '供应商编号请填写1～7位数字';
}

/** False when something is missing; the field says what. */
export function checkSupplierForm(): boolean {
  const { edited } = directory;
  const [name, code] = [formField('name'), formField('code')];
  if (!edited || !name || !code) return false;
  // The empty string clears an earlier fault; without it the field would stay invalid after being
  // corrected.
  name.setCustomValidity(name.value.trim() ? '' : '请填写供应商名称');
  code.setCustomValidity(supplierCodeFault(edited, code.value.trim()));
  return supplierForm()?.checkValidity() ?? false;
}

export function isFormTyped(): boolean {
  const { edited } = directory;
  // Compares the raw text, so an added space counts as typed. A null in the record equals an empty
  // field.
  return edited !== null && formTexts.some((name) => (formField(name)?.value ?? '') !== (edited[name] ?? ''));
}
