import { $ } from '../../core/dom';
import { editorForm } from '../../core/navigation/product-editor';

/** Where the product's suppliers stand in the editor, and the older fields that give way to them. */

const containerId = 'posSupplierDirectory';
const typedName = '#posEditorSupplierSearch';

/** Without the database a supplier's name can only be typed; else it is chosen. */
export function hideTypedSupplier(isHidden: boolean): void {
  $(typedName)?.closest('.field')?.classList.toggle('supplier-group-legacy-field', isHidden);
}

export const groupContainer = (): HTMLElement | null => $(`#${containerId}.product-supplier-groups`);

export function ensureContainer(): HTMLElement {
  const present = groupContainer();
  if (present) return present;
  removeContainer();
  const container = document.createElement('div');
  container.id = containerId;
  container.className = 'pos-editor-assets-wide product-supplier-groups';
  const label = $(typedName)?.closest('.field');
  if (label) label.after(container);
  else editorForm()?.append(container);
  return container;
}

export function removeContainer(): void {
  $(`#${containerId}`)?.remove();
  $('#posSupplierInlinePanel')?.remove();
}

/** The name that was typed before there were suppliers to choose from; it lasts until one is chosen. */
export const typedSupplier = (): string => $<HTMLInputElement>(typedName)?.value.trim() ?? '';
