/*
 * Draws the supplier's list as a table to be mapped and filled in, one page of rows at a time.
 * `presentList` joins what is held in `work` with the present values of the page's fields, and
 * both the guess at the number format and the drawing start from it. Controls in the table carry
 * `data-pti-` attributes with their column, field or cell key; by these the focused one is found
 * again after a redraw. `work.page` says which rows are drawn, and `showRow` changes it before it
 * draws.
 */
import { $, html, type Markup, rawHtml, setHtml } from '../../core/dom';
import { count } from '../../ui/numbers/amounts';
import { importFields, isNewProductField, type NewProductField, newProductFields } from '../price-table-list/fields';
import { likelyFormat } from '../price-table-list/numbers';
import { addedFields, type SupplierList, shownValue, writtenPrices } from '../price-table-list/supplier-list';
import { addedKey, cellKey, pageCount, rowsOnPage, work } from '../price-table-list/work';
import { refreshControls } from './controls';

interface Choice {
  code: string;
  name: string;
}

/**
 * An empty or absent field gives NaN, not the 0 that `Number('')` would give. NaN equals no row
 * and fails every comparison, so no row is then drawn as header or as data.
 */
const numberOf = (id: string): number => Number($<HTMLInputElement>(id)?.value || Number.NaN);

/** The list with what the user has chosen and typed so far; null until one was read. */
export function presentList(): SupplierList | null {
  if (!work.table) return null;
  // `mapping` and `addedValues` are the same objects as in `work`, not copies: later edits show in
  // a list taken earlier, while the field values below stay as they were read.
  const { table, numericCells, mapping, cellEdits, addedValues } = work;
  return {
    ...{ rows: table.rows, numericCells, mapping, cellEdits, addedValues },
    headerRow: numberOf('#ptiHeader'),
    firstRow: numberOf('#ptiStart'),
    format: $<HTMLSelectElement>('#ptiFormat')?.value ?? 'ar',
    createsMissing: $<HTMLInputElement>('#ptiCreate')?.checked === true,
  };
}

/** The prices tell how the list writes its numbers, until the user does. */
export function chooseFormat(): void {
  const [list, format] = [presentList(), $<HTMLSelectElement>('#ptiFormat')];
  if (list && format && !work.isFormatChosen) format.value = likelyFormat(writtenPrices(list));
}

/**
 * Null means that the field is typed freely. An empty array still makes a select, as happens while
 * the metadata isn't loaded.
 */
function choicesOf(field: NewProductField): readonly Choice[] | null {
  if (field === 'category_code') return work.metadata?.categories ?? [];
  if (field === 'unit_code') return work.metadata?.units ?? [];
  return null;
}

const option = (value: string, label: string, chosen: string): Markup =>
  html`<option value="${value}" ${value === chosen && rawHtml('selected')}>${label}</option>`;

/** What a new product needs, to be typed or chosen. `place` is the name that the page knows the field by. */
function input(field: NewProductField, value: string, place: Markup, hint: string = newProductFields[field]): Markup {
  const choices = choicesOf(field);
  if (!choices) {
    const keys = { barcode: 'numeric', name: 'text' }[field as string] ?? 'decimal';
    return html`<input class="pti-input" ${place} value="${value}" aria-label="${hint}" placeholder="${hint}" autocomplete="off" inputmode="${keys}">`;
  }
  // A code that isn't among the choices gets an option of its own. Without it the select would
  // fall back to another option and hide what the list says: with choices A and B, the value X is
  // drawn as X, hint, A, B.
  const isKnown = value === '' || choices.some(({ code }) => code === value);
  return html`<select class="pti-input" ${place} aria-label="${hint}">
    ${!isKnown && option(value, value, value)}${option('', hint, value)}
    ${choices.map(({ code, name }) => option(code, `${name} ${code}`, value))}
  </select>`;
}

function columnHead(column: number, title: string): Markup {
  const chosen = work.mapping.get(column) ?? '';
  return html`<th scope="col" class="${chosen && `pti-mapped ${chosen === 'retail_price' ? 'price' : ''}`}">
    <span class="pti-column"><small>列 ${column + 1}</small><b class="one-line" title="${title}">${title || '（无标题）'}</b></span>
    <select class="box" data-pti-column="${column}" aria-label="列${column + 1}字段">
      ${option('', '请选择字段 / 忽略', chosen)}${Object.entries(importFields).map(([field, label]) => option(field, label, chosen))}
    </select>
  </th>`;
}

/**
 * Head of a column that the list lacks. Its input stands for the whole column and is filled from
 * `work.wholeColumns`, apart from the values of single rows.
 */
