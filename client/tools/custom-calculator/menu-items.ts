/*
 * Fills the menu under a column's header and carries out what is chosen there. A column's id leads
 * to its operations, and any other id to the rounding of the subtotals. A choice changes the
 * shared sheet, the table is drawn from it, and then the menu is either closed or built anew to
 * show the new state. The field for decimals takes another way: it changes the sheet while the
 * menu stays as it is, so that typing can go on.
 */
import { html, type Markup, setHtml } from '../../core/dom';
import { isRounding } from '../custom-numbers/fraction';
import { customCalculatorOperations } from '../custom-numbers/operations';
import type { CustomCalculatorColumn } from '../services';
import { closeMenu, openMenu } from './menu';
import { chooseOperation, columnWithId, deleteColumn, insertColumn, sheet, switchFixed } from './sheet';
import { refreshTable, renderTable } from './table';

/**
 * Negative numbers count places before the comma: -1 stands for tens, -2 for hundreds. The order
 * matters, as placesField matches these entries to the buttons by index.
 */
const roundings: readonly (readonly [name: string, decimals: number | null])[] = [
  ['不取整', null],
  ['保留两位小数', 2],
  ['保留一位小数', 1],
  ['取到整数', 0],
  ['取到十位', -1],
  ['取到百位', -2],
];

/**
 * Number turns an empty text into 0, so the text itself is tested before it is converted.
 */
const wholeNumber = /^-?\d+$/;

interface Item {
  readonly label: string;
  readonly isChosen?: boolean;
  readonly isSwitch?: boolean;
  /** A choice leaves the menu open to show what it has changed; a new column is seen better without it. */
  readonly closes?: boolean;
  choose(): void;
}

/**
 * The index is the item's place in the menu. It is kept for the click, because the buttons are
 * made anew and the focus has to find the same place again.
 */
function itemButton(column: string, item: Item, index: number): HTMLButtonElement {
  const { label, isChosen = false, isSwitch = false } = item;
  const button = document.createElement('button');
  button.type = 'button';
  button.textContent = label;
  button.classList.toggle('chosen', isChosen && !isSwitch);
  if (isSwitch) {
    button.role = 'switch';
    button.ariaChecked = String(isChosen);
    button.insertAdjacentHTML('beforeend', switchTrack(isChosen).text);
  } else if (item.isChosen !== undefined) button.ariaPressed = String(isChosen);
  button.addEventListener('click', () => {
    item.choose();
    // The table is drawn before the menu closes or opens again, since both look up the column's
    // header in the table as it then stands.
    renderTable();
    if (item.closes) closeMenu();
    else openColumnMenu(column, index);
  });
  return button;
}

const switchTrack = (isOn: boolean): Markup =>
  html`<span class="switch ${isOn && 'on'}" aria-hidden="true"><i>${isOn ? '开' : '关'}</i></span>`;

/**
 * A choice of operation or a switch leaves the number and order of these items as they are, so the
 * index of the pressed one still fits when the menu is rebuilt.
 */
function operationItems(column: CustomCalculatorColumn): Item[] {
  const operations = customCalculatorOperations.map(({ op, symbol, name }) => ({
    label: `${symbol} ${name}`,
    isChosen: column.op === op,
    choose: () => chooseOperation(column, op),
  }));
  return [
    ...operations,
    { label: '固定值，各行相同', isChosen: column.fixed, isSwitch: true, choose: () => switchFixed(column) },
    { label: '在后面插入一列', closes: true, choose: () => insertColumn(column.id) },
    { label: '删除此列', closes: true, choose: () => deleteColumn(column.id) },
  ];
}

function roundingItems(): Item[] {
  const presets = roundings.map(([name, decimals]) => ({
    label: decimals === null ? name : `${name}：${decimals}`,
    isChosen: sheet.decimals === decimals,
    choose: () => {
      sheet.decimals = decimals;
    },
  }));
  const addition = { label: '增加一列运算', closes: true, choose: () => insertColumn() };
  // Without any column this is the one menu left that can insert one. The addition comes after the
  // presets, which keeps their indexes equal to those of the roundings.
  return sheet.columns.length ? presets : [...presets, addition];
}

/** For any other number of decimals. */
function placesField(presets: readonly HTMLButtonElement[]): HTMLElement {
  const field = document.createElement('label');
  field.className = 'field';
  setHtml(
    field,
    html`<span class="cap">小数位数，-10 到 10</span><span class="box"><input type="text" inputmode="numeric" autocomplete="off" value="${sheet.decimals}"></span><span class="sub bad" role="alert"></span>`,
  );
  const input = field.querySelector('input');
  const problem = field.querySelector('[role="alert"]');
  input?.addEventListener('input', () => {
    // While -1 is typed, the lone minus is invalid for a moment; the sheet then keeps its last
    // valid number.
    const isValid = wholeNumber.test(input.value) && isRounding(Number(input.value));
    input.ariaInvalid = String(!isValid);
    if (problem) problem.textContent = isValid ? '' : '请输入 -10 到 10 的整数';
    if (!isValid) return;
    sheet.decimals = Number(input.value);
    // The presets are marked in place, because a rebuilt menu would take the field away from under
    // the typing. With 3 decimals none of them is chosen.
    for (const [index, [, decimals]] of roundings.entries()) {
      const isChosen = decimals === sheet.decimals;
      presets[index]?.classList.toggle('chosen', isChosen);
      presets[index]?.setAttribute('aria-pressed', String(isChosen));
    }
    refreshTable();
  });
  return field;
}

/** Of an operation, or of the subtotal. The focus is on what was chosen, or on the item just pressed. */
export function openColumnMenu(id: string, focused?: number): void {
  // The subtotal's id belongs to no column, so nothing is found and the roundings are shown.
  const column = columnWithId(id);
  const items = column ? operationItems(column) : roundingItems();
  const buttons = items.map((item, index) => itemButton(id, item, index));
  const panel = document.createElement('div');
  panel.className = 'menu custom-calculator-menu';
  panel.role = 'dialog';
  panel.ariaLabel = column ? '运算' : '每行小计取整';
  panel.append(...buttons);
  if (!column) panel.append(placesField(buttons));
  openMenu(id, panel);
  // The panel has to be in the document before it can take the focus, and the arrow keys work only
  // from inside it. If no item is chosen, the index is -1 and the focus stays where it was.
  buttons[focused ?? items.findIndex(({ isChosen }) => isChosen)]?.focus({ preventScroll: true });
}
