/*
 * Builds the elements that stand in for the form's own list of product states and sets them into
 * the editor. The select stays in the form, hidden, and goes on holding the value; trigger, toggle
 * and menu only stand before it. buildStatusPicker runs first and returns the references that the
 * menu works with, while buildStatusRow makes one row from an option whenever the list is filled.
 * No listeners are bound here.
 */
import { isAndroidApp } from '../../core/host/mode';
import { icon } from '../../ui/look/icons';

/** What stands in the place of the list of product states: a button, on the phone a field that can be typed in. */

export interface StatusPicker {
  select: HTMLSelectElement;
  trigger: HTMLButtonElement | HTMLInputElement;
  /**
   * Null where the trigger is a button, which needs no second control to open its list.
   */
  toggle: HTMLButtonElement | null;
  menu: HTMLElement;
  list: HTMLElement;
  cancel: HTMLButtonElement;
}

function buildTrigger(): StatusPicker['trigger'] {
  const trigger = document.createElement(isAndroidApp() ? 'input' : 'button');
  trigger.type = isAndroidApp() ? 'text' : 'button';
  // A tabIndex of -1 keeps it out of the Tab order; a press or a script can still focus it.
  Object.assign(trigger, { id: 'posProductStatusTrigger', tabIndex: -1, role: 'combobox', ariaExpanded: 'false' });
  trigger.className = 'pos-product-status-trigger';
  trigger.ariaHasPopup = 'listbox';
  trigger.ariaLabel = '商品状态';
  trigger.setAttribute('aria-controls', 'posProductStatusMenu');
  if (trigger instanceof HTMLInputElement) {
    Object.assign(trigger, { autocomplete: 'off', ariaAutoComplete: 'list', enterKeyHint: 'next' });
  }
  return trigger;
}

function buildToggle(): HTMLButtonElement {
  const toggle = document.createElement('button');
  Object.assign(toggle, { type: 'button', tabIndex: -1, className: 'pos-product-status-toggle' });
  toggle.ariaLabel = '展开商品状态列表';
  toggle.innerHTML = `<span class="visually-hidden">⌄</span>${icon('down', 'small')}`;
  return toggle;
}

function buildMenu(): Pick<StatusPicker, 'menu' | 'list' | 'cancel'> {
  const menu = document.createElement('div');
  // The id is the one that the trigger's aria-controls names, and hidden agrees with the trigger's
  // first ariaExpanded of false.
  Object.assign(menu, { id: 'posProductStatusMenu', className: 'menu pos-product-status-menu', hidden: true });
  const heading = document.createElement('div');
  heading.className = 'pos-product-status-heading';
  const title = document.createElement('b');
  title.textContent = '选择商品状态';
  const cancel = document.createElement('button');
  Object.assign(cancel, { type: 'button', className: 'key bare', textContent: '取消' });
  cancel.dataset.statusCancel = '';
  heading.append(title, cancel);
  const list = document.createElement('div');
  Object.assign(list, { role: 'listbox', ariaLabel: '商品状态' });
  menu.append(heading, list);
  return { menu, list, cancel };
}

/**
 * In the editor itself: a dialog covers whatever stands beside it. The trigger stands first in its label, so that a press
 * on the caption reaches it.
 */
export function buildStatusPicker(dialog: HTMLElement, select: HTMLSelectElement): StatusPicker {
  const trigger = buildTrigger();
  const toggle = trigger instanceof HTMLInputElement ? buildToggle() : null;
  const menu = buildMenu();
  if (toggle) {
    // Trigger and toggle must share this parent: StatusMenu.place measures trigger.parentElement
    // when there is a toggle, so that the menu is as wide as both together.
    const control = document.createElement('span');
    control.className = 'box pos-product-status-control';
    control.append(trigger, toggle);
    select.before(control);
  } else {
    trigger.classList.add('box');
    select.before(trigger);
  }
  select.tabIndex = -1;
  // Hidden, it still keeps its options and its value and is submitted with the form, so whatever
  // reads the form needs to know nothing of the picker.
  select.hidden = true;
  select.classList.add('pos-product-status-source');
  dialog.append(menu.menu);
  return { select, trigger, toggle, ...menu };
}

/**
 * Takes the option's state as it is now. A later change of the selection doesn't reach a row
 * already built, which is why the rows are made anew at each opening.
 */
export function buildStatusRow({ text, value, disabled, selected }: HTMLOptionElement): HTMLButtonElement {
  const row = document.createElement('button');
  Object.assign(row, { type: 'button', className: 'editor-menu-row', textContent: text, disabled, role: 'option' });
  row.ariaSelected = String(selected);
  row.dataset.statusValue = value;
  return row;
}
