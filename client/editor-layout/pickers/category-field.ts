import { editorForm } from '../../core/navigation/product-editor';
import { icon } from '../../ui/look/icons';
import { matchesTyped } from './match';

/** A text field in the place of a list of categories. The list stays in the form, unseen, and holds the choice. */

export interface CategoryField {
  readonly isPrimary: boolean;
  readonly title: string;
  readonly cell: HTMLElement;
  readonly select: HTMLSelectElement;
  readonly input: HTMLInputElement;
  readonly toggle: HTMLButtonElement;
  /** What the user has typed and not confirmed; null while the chosen category stands there. */
  typed: string | null;
  isComposing: boolean;
  /** The picker itself moves the cursor here. */
  isFocusing: boolean;
}

export const panelId = 'androidCategoryPicker';

const kinds = {
  category_code: { title: '选择一级分类', id: 'androidCategoryPrimaryKeyboard' },
  subcategory_code: { title: '选择二级分类', id: 'androidCategorySecondaryKeyboard' },
};

function buildInput(title: string, id: string, name: string): HTMLInputElement {
  const input = document.createElement('input');
  Object.assign(input, { type: 'text', inputMode: 'text', autocomplete: 'off', enterKeyHint: 'next', id });
  input.className = 'android-category-picker-trigger';
  input.role = 'combobox';
  input.ariaLabel = title;
  input.ariaAutoComplete = 'list';
  input.ariaExpanded = 'false';
  input.setAttribute('aria-controls', panelId);
  input.dataset.skipKey = name;
  return input;
}

function buildToggle(title: string): HTMLButtonElement {
  const toggle = document.createElement('button');
  Object.assign(toggle, { type: 'button', tabIndex: -1, className: 'android-category-picker-toggle' });
  toggle.ariaLabel = `展开${title.replace('选择', '')}列表`;
  toggle.innerHTML = `<span class="visually-hidden">⌄</span>${icon('down', 'small')}`;
  return toggle;
}

export function buildCategoryField(name: keyof typeof kinds): CategoryField | null {
  const cell = editorForm()?.querySelector<HTMLElement>(`[data-pos-field="${name}"]`);
  const select = cell?.querySelector('select');
  if (!cell || !select) return null;
  const { title, id } = kinds[name];
  const [input, toggle] = [buildInput(title, id, name), buildToggle(title)];
  const control = document.createElement('span');
  control.className = 'box android-category-picker-control';
  control.append(input, toggle);
  select.after(control);
  select.tabIndex = -1;
  select.hidden = true;
  select.classList.add('replaced-on-phone');
  const isPrimary = name === 'category_code';
  const state = { typed: null, isComposing: false, isFocusing: false };
  return { isPrimary, title, cell, select, input, toggle, ...state };
}

const isListed = ({ isPrimary }: CategoryField, { value }: HTMLOptionElement): boolean => !isPrimary || value !== '';

/** Rows for what was typed, disabled ones included. Without a second level is a choice, without a first isn't. */
export function listedOptions(field: CategoryField, query: string): HTMLOptionElement[] {
  return [...field.select.options].filter(
    (option) => isListed(field, option) && matchesTyped(option.text, option.value, query),
  );
}

export const choicesFor = (field: CategoryField, query: string): HTMLOptionElement[] =>
  listedOptions(field, query).filter((option) => !option.disabled);

/** Shows what the list holds, in the place of anything typed. */
export function syncFromSelect(field: CategoryField): void {
  const { select, input, toggle, title, isPrimary } = field;
  const chosen = select.value ? select.selectedOptions[0] : undefined;
  field.typed = null;
  input.value = chosen?.text.trim() ?? '';
  input.placeholder = select.options[0]?.text.trim() || title;
  input.required = select.required;
  // Where there is no second level the cursor passes by.
  const isEmpty = !isPrimary && ![...select.options].some(({ value, disabled }) => value && !disabled);
  input.disabled = select.disabled || isEmpty;
  toggle.disabled = input.disabled;
  input.setCustomValidity('');
  // A choice from the list, or the return to the one before, types nothing that would take the mark away.
  if (chosen) input.removeAttribute('aria-invalid');
}

export function restoreFocus(field: CategoryField): void {
  field.isFocusing = true;
  field.input.focus({ preventScroll: true });
  field.isFocusing = false;
}
