/*
 * Brings the table's head row in line with the current settings and sort. dressHeads writes each
 * head, puts the cells in order and then has the fonts fitted; measuring has to come last, since
 * it depends on the labels and widths just written. The settings and sort shown last are
 * remembered as objects, so a call that finds the same two does nothing.
 */
import type { PurchaseColumnKey } from '../../../contract/purchase';
import { html, type Markup, setHtml } from '../../core/dom';
import type { PurchaseResultsSort } from '../services';
import { cellsOf, putInOrder } from './cell-order';
import { isSalesColumn, leastWidth, type PurchaseTableColumn } from './columns';
import { current, resultsTable, tableHost } from './current';
import { fitHeaderFont, greatestWidth, type PurchaseTableSettings } from './settings';

/** The heads of the analysis: each sorts by its column, and its right edge can be moved. */

const descriptions: Partial<Record<PurchaseColumnKey, string>> = {
  ean: '商品条码；没有条码时是供应商的货号',
  reference_cost: '本店售价除去商品利润后，最多可以付的进价',
  unit_price: '供应商现在的单件价格',
  cost_change_percent: '供货单价相对参考进价的差幅；负数更便宜，正数更贵',
  profit: '本店售价减去供货单价',
  markup: '每件差价占供货单价的百分比',
  stock: '供应商有没有货',
  min_quantity: '按这个单价，至少要订购的件数',
  source: '打开供应商的商品页或价目表',
  cost_price: '商品资料中的成本价',
  total_fee_percent: '商品资料中的总费用',
  store_profit_percent: '商品资料中设定的利润',
  after_tax_price: '商品资料保存的税后价',
};

function titleOf({ key, label }: PurchaseTableColumn): string {
  const note = isSalesColumn(key) ? '本店实际卖出的数量' : key === 'store_stock' && '本店现有库存，最多缓存30秒';
  // Parts that don't apply are undefined or false and drop out, so a column without description or
  // note has just its label and the hint about sorting.
  return [label, descriptions[key], '点击排序，再点一次反向', note].filter(Boolean).join('；');
}

/**
 * Text and arrow are left empty and filled in by dressHead, so a label that the user typed goes in
 * as plain text and not as markup.
 */
const content = ({ key }: PurchaseTableColumn): Markup =>
  html`<button class="pa-header-label" type="button"><span class="pa-header-text"></span><span class="pa-sort-arrow" aria-hidden="true"></span></button><span class="pa-column-resizer" data-pa-resize="${key}" role="separator" tabindex="0" aria-orientation="vertical" aria-valuemax="${greatestWidth}"></span>`;

const signs = {
  asc: { arrow: '▲', order: 'ascending' },
  desc: { arrow: '▼', order: 'descending' },
  none: { arrow: '↕', order: 'none' },
} as const;

function setText(element: Element | null, text: string): void {
  // Writing textContent replaces the text node even where the text is the same.
  if (element && element.textContent !== text) element.textContent = text;
}

/** What is there already stays: the user may be holding the edge, or be on it with the keyboard. */
function dressHead(cell: HTMLElement, column: PurchaseTableColumn, sort: PurchaseResultsSort | null): void {
  const { key, label, width, visible } = column;
  const { arrow, order } = signs[sort?.key === key ? sort.direction : 'none'];
  if (!cell.querySelector('.pa-header-label')) setHtml(cell, content(column));
  cell.hidden = !visible;
  cell.style.width = `${width}px`;
  cell.ariaSort = order;
  cell.title = titleOf(column);
  setText(cell.querySelector('.pa-header-text'), label);
  setText(cell.querySelector('.pa-sort-arrow'), arrow);
  const edge = cell.querySelector('.pa-column-resizer');
  if (!edge) return;
  edge.ariaLabel = `调整${label}的列宽`;
  // The least width depends on column and device: 300 for database_name on the desktop, 120 on the
  // phone, 48 for the others. The greatest is one for all and stands in the markup.
  edge.ariaValueMin = String(leastWidth(key, tableHost()));
  edge.ariaValueNow = String(width);
}

