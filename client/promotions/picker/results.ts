/*
 * Draws the found products as a table, with sorting buttons in its head and one row for each
 * product. It keeps no state: order, selection and sorting come in through the view, and presses
 * go out through `sortBy` and `choose`. A change is shown by building a new table, not by updating
 * this one.
 */
import { money } from '../../ui/numbers/amounts';
import { specificationLabel } from '../kit/specification';
import type { PromotionCatalogProduct } from '../lists';
import type { PickerSort, SortKey } from './search';

/**
 * Head and rows both follow this order, so captions and cells stay aligned. The keys also form the
 * class names.
 */
const columns: readonly [SortKey, string][] = [
  ['selected', '已选'],
  ['name', '商品名称'],
  ['specification', '规格'],
  ['price', '原价'],
];

interface ResultsView {
  readonly products: readonly PromotionCatalogProduct[];
  readonly selected: ReadonlySet<string>;
  readonly sort: PickerSort;
  sortBy(key: SortKey): void;
  choose(product: PromotionCatalogProduct): void;
}

export function resultsTable(view: ResultsView): HTMLTableElement {
  const table = document.createElement('table');
  table.ariaLabel = '找到的商品';
  const head = table.createTHead().insertRow();
  head.append(...columns.map(([key, caption]) => headerCell(key, caption, view)));
  table.createTBody().append(...view.products.map((product) => productRow(product, view)));
  return table;
}

/**
 * `sortBy` is taken out of the view and called bare, so it must not depend on `this`; `choose` in
 * `productRow` likewise.
 */
function headerCell(key: SortKey, caption: string, { sort, sortBy }: ResultsView): HTMLElement {
  const cell = document.createElement('th');
  const button = document.createElement('button');
  const isSorted = key === sort.key;
  const isAscending = sort.direction === 1;
  cell.scope = 'col';
  cell.className = `preview-picker-${key}`;
  cell.classList.toggle('sorted', isSorted);
  if (isSorted) cell.ariaSort = isAscending ? 'ascending' : 'descending';
  button.type = 'button';
  // The picker finds the same header by this key after redrawing, to return the focus.
  button.dataset.sortKey = key;
  button.ariaLabel = `按${caption}排序`;
  const arrow = document.createElement('span');
  arrow.className = 'arrow';
  arrow.textContent = isSorted ? (isAscending ? '▲' : '▼') : '↕';
  button.append(caption, arrow);
  button.addEventListener('click', () => sortBy(key));
  cell.append(button);
  return cell;
}

function productRow(product: PromotionCatalogProduct, { selected, choose }: ResultsView): HTMLTableRowElement {
  const { barcode, product_name: name } = product;
  const isChosen = selected.has(barcode);
  const row = document.createElement('tr');
  row.dataset.barcode = barcode;
  row.className = isChosen ? 'preview-picker-selected chosen' : '';
  const button = document.createElement('button');
  button.type = 'button';
  button.className = 'key dense';
  button.textContent = isChosen ? '已选' : '添加';
  button.ariaLabel = `${isChosen ? '已选商品' : '添加商品'} ${name || barcode}`;
  // Disabling also keeps it out of the picker's search for a single button left to press.
  button.disabled = isChosen;
  // The record type demands a cell for every sort key. Strings are appended as text, so a name
  // with angle brackets isn't read as markup.
  const cells: Record<SortKey, Node | string> = {
    selected: button,
    name: name || barcode,
    specification: specificationLabel(product) || '—',
    price: money(product.retail_price),
  };
  for (const [key] of columns) {
    const cell = row.insertCell();
    cell.className = `preview-picker-${key}${key === 'price' || key === 'name' ? ` ${key}` : ''}`;
    cell.append(cells[key]);
  }
  // The whole row can be pressed; once, for the answer draws the list anew.
  if (!isChosen) row.addEventListener('click', () => choose(product), { once: true });
  return row;
}
