import { $ } from '../../core/dom';
import { closeClearDialog, openClearDialog } from '../box-calculator/clear-dialog';
import { calculate } from '../custom-numbers/calculate';
import { normalizeInput } from '../custom-numbers/texts';
import { closeMenu, openColumn } from './menu';
import { openColumnMenu } from './menu-items';
import { addRow, clearRows, deleteRow, rowHasAnyValue, sheet } from './sheet';
import { getExportSnapshot } from './snapshot';
import { renderRows, renderTable, rowOf, tableElement } from './table';
import { bindTyping } from './typing';

const modeButton = (): HTMLElement | null => $('#boxCalculator [data-calculator-mode="custom"]');

/** In the place of the table of boxes, with the same keys and the same total. */
function showTable(isOpen: boolean): void {
  sheet.isOpen = isOpen;
  closeMenu();
  $('#boxCalculator')?.classList.toggle('custom-calculator-active', isOpen);
  const boxes = $('#boxCalculatorTable');
  if (boxes) boxes.hidden = isOpen;
  const table = tableElement();
  if (table) table.hidden = !isOpen;
  const notes = $('#toggleBoxCalculatorNotes');
  if (notes) notes.title = isOpen ? '显示或隐藏自定义计算的备注列' : '显示或隐藏备注列';
  const button = modeButton();
  button?.classList.toggle('active', isOpen);
  if (button) button.ariaPressed = String(isOpen);
}

function open(): void {
  showTable(true);
  for (const button of document.querySelectorAll<HTMLElement>('#boxCalculator [data-calculator-mode]')) {
    if (button === modeButton()) continue;
    button.classList.remove('active');
    button.ariaPressed = 'false';
  }
  renderTable();
}

const leave = (): void => showTable(false);

/** What the calculators' common keys do while this one is open. */
const ownKeys: Record<string, () => void> = {
  toggleBoxCalculatorNotes() {
    sheet.showsNotes = !sheet.showsNotes;
    renderTable();
  },
  addBoxCalculatorRow() {
    addRow();
    renderRows();
  },
  confirmClearBoxCalculator() {
    clearRows();
    renderRows();
    closeClearDialog();
  },
};

/** Before the calculator of boxes hears of it: what this one does is none of its business. */
function pressedPanel(event: MouseEvent): void {
  const button = event.target instanceof Element ? event.target.closest<HTMLElement>('button') : null;
  const mode = button?.dataset.calculatorMode;
  const act = mode === 'custom' ? open : sheet.isOpen && button ? ownKeys[button.id] : undefined;
  if (act) {
    event.stopPropagation();
    act();
  } else if (mode && sheet.isOpen) leave();
}

function pressedDelete(index: number): void {
  const [only] = sheet.rows;
  if (sheet.rows.length > 1) {
    deleteRow(index);
    renderRows();
  } else if (only && rowHasAnyValue(only)) openClearDialog();
}

function pressedTable({ target }: MouseEvent): void {
  const button = target instanceof Element ? target.closest('button') : null;
  if (!button) return;
  if (button.matches('[data-delete-row]')) {
    pressedDelete(rowOf(button));
    return;
  }
  const column = button.closest('th')?.dataset.column;
  if (!column) return;
  if (openColumn() === column) closeMenu();
  else openColumnMenu(column);
}

/** Coming back to the calculators keeps this one open, unless somebody asks for another. */
function joinActivation(): void {
  const calculators = window.LumatraBoxCalculator;
  if (!calculators) return;
  const { activate } = calculators;
  calculators.activate = (options) => {
    if (sheet.isOpen && options?.mode === 'multiply') leave();
    if (!sheet.isOpen) return activate(options);
    renderTable();
  };
}

/** A formula that the user puts together, column by column, for every row of a list. */
export function startCustomCalculator(): void {
  const table = tableElement();
  const body = table?.tBodies[0];
  if (!table || !body || !modeButton()) return;
  window.VarnoCustomCalculator = { calculate, normalizeInput, getExportSnapshot };
  $('#boxCalculator')?.addEventListener('click', pressedPanel, true);
  table.addEventListener('click', pressedTable);
  bindTyping(body);
  joinActivation();
}
