/*
 * Sets up the page fragment and the server answers that the picker's tests run on. A row is made
 * from one number that fixes barcode, price and time of change together, so a test can foretell
 * any order of them. The two answer functions register handlers in `answers` under the name of the
 * request, and a test calls them again to change what the server holds.
 */
import type { LabelProductPage, LabelProductRow, SelectionRequest } from '../../../contract/label-print';
import type { ApiOptions } from '../../core/requests/options';
import found from '../picker-table/search-results.html?raw';
import settings from '../picker-table/settings.html?raw';
import { answers } from '../workbench-under-test';
import categories from './categories.html?raw';
import panel from './panel.html?raw';

/** For page tests: products to choose from. */

export const markup = `<section id="labels" class="active"><p id="lpStatus"></p>
  <div data-label-section="print">${panel}${categories}${found}${settings}</div></section>`;

/** Numbered from the newest change to the oldest. */
export const productRow = (number: number, changes: Partial<LabelProductRow> = {}): LabelProductRow => ({
  barcode: `779${number}`,
  gid: number,
  name: `Producto ${number}`,
  retail_price: number,
  label_pending: true,
  source_updated_at: new Date(Date.UTC(2026, 8, 7) - number * 60_000).toISOString(),
  ...changes,
});

export const productRows = (count: number, first = 1): LabelProductRow[] =>
  Array.from({ length: count }, (_, index) => productRow(first + index));

/**
 * Counts on through all tests of a run, so no two first pages share a query name.
 */
let queries = 0;

/** The server answers with pages of these products, and keeps the result under a name of its own. */
export function answerProducts(rows: readonly LabelProductRow[]): void {
  answers.set('products', (_: ApiOptions, path: string): LabelProductPage => {
    const asked = new URLSearchParams(path.split('?')[1]);
    // A cursor such as `query-3.200` carries the name and the offset; without one a new name
    // starts at 0. With 450 rows and a limit of 200 the pages begin at 0, 200 and 400, and the
    // last has no cursor because 600 isn't below 450.
    const [query = '', offset = '0'] = asked.get('cursor')?.split('.') ?? [`query-${++queries}`];
    const end = Number(offset) + Number(asked.get('limit'));
    const next_cursor = end < rows.length ? `${query}.${end}` : null;
    return { query_id: query, total: rows.length, items: rows.slice(Number(offset), end), next_cursor };
  });
}

export function answerSelection(): void {
  answers.set('selection', ({ body }: ApiOptions) => {
    const { selected }: SelectionRequest = JSON.parse(String(body));
    return { items: selected.map((barcode) => ({ barcode, gid: 1, expected_version: 'now' })) };
  });
}