function addedHead(field: NewProductField): Markup {
  const place = html`data-pti-whole="${field}"`;
  return html`<th scope="col" class="pti-added">
    <span class="pti-column"><small>新增必填</small><b>${newProductFields[field]}</b></span>
    ${input(field, work.wholeColumns.get(field) ?? '', place, '整列')}
  </th>`;
}

function cell(list: SupplierList, row: number, column: number, isData: boolean): Markup {
  const field = list.mapping.get(column);
  const value = shownValue(list, row, column);
  const look = field === 'retail_price' ? 'price' : field ? 'pti-mapped' : '';
  // An input needs all of these: a data row, the wish to create missing products, and a column
  // mapped to a field of a new product. Other cells are plain text.
  if (isData && list.createsMissing && field && isNewProductField(field))
    return html`<td class="${look}">${input(field, value, html`data-pti-cell="${cellKey(row, column)}"`)}</td>`;
  return html`<td class="${look}" title="${value}">${value}</td>`;
}

function addedCell(list: SupplierList, row: number, field: NewProductField, isData: boolean): Markup {
  if (!isData) return html`<td class="pti-added">—</td>`;
  // The list has no column for this value, so its key is made of row and field.
  const key = addedKey(row, field);
  return html`<td class="pti-added">${input(field, list.addedValues.get(key) ?? '', html`data-pti-added="${key}"`)}</td>`;
}

function bodyRow(list: SupplierList, row: number, columns: number[], added: NewProductField[]): Markup {
  // `headerRow` and `firstRow` count from 1, `row` from 0. With header 1 and first row 2, row 0 is
  // the header and row 1 the first data. A row that is both looks like a header but keeps its
  // inputs.
  const isHeader = row === list.headerRow - 1;
  const isData = row >= list.firstRow - 1;
  const look = isHeader ? 'pti-header' : isData ? '' : 'pti-above';
  return html`<tr class="${look}" data-pti-row="${row}">
    <th scope="row">${row + 1}</th>
    ${columns.map((column) => cell(list, row, column, isData))}
    ${added.map((field) => addedCell(list, row, field, isData))}
  </tr>`;
}

/** The control that has the cursor is drawn anew with the rest: it is known again by its place. */
function keepingCursor(area: Element, draw: () => void): void {
  // Must be read before `draw`, which replaces the focused element.
  const focused = area.contains(document.activeElement) ? document.activeElement : null;
  const place = [...(focused?.attributes ?? [])].find(({ name }) => name.startsWith('data-pti-'));
  draw();
  if (place) area.querySelector<HTMLElement>(`[${place.name}="${CSS.escape(place.value)}"]`)?.focus();
}

export function drawTable(): void {
  const list = presentList();
  const area = $('#ptiRaw');
  if (!list || !area) return;
  // The page may lie outside the present list: page 7 of 3 pages becomes 2, the last one counted
  // from 0.
  work.page = Math.min(Math.max(work.page, 0), pageCount() - 1);
  const { rows } = list;
  // Rows may differ in length, and the longest sets the columns: lengths 3, 5 and 4 give 5.
  const width = rows.reduce((widest, { length }) => Math.max(widest, length), 0);
  const columns = Array.from({ length: width }, (_, column) => column);
  const header = rows[list.headerRow - 1] ?? [];
  const added = addedFields(list);
  const first = work.page * rowsOnPage;
  // Indices count through the whole list, not the page, so the keys of edited cells stay the same
  // on whichever page they are drawn.
  const shown = rows.slice(first, first + rowsOnPage).map((_, index) => first + index);
  keepingCursor(area, () =>
    setHtml(
      area,
      html`<thead><tr><th scope="col">行</th>${columns.map((column) => columnHead(column, header[column]?.trim() ?? ''))}${added.map(addedHead)}</tr></thead>
      <tbody>${shown.map((row) => bodyRow(list, row, columns, added))}</tbody>`,
    ),
  );
  const total = $('#ptiCount');
  if (total) total.textContent = `共 ${count(work.table?.row_count ?? 0)} 行`;
  const page = $('#ptiPage');
  if (page) page.textContent = `${work.page + 1} / ${pageCount()}`;
  refreshControls();
}

/** Turns to the page with the row and shows where it is. */
export function showRow(row: number): void {
  const page = Math.floor(row / rowsOnPage);
  if (page !== work.page) {
    work.page = page;
    drawTable();
  }
  // Looked up after the possible redraw, as that replaces the rows. A row that isn't drawn gives
  // null, and then just the old mark is removed.
  const found = $(`[data-pti-row="${row}"]`);
  for (const other of document.querySelectorAll('#ptiRaw .pti-found')) other.classList.remove('pti-found');
  found?.classList.add('pti-found');
  found?.scrollIntoView({ block: 'center' });
}
