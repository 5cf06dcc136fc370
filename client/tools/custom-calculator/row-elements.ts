/*
 * Builds the markup of the table's head and rows and hands out the elements of each new row. Head
 * and rows go through the same columns in the same order, so a field stands under its header. The
 * data-column values tie them together: the menu finds its header by them, and rowMaker finds the
 * note and the result.
 */
import { html, type Markup, setHtml } from '../../core/dom';
import { namedOperation } from '../custom-numbers/operations';
import type { CustomCalculatorColumn } from '../services';

/**
 * Also part of the label by which the first column is exported in the snapshot.
 */
export const baseName = '基础数值';
export const noteColumn = 'note';
export const baseColumn = 'base';
/**
 * It mustn't equal a column's id, since openColumnMenu tells the subtotal by finding no such
 * column. The ids made in sheet.ts are a c with a number, such as c0.
 */
export const subtotalColumn = 'subtotal';

export interface RowElements {
  row: HTMLTableRowElement;
  note: HTMLInputElement | null;
  /** The base, then a field for each column. */
  numbers: HTMLInputElement[];
  result: HTMLElement;
  remove: HTMLElement;
}

/**
 * The button must be a direct child of the header cell, because the menu looks for it there. A
 * column not yet configured invites a press, while its label already names the operation it holds.
 */
function columnHeader({ id, op, fixed, configured }: CustomCalculatorColumn): Markup {
  const { name } = namedOperation(op);
  const label = `设置运算，当前${name}${fixed ? '，所有行用同一数值' : ''}`;
  return html`<th scope="col" data-column="${id}"><button type="button" class="${configured ? '' : 'custom-calculator-invites'}" aria-haspopup="dialog" aria-expanded="false" aria-label="${label}">${configured ? name : '点击设置'}</button></th>`;
}

export function headMarkup(columns: readonly CustomCalculatorColumn[], showsNotes: boolean): Markup {
  return html`<tr>
    ${showsNotes && html`<th scope="col" data-column="${noteColumn}">商品名称</th>`}
    <th scope="col" data-column="${baseColumn}">${baseName}</th>
    ${columns.map(columnHeader)}
    <th scope="col" data-column="${subtotalColumn}"><button type="button" aria-haspopup="dialog" aria-expanded="false" aria-label="小计，设置取整">小计</button></th>
    <th scope="col" data-column="action" aria-label="操作"></th>
  </tr>`;
}

/**
 * The data-number mark is how rowMaker collects the fields. The base has no symbol, as nothing
 * comes before it.
 */
const numberCell = (column: string, symbol = '') =>
  html`<td data-column="${column}">${symbol && html`<span class="custom-calculator-symbol" aria-hidden="true">${symbol}</span>`}<input type="text" data-number inputmode="decimal" enterkeyhint="next" autocomplete="off"></td>`;

function rowMarkup(columns: readonly CustomCalculatorColumn[], showsNotes: boolean): Markup {
  return html`<tr>
    ${showsNotes && html`<td data-column="${noteColumn}"><input type="text" enterkeyhint="next" autocomplete="off"></td>`}
    ${numberCell(baseColumn)}${columns.map(({ id, op }) => numberCell(id, namedOperation(op).symbol))}
    <td data-column="${subtotalColumn}"></td>
    <td data-column="action"><button class="key bare close-sign" type="button" data-delete-row>×</button></td>
  </tr>`;
}

/** Makes rows for these columns. */
export function rowMaker(columns: readonly CustomCalculatorColumn[], showsNotes: boolean): () => RowElements {
  // The markup is parsed once and then copied for each row, which spares parsing it again in a
  // long list.
  const template = document.createElement('template');
  setHtml(template, rowMarkup(columns, showsNotes));
  // Columns and notes are fixed at the moment rowMaker is called; after either changes, a new
  // maker is needed.
  return () => {
    // The copy is searched, not the template, so each call returns elements of its own. The fields
    // come in document order: with two columns there are three, the base first.
    const row = document.importNode(template.content, true).querySelector('tr');
    const result = row?.querySelector<HTMLElement>(`[data-column="${subtotalColumn}"]`);
    const remove = row?.querySelector<HTMLElement>('[data-delete-row]');
    if (!row || !result || !remove) throw new Error('A row of the calculator is incomplete.');
    return {
      row,
      note: row.querySelector<HTMLInputElement>(`[data-column="${noteColumn}"] input`),
      numbers: [...row.querySelectorAll<HTMLInputElement>('[data-number]')],
      result,
      remove,
    };
  };
}
