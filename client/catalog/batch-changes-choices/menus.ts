import { shownViewport } from '../../ui/shown-viewport';
import { batchProductEditDialog } from '../batch-changes-state/dialogs';
import { placeMenu } from './menu-place';

/** The menus under the edit dialog's fields: at most one is open, and it stays within what the keyboard leaves. */

export interface Menu {
  readonly panel: HTMLElement;
  /** The field that it belongs to, with the field's own key. */
  readonly anchor: HTMLElement;
  close(): void;
}

let open: Menu | null = null;

function place(): void {
  if (!open) return;
  const { left, width, maxHeight, edge } = placeMenu(open.anchor.getBoundingClientRect(), shownViewport());
  const { style } = open.panel;
  style.left = `${left}px`;
  style.width = `${width}px`;
  style.maxHeight = `${maxHeight}px`;
  style.top = edge.side === 'top' ? `${edge.at}px` : 'auto';
  style.bottom = edge.side === 'bottom' ? `${innerHeight - edge.at}px` : 'auto';
}

export const isMenuOpen = (panel: HTMLElement): boolean => open?.panel === panel;

export function showMenu(menu: Menu): void {
  if (open && open.panel !== menu.panel) open.close();
  open = menu;
  menu.panel.hidden = false;
  place();
}

export function hideMenu(panel: HTMLElement): void {
  panel.hidden = true;
  if (isMenuOpen(panel)) open = null;
}

export const closeBatchMenus = (): void => open?.close();

/** A row of a menu. Pressing it leaves the cursor in the field, and with it the phone its keyboard. */
export function menuRow(text: string, isChosen: boolean, choose: () => void): HTMLButtonElement {
  const row = document.createElement('button');
  row.type = 'button';
  row.className = 'batch-menu-row';
  row.role = 'option';
  row.ariaSelected = String(isChosen);
  row.textContent = text;
  row.addEventListener('click', choose);
  return row;
}

export function menuMessage(text: string): HTMLElement {
  const line = document.createElement('p');
  line.className = 'batch-menu-message';
  line.textContent = text;
  return line;
}

function answerKey(event: KeyboardEvent): void {
  if (!open || !['Escape', 'ArrowDown', 'ArrowUp'].includes(event.key)) return;
  if (event.key === 'Escape') {
    event.preventDefault();
    event.stopPropagation();
    const { panel, anchor, close } = open;
    const input = anchor.querySelector('input') ?? anchor;
    // The cursor may be in a row that is about to go.
    if (panel.contains(document.activeElement)) input.focus();
    close();
    return;
  }
  const { activeElement: row } = document;
  if (!(row instanceof HTMLElement) || !open.panel.contains(row)) return;
  event.preventDefault();
  const rows = [...open.panel.querySelectorAll<HTMLElement>('[role="option"]:enabled')];
  rows[rows.indexOf(row) + (event.key === 'ArrowDown' ? 1 : -1)]?.focus();
}

/** The phone's back key closes the menu before the dialog. */
function answerBack(event: Event): void {
  if (!open || event.target !== event.currentTarget) return;
  event.preventDefault();
  event.stopImmediatePropagation();
  open.close();
}

export function startMenus(): void {
  const dialog = batchProductEditDialog();
  dialog?.addEventListener('cancel', answerBack, true);
  dialog?.addEventListener('scroll', ({ target }) => open && target !== open.panel && place(), true);
  window.addEventListener('resize', place);
  for (const type of ['resize', 'scroll']) visualViewport?.addEventListener(type, place);
  document.addEventListener('keydown', answerKey, true);
  document.addEventListener(
    'pointerdown',
    ({ target }) => {
      const isInside = target instanceof Node && (open?.panel.contains(target) || open?.anchor.contains(target));
      if (!isInside) closeBatchMenus();
    },
    true,
  );
}
