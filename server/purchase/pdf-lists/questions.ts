/*
 * Answers questions about stored price lists from the database and writes nothing. The SQL
 * fragments at the top are shared: the counts, the listing of unbound articles and the retail
 * prices in combinations rest on one rule for which product a supplier's code stands for. Taxes,
 * profit and markup of a combination are worked out afterwards in JavaScript.
 */
import type { Database } from 'better-sqlite3';
import type { PdfCatalog, PdfCombo, PdfItem } from '../../../contract/price-lists';
import { profitClass } from '../runs/result-row';
import { isOffered } from './offers';
import { withTaxes } from './taxes';

type ListRow = Omit<PdfCatalog, 'id' | 'unread_lines' | 'is_offered' | 'unbound_count'> & {
  id: number;
  unread_lines: string;
  is_offered: 0 | 1;
};

/** The shop's product that an article's code stands for. */
const boundProduct = `sku_bindings b JOIN products p ON p.barcode = b.barcode
  WHERE b.is_primary AND b.supplier = l.supplier AND b.sku = i.code`;
/**
 * Like boundProduct it names l and i, so it fits only into queries that call pdf_lists l and
 * pdf_items i.
 */
const isBound = `EXISTS (SELECT 1 FROM ${boundProduct})`;

/**
 * The left join keeps lists that have no articles yet, with both counts at 0. The only placeholder
 * is the one inside isOffered: it takes the present time, which has to be bound before whatever a
 * WHERE adds.
 */
const selectLists = `
  SELECT l.id, l.name, l.region, l.template, l.status, l.pages_read, l.page_count, l.unread_count, l.unread_lines, l.valid_from,
    l.valid_to, l.tax_mode, l.tax_rate, ${isOffered} AS is_offered, l.error, count(i.code) AS item_count,
    count(CASE WHEN ${isBound} THEN 1 END) AS matched_count
  FROM pdf_lists l LEFT JOIN pdf_items i ON i.list = l.id`;

const listOf = ({ id, unread_lines, is_offered, ...list }: ListRow): PdfCatalog => ({
  ...list,
  id: String(id),
  unbound_count: list.item_count - list.matched_count,
  unread_lines: JSON.parse(unread_lines),
  is_offered: is_offered === 1,
});

function pdfItems(db: Database, list: number, offset: number, limit: number): PdfItem[] {
  // None of these has a product: one whose code still has a binding is shown as deleted, the
  // others as unbound. Position gives the pages of limit and offset a fixed order.
  const rows = db
    .prepare<number[], Omit<PdfItem, 'search_name' | 'search_specification'>>(
      `SELECT i.page, i.code, i.name, i.detail, i.units_per_box, i.box_count, i.price, i.original_price,
         iif(EXISTS (SELECT 1 FROM sku_bindings b WHERE b.supplier = l.supplier AND b.sku = i.code), '商品已删除', '未绑定') AS status
       FROM pdf_lists l JOIN pdf_items i ON i.list = l.id WHERE l.id = ? AND NOT ${isBound}
       ORDER BY i.position LIMIT ? OFFSET ?`,
    )
    .all(list, limit, offset);
  return rows.map((row) => ({
    ...row,
    search_name: row.name,
    // Rates and dates in further columns say nothing of the product.
    search_specification: /\p{L}{3}/u.test(row.detail) ? row.detail : '',
  }));
}

interface ComboRow {
  page: number;
  name: string;
  price: number;
  items: string;
  tax_mode: PdfCatalog['tax_mode'];
  tax_rate: number;
}

interface ComboArticle {
  name: string;
  units_per_box: number;
  retail_price: number | null;
}

function pdfCombos(db: Database, list: number): PdfCombo[] {
  // Gives undefined for a code that the list doesn't have, and a null retail_price for an article
  // without a product.
  const article = db.prepare<[number, string], ComboArticle>(
    `SELECT i.name, i.units_per_box, (SELECT p.retail_price FROM ${boundProduct}) AS retail_price
     FROM pdf_lists l JOIN pdf_items i ON i.list = l.id WHERE l.id = ? AND i.code = ?`,
  );
  const combos = db
    .prepare<[number], ComboRow>(
      `SELECT c.page, c.name, c.price, c.items, l.tax_mode, l.tax_rate FROM pdf_combos c JOIN pdf_lists l ON l.id = c.list
       WHERE c.list = ? ORDER BY c.position`,
    )
    .all(list);
  return combos.map(({ page, name, price, items, ...taxes }) => {
    const parts: { code: string; boxes: number }[] = JSON.parse(items);
    const found = parts.map(({ code, boxes }) => ({ code, boxes, article: article.get(list, code) }));
    // A retail price of 1500, 12 in a box and 2 boxes make 36,000. A part without an article or a
    // price counts as 0, which below turns the whole total to null instead of understating it.
    const sold = found.map(({ boxes, article: sale }) =>
      sale ? (sale.retail_price ?? 0) * sale.units_per_box * boxes : 0,
    );
    const purchase_total = withTaxes(price, taxes);
    const sales_total = sold.every((amount) => amount > 0) ? sold.reduce((sum, amount) => sum + amount, 0) : null;
    const profit = sales_total === null ? null : sales_total - purchase_total;
    // Profit is set against the purchase: bought for 100 and sold for 130 gives 0.3.
    const markup = profit === null ? null : profit / purchase_total;
    return {
      status: markup === null ? '未匹配' : profitClass(markup),
      ...{ name, page, purchase_total, sales_total, profit, markup },
      items: found.map(({ code, boxes, article: known }) => ({
        name: known?.name ?? code,
        units_per_box: known?.units_per_box ?? 1,
        box_count: boxes,
      })),
    };
  });
}

/** Answered in a reader thread. */
export const pdfListQuestions = {
  /** The newest first. */
  pdfLists: (db: Database, now: number): PdfCatalog[] =>
    db.prepare<[number], ListRow>(`${selectLists} GROUP BY l.id ORDER BY l.id DESC`).all(now).map(listOf),

  pdfList(db: Database, id: number, now: number): PdfCatalog | undefined {
    // Because of the grouping an unknown id gives no row; a bare count would give one, full of
    // nulls.
    const row = db.prepare<[number, number], ListRow>(`${selectLists} WHERE l.id = ? GROUP BY l.id`).get(now, id);
    return row && listOf(row);
  },

  /** Articles whose codes stand for no product of the shop. */
  pdfItems: (db: Database, page: { list: number; offset: number; limit: number }): PdfItem[] =>
    pdfItems(db, page.list, page.offset, page.limit),

  pdfCombos,
};
