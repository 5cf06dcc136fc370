import { isAndroidApp } from '../../core/host/mode';
import { editorForm } from '../../core/navigation/product-editor';
import { services } from '../../core/services';
import { readJson, writeJson } from '../../core/storage';

/** The fields that this account never fills in on this phone. Enter passes them over. */

const prefix = 'varno-editor-skipped-fields-v1:';
const fields = [
  'input:not([type="hidden"], [type="checkbox"], [type="file"], [type="radio"], [type="button"], [type="submit"])',
  'textarea',
  'select',
]
  .map((field) => `${field}:enabled:not([readonly], [inert] *)`)
  .join();
/** Without these no product can be saved. */
const neverSkipped = new Set(['name', 'category_code', 'specification', 'unit_code', 'retail_price', 'barcode']);
/** Says again what another field says. */
const alwaysSkipped = '#posInventoryUnitsPerCarton';

export type Field = HTMLInputElement | HTMLTextAreaElement | HTMLSelectElement;

export const isSkippingActive = (): boolean =>
  isAndroidApp() && ['create', 'edit'].includes(editorForm()?.dataset.mode ?? '');

export const skippableFields = (form: HTMLFormElement): Field[] => [...form.querySelectorAll<Field>(fields)];

/** The field that a finger is on; a cell's caption belongs to its field. */
export function fieldAt(target: EventTarget | null): Field | null {
  if (!(target instanceof Element)) return null;
  const touched = target.closest<Field>(fields);
  if (touched || target.closest('[data-fee-reuse]')) return touched;
  return target.closest('[data-pos-field="total_fee_percent"]')?.querySelector<Field>(fields) ?? null;
}

/** What the field is stored under; empty for one that can't be skipped. */
export function skipKeyOf(field: Element): string {
  if (!(field instanceof HTMLElement)) return '';
  const cell = field.closest<HTMLElement>('[data-pos-field]')?.dataset.posField ?? '';
  const own = field.id === 'posProductStatusTrigger' ? 'product_form' : field.getAttribute('name');
  const key = field.dataset.skipKey || own || field.id || cell;
  return neverSkipped.has(key) || neverSkipped.has(cell) ? '' : key;
}

const storageKey = (): string => `${prefix}${services.posShortcutStorageKey() || 'local'}`;

export function skippedKeys(): Set<unknown> {
  const stored = readJson(storageKey());
  return new Set(Array.isArray(stored) ? stored : []);
}

/** Answers whether the change was kept. */
export function toggleSkipped(key: string): boolean {
  const keys = skippedKeys();
  if (!keys.delete(key)) keys.add(key);
  return writeJson(storageKey(), [...keys]);
}

export function isSkipped(field: Element): boolean {
  if (!isSkippingActive()) return false;
  const key = skipKeyOf(field);
  return field.matches(alwaysSkipped) || (key !== '' && skippedKeys().has(key));
}