/** Between the text and the sort arrow. */
const arrowDistance = 6;
/** Of two lines the longer one has about so much of the text. */
const longerLine = 0.6;
/** Smaller ones nobody reads on a phone at arm's length. */
const leastSize = 12;

/**
 * Expects the label to stand at the full headerFont, as widths are scaled from there. With a font
 * of 16, 80 pixels inside, an arrow of 10 and a text of 100, 64 pixels are available. The
 * proportional size lies below 12 and is raised to 12, where the text still needs 75, so the head
 * is tight. On two lines the longer needs about 60 of the 80, and 16 fits again.
 */
function fittingSize(label: HTMLElement, headerFont: number): { size: number; isTight: boolean } {
  const { paddingLeft, paddingRight } = getComputedStyle(label);
  const inside = label.clientWidth - Number.parseFloat(paddingLeft) - Number.parseFloat(paddingRight);
  const arrow = label.querySelector<HTMLElement>('.pa-sort-arrow')?.offsetWidth ?? 0;
  const text = label.querySelector<HTMLElement>('.pa-header-text')?.offsetWidth ?? 0;
  const available = inside - arrow - arrowDistance;
  const fit = (room: number, needed: number): number => Math.max(leastSize, fitHeaderFont(headerFont, room, needed));
  const size = fit(available, text);
  // The pixel on top allows for clientWidth and offsetWidth being rounded to whole pixels.
  const isTight = (text * size) / headerFont > Math.max(0, available) + 1;
  return { size: isTight ? fit(inside, text * longerLine) : size, isTight };
}

/** Writes and measures in turns, so that the page is laid out once for all heads. */
function fitFonts(heads: readonly HTMLElement[], headerFont: number): void {
  const labels = heads.flatMap((head) => [...head.querySelectorAll<HTMLElement>('.pa-header-label')]);
  const setSize = (label: HTMLElement, size: number, isTight: boolean): void => {
    label.style.setProperty('--pa-header-fit-size', `${size}px`);
    label.classList.toggle('is-tight', isTight);
  };
  // Back to full size first, or a second call would measure text that the first one has already
  // shrunk.
  for (const label of labels) setSize(label, headerFont, false);
  const fitting = labels.map((label) => [label, fittingSize(label, headerFont)] as const);
  for (const [label, { size, isTight }] of fitting) setSize(label, size, isTight);
}

/** What the heads show; null while nobody could see and measure them. */
let dressedFor: { settings: PurchaseTableSettings; sort: PurchaseResultsSort | null } | null = null;

export function dressHeads(): void {
  const table = resultsTable();
  const row = table?.tHead?.rows[0];
  const { settings, sort } = current;
  if (!table || !row || (dressedFor?.settings === settings && dressedFor.sort === sort)) return;
  const shown = settings.columns.filter(({ visible }) => visible);
  // Hidden columns add nothing: 120 and 80 with a hidden 160 between them make 200.
  const width = shown.reduce((sum, column) => sum + column.width, 0);
  table.dataset.purchaseSettings = '';
  table.style.setProperty('width', `${width}px`, 'important');
  const cells = cellsOf(row);
  // In the order of the settings and with the hidden heads among them, since these have to be put
  // in their places too. A column without a cell is passed over.
  const heads = settings.columns.flatMap((column) => {
    const cell = cells.get(column.key);
    if (cell) dressHead(cell, column, sort);
    return cell ?? [];
  });
  putInOrder(row, heads);
  // Hidden heads take up no room, so there is nothing to measure in them.
  fitFonts(
    heads.filter(({ hidden }) => !hidden),
    settings.headerFont,
  );
  // A row without width was measured as 0 throughout. Forgetting it makes the next call do the
  // work again, when the table may be visible.
  dressedFor = row.offsetWidth > 0 ? { settings, sort } : null;
}
