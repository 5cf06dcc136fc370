import { $ } from '../../core/dom';
import { editorDialog, editorForm } from '../../core/navigation/product-editor';

/** The ranges of the sales figures in a menu of our own: the phone's list would cover the editor. */

function buildMenu(select: HTMLSelectElement): { button: HTMLButtonElement; menu: HTMLElement } {
  const wrapper = document.createElement('div');
  wrapper.className = 'android-sales-range';
  const button = document.createElement('button');
  Object.assign(button, {
    type: 'button',
    id: 'androidSalesRangeButton',
    ariaHasPopup: 'listbox',
    ariaExpanded: 'false',
  });
  const menu = document.createElement('div');
  Object.assign(menu, { id: 'androidSalesRangeMenu', className: 'menu', role: 'listbox', hidden: true });
  menu.ariaLabel = '选择销量范围';
  for (const { value, text } of select.options) {
    if (!value) continue;
    const row = document.createElement('button');
    Object.assign(row, { type: 'button', className: 'editor-menu-row', role: 'option', textContent: text });
    row.dataset.value = value;
    menu.append(row);
  }
  select.replaceWith(wrapper);
  select.hidden = true;
  select.tabIndex = -1;
  wrapper.append(select, button, menu);
  return { button, menu };
}

export function startSalesRange(): void {
  const select = $<HTMLSelectElement>('#posSalesRange');
  if (!select) return;
  const { button, menu } = buildMenu(select);
  const rows = [...menu.querySelectorAll('button')];

  const label = (): void => {
    button.textContent = select.selectedOptions[0]?.text ?? '选择范围';
    for (const row of rows) row.ariaSelected = String(row.dataset.value === select.value);
  };
  const show = (isShown: boolean): void => {
    menu.hidden = !isShown;
    button.ariaExpanded = String(isShown);
  };
  const focus = (element: HTMLElement | undefined): void => element?.focus({ preventScroll: true });

  const answerKey = (event: KeyboardEvent): void => {
    if (menu.hidden) return;
    const index = rows.findIndex((row) => row.matches(':focus'));
    const targets: Record<string, number> = {
      ArrowDown: (index + 1) % rows.length,
      ArrowUp: (index < 0 ? rows.length : index + rows.length) - 1,
      Home: 0,
      End: rows.length - 1,
    };
    const target = targets[event.key];
    if (event.key === 'Escape') {
      event.preventDefault();
      event.stopPropagation();
      show(false);
      focus(button);
    } else if (target !== undefined && event.target instanceof Node && menu.parentElement?.contains(event.target)) {
      event.preventDefault();
      event.stopPropagation();
      focus(rows[target % rows.length]);
    }
  };

  button.addEventListener('click', () => {
    label();
    show(menu.hidden === true);
  });
  menu.addEventListener('click', ({ target }) => {
    const row = rows.find((element) => element === target);
    if (!row) return;
    select.value = row.dataset.value ?? '';
    show(false);
    select.dispatchEvent(new Event('change', { bubbles: true }));
    label();
    focus(button);
  });
  select.addEventListener('change', label);
  document.addEventListener('keydown', answerKey, true);
  document.addEventListener(
    'pointerdown',
    ({ target }) => {
      if (target instanceof Node && !menu.parentElement?.contains(target)) show(false);
    },
    true,
  );
  editorDialog()?.addEventListener('close', () => show(false));
  editorForm()?.addEventListener('poseditorlayoutchange', () => {
    show(false);
    label();
  });
  editorForm()?.addEventListener('posproductloaded', label);
  label();
}
