import { join } from 'node:path';
import BetterSqlite3, { type Database } from 'better-sqlite3';
import { demoResource } from '../server/demo';
import type { FaultName } from './faults';
import { withCheckDigit } from './label-paper';

/** A product as somebody typed it and saved it, and what he heard of it. */
export interface Save {
  by: string;
  barcode: string;
  isNew: boolean;
  /** No two saves have the same: by it each is found again. */
  price: number;
  name: string;
  /** Absent where only name and price were typed. */
  netQuantity?: number;
  /** What comes to the stock; 0 leaves it alone. */
  delta: number;
  faults: FaultName[];
  /** What the page said each time it wasn't saved. */
  reasons: string[];
  openedAt: number;
  /** Absent when the page was reloaded before it was known. */
  told?: 'saved' | 'refused';
  toldAt?: number;
}

/** A product as the shop has it, with all that was stored since the ledger was opened. */
interface StoredProduct {
  name: string;
  stock: number;
  netQuantity: number;
  prices: { price: number; at: number }[];
  changes: { delta: number; reason: string }[];
}

interface ProductRow {
  gid: number;
  barcode: string;
  name: string;
  stock: number;
  retail_price: number;
  net_quantity: string | null;
  similar_code: string;
}

interface PriceChange {
  changed_at: string;
  /** The one that was replaced. */
  retail_price: number;
}

export const reasonOf = ({ price }: Pick<Save, 'price'>): string => `conteo ${price}`;

/** Everything that was typed, to be compared with what the shop has in the end. */
export class Ledger {
  readonly saves: Save[] = [];
  /** What was wrong at the pages themselves. */
  readonly complaints: string[] = [];
  readonly #begun = new Date().toISOString();
  readonly #before: Map<string, ProductRow>;

  constructor(private readonly dataDir: string) {
    const rows = this.#read((db) => db.prepare<[], ProductRow>('SELECT * FROM products').all());
    this.#before = new Map(rows.map((row) => [row.barcode, row]));
  }

  /** After a product whose price is linked with others the editor would ask about those. */
  barcodes(count: number): string[] {
    const plain = [...this.#before.values()].filter((row) => row.barcode.length === 13 && !row.similar_code);
    return plain.slice(0, count).map(({ barcode }) => barcode);
  }

  enter(save: Pick<Save, 'by' | 'delta' | 'openedAt'> & { barcode?: string; hasNet?: boolean }): Save {
    const { by, delta, openedAt, hasNet = true } = save;
    const price = 100_000 + 10 * this.saves.length;
    const barcode = save.barcode ?? withCheckDigit(`779000${price}`);
    const before = this.#before.get(barcode);
    const entered: Save = {
      ...{ by, barcode, delta, openedAt, price },
      isNew: !before,
      name: `${before?.name ?? 'PRODUCTO NUEVO'} ${price}`,
      ...(hasNet ? { netQuantity: price / 10 } : {}),
      faults: [],
      reasons: [],
    };
    this.saves.push(entered);
    return entered;
  }

  /** What is lost, doubled or half stored, or was told otherwise than it is. */
  faults(): string[] {
    return this.#read((db) => {
      const isSound = db.pragma('integrity_check', { simple: true }) === 'ok';
      const barcodes = [...new Set(this.saves.map(({ barcode }) => barcode))];
      return [
        ...this.complaints,
        ...(isSound ? [] : ['the database is damaged']),
        ...barcodes.flatMap((barcode) => {
          const saves = this.saves.filter((save) => save.barcode === barcode);
          return [...faultsOfProduct(saves, this.#stored(db, barcode), this.#before.get(barcode)?.stock ?? 0)];
        }),
      ];
    });
  }

  #stored(db: Database, barcode: string): StoredProduct | undefined {
    const row = db.prepare<[string], ProductRow>('SELECT * FROM products WHERE barcode = ?').get(barcode);
    if (!row) return undefined;
    const replaced = db
      .prepare<[number, string], PriceChange>(
        'SELECT changed_at, retail_price FROM price_history WHERE gid = ? AND changed_at >= ? ORDER BY changed_at',
      )
      .all(row.gid, this.#begun);
    const prices = replaced.map(({ changed_at }, place) => ({
      at: Date.parse(changed_at),
      price: replaced[place + 1]?.retail_price ?? row.retail_price,
    }));
    const isNew = !this.#before.has(barcode);
    return {
      name: row.name,
      stock: row.stock,
      netQuantity: Number(row.net_quantity),
      prices: isNew ? [{ at: 0, price: replaced[0]?.retail_price ?? row.retail_price }, ...prices] : prices,
      changes: db
        .prepare<[number, string], StoredProduct['changes'][number]>(
          'SELECT delta, reason FROM inventory_changes WHERE gid = ? AND changed_at >= ?',
        )
        .all(row.gid, this.#begun),
    };
  }

  #read<Result>(read: (db: Database) => Result): Result {
    const db = new BetterSqlite3(join(this.dataDir, 'stores', `${demoResource}.db`), { readonly: true });
    try {
      return read(db);
    } finally {
      db.close();
    }
  }
}

function* faultsOfProduct(
  saves: readonly Save[],
  stored: StoredProduct | undefined,
  stockBefore: number,
): Generator<string> {
  for (const save of saves) {
    const wrong = faultOfSave(save, stored);
    if (wrong) yield `${wrong}: ${JSON.stringify(save)} in ${JSON.stringify(stored)}`;
  }
  if (!stored) return;
  const done = stored.prices.map(({ price }) => saves.find((save) => save.price === price));
  if (done.includes(undefined)) yield `a price that nobody typed: ${JSON.stringify(stored)}`;
  const last = done.at(-1);
  const net = done.findLast((save) => save?.netQuantity);
  // What follows the creation of a product is lost with the page, and its user knows.
  const isWhole = !net || net.netQuantity === stored.netQuantity || (net.isNew && net.told !== 'saved');
  if (last && (last.name !== stored.name || !isWhole)) {
    yield `half stored: ${JSON.stringify(last)} is now ${JSON.stringify(stored)}`;
  }
  const stock = stored.changes.reduce((sum, { delta }) => sum + delta, stockBefore);
  if (Math.abs(stock - stored.stock) > 0.001) yield `a stock that is not ${stock}: ${JSON.stringify(stored)}`;
}

function faultOfSave(save: Save, stored: StoredProduct | undefined): string | undefined {
  const { prices = [], changes = [] } = stored ?? {};
  const times = prices.filter(({ price }) => price === save.price).length;
  const counted = changes.filter(({ reason }) => reason === reasonOf(save)).length;
  if (save.told === 'saved' && times === 0) return 'lost';
  if (times > 1 || counted > 1) return 'doubled';
  if (save.delta !== 0 && counted !== times) return 'half stored';
  if (save.told !== 'refused') return undefined;
  if (times > 0) return 'refused although stored';
  const { openedAt, toldAt = 0 } = save;
  const isSecond = prices.some(({ at }) => save.isNew || (at >= openedAt && at <= toldAt));
  return isSecond ? undefined : 'refused although nobody was first';
}
