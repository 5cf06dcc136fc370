import type { Database } from 'better-sqlite3';
import { priceListPaths, type TaxMode } from '../../../contract/price-lists';
import { supplierNames } from '../../../contract/purchase';
import type { Id } from '../../../contract/values';
import { beginRun, endRun, recountMatches, type SupplierOffer, storeCombos, storeOffers } from '../runs/runs';
import type { ListCombo } from './page-combos';
import { withTaxes } from './taxes';

interface OfferedList {
  id: number;
  supplier: string;
  region: string;
  valid_from: string | null;
  valid_to: string | null;
  tax_mode: TaxMode;
  tax_rate: number;
  /** Null while the analysis shows nothing of it. */
  run: Id | null;
}

/** The list `l` at the time `?`. */
export const isOffered = `(l.is_offered
  AND (l.run IS NULL OR EXISTS (SELECT 1 FROM price_runs r WHERE r.id = l.run AND r.expires_at > ?)))`;

interface BoundItem {
  code: string;
  name: string;
  page: number;
  price: number;
  least: number;
}

/** From now on the analysis shows the prices of this list for its region, in place of the former list's. */
export function offerList(db: Database, resourceId: Id, id: number, now: number): void {
  db.transaction(() => {
    db.prepare(
      `UPDATE pdf_lists SET is_offered = (pdf_lists.id = chosen.id), run = NULL FROM pdf_lists chosen
       WHERE chosen.id = ? AND pdf_lists.supplier = chosen.supplier AND pdf_lists.region = chosen.region`,
    ).run(id);
    for (const list of offeredLists(db, now)) if (list.id === id) offer(db, resourceId, list, now);
  })();
}

/** After a wholesaler's codes were bound to other products. */
export function renewOffers(db: Database, resourceId: Id, supplier: string, now: number): void {
  db.transaction(() => {
    for (const list of offeredLists(db, now)) if (list.supplier === supplier) offer(db, resourceId, list, now);
    recountMatches(db, supplier);
  })();
}

/** One whose prices were shown and no longer are has been followed by others, or is old: only the buyer brings it back. */
const offeredLists = (db: Database, now: number): OfferedList[] =>
  db
    .prepare<[number], OfferedList>(
      `SELECT id, supplier, region, valid_from, valid_to, tax_mode, tax_rate, run FROM pdf_lists l WHERE ${isOffered}`,
    )
    .all(now);

/** What is bound already stays as it is shown; what was bound since is added. */
function offer(db: Database, resourceId: Id, list: OfferedList, now: number): void {
  const offers = boundItems(db, list).map((item) => offerOf(item, list, resourceId));
  if (list.run !== null) storeOffers(db, list.run, offers);
  else if (offers.length > 0) storeRun(db, list, offers, now);
}

function storeRun(db: Database, list: OfferedList, offers: readonly SupplierOffer[], now: number): void {
  const { supplier, region, valid_from, valid_to } = list;
  // Apart from the website's prices for a region of the same name, which would take the place of these, and these of those.
  const branch = `PDF ${region}`;
  const name = `${supplierNames[supplier] ?? supplier} · ${branch}`;
  const days = valid_from || valid_to ? `有效期 ${valid_from ?? ''} 至 ${valid_to ?? '未填写'}，` : '';
  const message = `PDF 价格表，${days}没有实时库存。`;
  const run = beginRun(db, { supplier, branch, name, message }, now);
  storeOffers(db, run, offers);
  storeCombos(db, run, combosOf(db, list));
  endRun(db, run, { status: 'completed' }, now);
  db.prepare('UPDATE pdf_lists SET run = ? WHERE id = ?').run(run, list.id);
}

/** Where an article stands twice in a list, it's sold at the lower price. */
const boundItems = (db: Database, { id, run }: OfferedList): BoundItem[] =>
  db
    .prepare<[number, Id | null], BoundItem>(
      `SELECT i.code, i.name, i.page, min(i.price) AS price, i.units_per_box * i.box_count AS least
       FROM pdf_lists l JOIN pdf_items i ON i.list = l.id
       JOIN sku_bindings b ON b.is_primary AND b.supplier = l.supplier AND b.sku = i.code
       JOIN products p ON p.barcode = b.barcode
       WHERE l.id = ? AND i.code NOT IN (SELECT o.code FROM price_runs r JOIN price_offers o ON o.run = r.number WHERE r.id = ?)
       GROUP BY i.code ORDER BY i.position`,
    )
    .all(id, run);

const offerOf = ({ code, name, page, price, least }: BoundItem, list: OfferedList, resourceId: Id): SupplierOffer => ({
  ...{ code, ean: '', name },
  price: withTaxes(price, list),
  minimumQuantity: least,
  inStock: null,
  // The link is opened without the headers that name a store.
  url: `${priceListPaths.pdfCatalogs}/${list.id}/file?resource_id=${encodeURIComponent(resourceId)}#page=${page}`,
  page: String(page),
});

function combosOf(db: Database, list: OfferedList): Parameters<typeof storeCombos>[2] {
  const pieces = db
    .prepare<[number, string], number>('SELECT units_per_box FROM pdf_items WHERE list = ? AND code = ?')
    .pluck();
  return db
    .prepare<[number], { name: string; price: number; page: number; items: string }>(
      'SELECT name, price, page, items FROM pdf_combos WHERE list = ? ORDER BY position',
    )
    .all(list.id)
    .map(({ name, price, page, items }) => ({
      name,
      description: `价格表第 ${page} 页`,
      price: withTaxes(price, list),
      items: (JSON.parse(items) as ListCombo['items']).map(({ code, boxes }) => ({
        code,
        quantity: boxes * (pieces.get(list.id, code) ?? 1),
      })),
    }));
}
