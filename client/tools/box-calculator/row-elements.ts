/*
 * Builds one table row and hands out its elements, so that later updates need not search the page
 * for them. The markup is parsed into a template at the first call and copied from there. A row
 * has the cells of all modes; which of them are visible is not decided here.
 */
import { html, setHtml } from '../../core/dom';
import type { NumericField } from '../box-numbers/rows';

export interface RowElements {
  row: HTMLTableRowElement;
  note: HTMLInputElement;
  fields: Record<NumericField, HTMLInputElement>;
  subtotal: HTMLTableCellElement;
  remove: HTMLButtonElement;
  /** The mode whose headings its fields are named after. */
  labelledFor?: string;
}

/**
 * Column and field names differ: `unit-price` is the column of `unitPrice`.
 */
const numberCell = (column: string, field: NumericField) =>
  html`<td data-column="${column}"><input type="text" data-field="${field}" inputmode="decimal" enterkeyhint="next" autocomplete="off"></td>`;

const rowMarkup = html`<tr>
  <td data-column="note"><input type="text" data-field="product" enterkeyhint="next" autocomplete="off"></td>
  ${numberCell('boxes', 'boxes')}${numberCell('units', 'units')}${numberCell('unit-price', 'unitPrice')}
  <td data-column="subtotal"></td>
  <td data-column="action"><button class="key bare close-sign" type="button" data-delete-row>×</button></td>
</tr>`;

const template = document.createElement('template');

export function createRow(): RowElements {
  if (!template.innerHTML) setHtml(template, rowMarkup);
  // Uses `row`, which is declared further down; that works because nothing calls it before `row`
  // is set. Missing markup throws here, not at some later update.
  const part = <Part extends Element>(selector: string): Part => {
    const found = row.querySelector<Part>(selector);
    if (!found) throw new Error(`A row has no ${selector}.`);
    return found;
  };
  const copy = document.importNode(template.content, true);
  const row = copy.querySelector('tr') ?? document.createElement('tr');
  return {
    row,
    note: part('[data-field="product"]'),
    fields: {
      boxes: part('[data-field="boxes"]'),
      units: part('[data-field="units"]'),
      unitPrice: part('[data-field="unitPrice"]'),
    },
    subtotal: part('[data-column="subtotal"]'),
    remove: part('[data-delete-row]'),
  };
}
