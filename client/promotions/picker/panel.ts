/*
 * Builds the visible part of a product picker: the choice of search mode, the field, the scan
 * button, a status line and an empty box for results. It does no searching itself; it reports a
 * change of mode and the wish to search through two callbacks, and the caller fills the elements
 * that it gets back. The panel starts hidden, and its shortcuts work only while it is shown.
 */
import { html, rawHtml, setHtml } from '../../core/dom';
import { isAndroidApp } from '../../core/host/mode';
import { icon } from '../../ui/look/icons';
import { createIconButton } from '../kit/fields';
import type { SearchMode } from './search';

/** What the user sees of a picker, before it has found anything. */
export interface PickerPanel {
  readonly element: HTMLElement;
  readonly field: HTMLInputElement;
  readonly scanButton: HTMLButtonElement;
  readonly status: HTMLElement;
  readonly results: HTMLElement;
  showMode(mode: SearchMode): void;
}

interface Mode {
  readonly key: SearchMode;
  readonly label: string;
  readonly shortcut: string;
}

/**
 * The order here is that of the buttons on the screen, which is why F5 stands between F2 and F3.
 */
const modes: readonly Mode[] = [
  { key: 'barcode', label: '条码', shortcut: 'F1' },
  { key: 'product_name', label: '名称', shortcut: 'F2' },
  { key: 'linked_price', label: '价格联动', shortcut: 'F5' },
  { key: 'supplier_code', label: '供方货号', shortcut: 'F3' },
  { key: 'internal_code', label: '内部码', shortcut: 'F4' },
];

/**
 * Counts the panels built on this page, so that each search form has an id of its own; the field
 * finds its form by that id.
 */
let panels = 0;

export function buildPickerPanel(
  editor: HTMLElement,
  { changeMode, search }: { changeMode(mode: SearchMode): void; search(): void },
): PickerPanel {
  const element = part('section', 'preview-product-search');
  element.ariaLabel = '查找商品';
  element.hidden = true;
  // Wherever the cursor is: F5 would load the page anew, and what is typed would be gone.
  editor.addEventListener('keydown', (event) => {
    const mode = modes.find(({ shortcut }) => shortcut === event.key);
    // With the panel hidden the function keys keep their usual meaning.
    if (!mode || element.hidden) return;
    // Both are needed: the first stops the browser's own use of the key, the second keeps it from
    // handlers further out.
    event.preventDefault();
    event.stopPropagation();
    changeMode(mode.key);
  });

  const field = searchField(editor, search);
  const scanButton = createIconButton('扫码', 'preview-picker-scan', 'scan');
  const box = part('label', 'box');
  setHtml(box, rawHtml(icon('search')));
  box.append(field);
  const bar = part('div', 'preview-picker-bar');
  // The key that puts the keyboard away is added in the Android app alone. This is decided once,
  // while the panel is built.
  bar.append(box, ...(isAndroidApp() ? [keyboardKey(field)] : []), scanButton);

  const status = part('p', 'preview-picker-status');
  status.setAttribute('role', 'status');
  const results = part('div', 'preview-picker-results');
  results.hidden = true;
  const buttons = modes.map((mode) => modeButton(mode, changeMode));
  const choice = part('div', 'segments preview-picker-modes');
  choice.setAttribute('role', 'group');
  choice.ariaLabel = '查找方式';
  choice.append(...buttons);
  element.append(choice, bar, status, results);

  const showMode = (mode: SearchMode): void => {
    const label = modes.find(({ key }) => key === mode)?.label ?? '';
    // The other modes put their label behind 输入, so supplier_code gives 输入供方货号; the linked price
    // needs the word for its code as well.
    field.placeholder = mode === 'linked_price' ? '输入价格联动码' : `输入${label}`;
    field.ariaLabel = field.placeholder;
    field.inputMode = mode === 'barcode' ? 'search' : 'text';
    for (const button of buttons) button.ariaPressed = String(button.dataset.searchMode === mode);
  };
  return { element, field, scanButton, status, results, showMode };
}

function part(tag: 'section' | 'label' | 'div' | 'p', className: string): HTMLElement {
  const element = document.createElement(tag);
  element.className = className;
  return element;
}

function modeButton({ key, label, shortcut }: Mode, changeMode: (mode: SearchMode) => void): HTMLButtonElement {
  const button = document.createElement('button');
  // A button is a submit button by default, and a press would then send the form around the panel.
  button.type = 'button';
  button.dataset.searchMode = key;
  setHtml(button, html`${label}<kbd>${shortcut}</kbd>`);
  button.addEventListener('click', () => changeMode(key));
  return button;
}

/** For phones whose keyboard covers what was found. */
function keyboardKey(field: HTMLInputElement): HTMLButtonElement {
  const button = document.createElement('button');
  button.type = 'button';
  button.className = 'key icon-only preview-picker-keyboard';
  button.ariaLabel = '收起键盘';
  setHtml(button, rawHtml(icon('down')));
  // The key is there only while the field has the cursor.
  button.addEventListener('pointerdown', (event) => {
    // Cancelling this keeps the press from taking the cursor out of the field, while the click
    // that does the work still follows.
    if (event.isPrimary) event.preventDefault();
  });
  button.addEventListener('click', () => {
    field.blur();
    button.blur();
  });
  return button;
}

/** It has a form of its own: the Enter key of a phone's keyboard must not save the activity around it. */
function searchField(editor: HTMLElement, search: () => void): HTMLInputElement {
  // Forms can't be nested in HTML, so this one is hidden at the end of the editor and the field is
  // tied to it by its form attribute.
  const form = document.createElement('form');
  form.id = `promotionProductSearch${++panels}`;
  form.hidden = true;
  form.addEventListener('submit', (event) => {
    // Without this the browser would send the form and leave the page.
    event.preventDefault();
    search();
  });
  editor.append(form);

  const field = document.createElement('input');
  field.setAttribute('form', form.id);
  field.enterKeyHint = 'search';
  field.autocomplete = 'off';
  field.maxLength = 200;
  field.addEventListener('keydown', (event) => {
    // While a Chinese keyboard composes, Enter only ends the word; older phones say so by the code alone.
    if (event.key !== 'Enter' || event.isComposing || event.keyCode === 229) return;
    // Enter is handled here and must not also submit the form, or the search would run twice.
    // Keyboards that submit without such a key event arrive through the form's listener.
    event.preventDefault();
    event.stopPropagation();
    search();
  });
  return field;
}
