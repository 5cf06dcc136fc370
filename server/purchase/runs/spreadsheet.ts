/*
 * Writes the offers that a search finds into an xlsx workbook and returns its bytes, without
 * touching the disk. `resultsSpreadsheet` gets the offers and their metrics, then passes every row
 * through the table of columns, whose order is the order in the sheet. `cellOf` decides by the
 * type of each value whether a number, a text or nothing is written. A new column therefore needs
 * just one entry in that table.
 */
import { type CellObject, utils, type WorkSheet, write } from '@e965/xlsx';
import type { Database } from 'better-sqlite3';
import type { PurchaseResultRow } from '../../../contract/purchase';
import { matchedOffersAt } from './matched-offers';
import { type ResultsSearch, resultsFound } from './result-questions';
import { rowsWithMetrics, storeMetrics } from './store-metrics';

interface Column {
  title: string;
  /**
   * The type returned decides the cell: a number stays a number that can be reckoned with, a text
   * stays text.
   */
  value: (row: PurchaseResultRow) => string | number | null | undefined;
  /**
   * Used for numbers only; texts always get the text format.
   */
  format?: string;
  /**
   * In characters; 11 where absent.
   */
  width?: number;
}

const money = '#,##0.00';
/** For numbers that are percents already. */
const percent = '0.00"%"';

const columns: readonly Column[] = [
  { title: '分析', value: (row) => row.result_status },
  { title: 'EAN', value: (row) => row.ean, width: 15 },
  { title: '货号', value: (row) => row.supplier_key, width: 12 },
  { title: '本店条码', value: (row) => row.match_barcode, width: 15 },
  { title: '本店商品名', value: (row) => row.database_name, width: 36 },
  { title: '规格', value: (row) => row.specification },
  { title: '单位', value: (row) => row.unit },
  { title: '供方商品名', value: (row) => row.supplier_name, width: 36 },
  { title: '本店售价', value: (row) => row.retail_price, format: money },
  { title: '参考进价', value: (row) => row.reference_cost, format: money },
  { title: '供货单价', value: (row) => row.unit_price, format: money },
  { title: '进价差异', value: (row) => row.cost_change_percent, format: percent },
  { title: '每件差价', value: (row) => row.profit, format: money },
  { title: '利润', value: (row) => row.markup, format: '0%' },
  { title: '供货情况', value: stockText },
  { title: '最少订购量', value: (row) => row.min_quantity, format: 'General' },
  { title: '批量价', value: tierText, width: 30 },
  { title: '本店库存', value: (row) => row.store_stock, format: 'General' },
  { title: '近30天卖出', value: (row) => row.sales_30_days, format: 'General' },
  { title: '近60天卖出', value: (row) => row.sales_60_days, format: 'General' },
  { title: '近180天卖出', value: (row) => row.sales_180_days, format: 'General' },
  { title: '成本价', value: (row) => row.cost_price, format: money },
  { title: '费用', value: (row) => row.total_fee_percent, format: percent },
  { title: '商品利润', value: (row) => row.store_profit_percent, format: percent },
  { title: '税后价', value: (row) => row.after_tax_price, format: money },
  { title: '商品链接', value: (row) => row.product_url, width: 40 },
  { title: '目录页码', value: (row) => row.source_page },
];

function stockText(row: PurchaseResultRow): string {
  // Asked first, because `in_stock` alone would show an unknown stock as sold out whenever it is
  // falsy.
  if (row.stock_unknown) return '没有库存资料';
  return row.in_stock ? '有库存' : '缺货';
}

/**
 * All tiers share one cell, so they are written as text with Argentine separators: 12 pieces at
 * 12345.5 give "12 件起 12.345,50". Without tiers the text is empty and the cell is left out.
 */
function tierText({ price_tiers }: PurchaseResultRow): string {
  const price = (amount: number): string => amount.toLocaleString('es-AR', { minimumFractionDigits: 2 });
  return price_tiers.map((tier) => `${tier.minimum_quantity} 件起 ${price(tier.unit_price)}`).join('；');
}

/** All offers of a run. `note` says what people should know of its prices and stands above them. */
export function resultsSpreadsheet(db: Database, { note, ...search }: ResultsSearch & { note: string }): Uint8Array {
  // The search yields positions, and the offers are then read for just these.
  const offers = matchedOffersAt(db, search.runId, resultsFound(db, search));
  const rows = rowsWithMetrics(db, offers, storeMetrics, search.today);
  const sheet: WorkSheet = utils.aoa_to_sheet([]);
  // The note takes a row of its own only if there is one, so `head` has one row or two, and what
  // follows counts from its length.
  const head = [...(note ? [[textCell(note)]] : []), columns.map(({ title }) => textCell(title))];
  utils.sheet_add_aoa(sheet, [...head, ...rows.map((row) => columns.map((column) => cellOf(column, row)))]);
  sheet['!cols'] = columns.map(({ width = 11 }) => ({ wch: width }));
  // Rows and columns count from 0. With a note and three offers the last row is 2 - 1 + 3 = 4, the
  // fifth in the sheet, and the filter covers A2:AA5. It begins at the titles, so the note stays
  // out of it.
  const last = utils.encode_cell({ r: head.length - 1 + rows.length, c: columns.length - 1 });
  sheet['!autofilter'] = { ref: `${utils.encode_cell({ r: head.length - 1, c: 0 })}:${last}` };
  const book = utils.book_new();
  utils.book_append_sheet(book, sheet, '采购分析');
  // `bookSST` stores a text that occurs in many rows only once.
  return write(book, { type: 'buffer', bookType: 'xlsx', bookSST: true, compression: true });
}

/** Stays text, whatever it begins with, and also when somebody edits it. */
const textCell = (text: string): CellObject => ({ t: 's', v: text, z: '@' });

function cellOf({ value, format }: Column, row: PurchaseResultRow): CellObject | null {
  const content = value(row);
  // Compared one by one, because a plain test for falsy values would also drop 0, and a stock of 0
  // has to be seen.
  if (content === null || content === undefined || content === '') return null;
  return typeof content === 'number' ? { t: 'n', v: content, z: format } : textCell(content);
}
