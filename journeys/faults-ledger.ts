import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import BetterSqlite3, { type Database } from 'better-sqlite3';
import type { FaultName } from './faults';

/** One change of a product: what its user typed, and what he was told. */
export interface Save {
  barcode: string;
  by: string;
  /** No two saves have the same: by it each is found again. */
  price: number;
  name: string;
  /** Added to the stock; 0 leaves it alone. */
  delta: number;
  faults: FaultName[];
  openedAt: number;
  /** Absent when the page was reloaded before he knew. */
  told?: 'saved' | 'refused';
  toldAt?: number;
}

/** A product as the shop has it, with every price that was stored since the ledger was opened. */
interface Stored {
  name: string;
  stock: number;
  prices: { price: number; at: number }[];
  changes: { delta: number; reason: string }[];
}

interface ProductRow {
  gid: number;
  barcode: string;
  name: string;
  stock: number;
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

  barcodes(count: number): string[] {
    return [...this.#before.keys()].filter(({ length }) => length === 13).slice(0, count);
  }

  enter(save: Pick<Save, 'barcode' | 'by' | 'delta' | 'faults'>): Save {
    const price = 100_000 + 10 * this.saves.length;
    const name = `${this.#before.get(save.barcode)?.name} ${price}`;
    const entered = { ...save, price, name, openedAt: Date.now() };
    this.saves.push(entered);
    return entered;
  }

  complain(complaint: string): void {
    this.complaints.push(complaint);
  }

  /** What is lost, doubled, half stored, or was told otherwise than it is. */
  faults(): string[] {
    return this.#read((db) => {
      const isSound = db.pragma('integrity_check', { simple: true }) === 'ok';
      const barcodes = [...new Set(this.saves.map(({ barcode }) => barcode))];
      return [
        ...this.complaints,
        ...(isSound ? [] : ['the database is damaged']),
        ...barcodes.flatMap((barcode) => {
          const saves = this.saves.filter((save) => save.barcode === barcode);
          const stored = this.#stored(db, barcode);
          return [...faultsOfProduct(saves, stored, this.#before.get(barcode)?.stock ?? 0)];
        }),
      ];
    });
  }

  #stored(db: Database, barcode: string): Stored {
    const { gid, name, stock, retail_price } = db
      .prepare<[string], ProductRow>('SELECT * FROM products WHERE barcode = ?')
      .get(barcode) as ProductRow;
    // The history has the price that each change replaced.
    const replaced = db
      .prepare<[number, string], { changed_at: string; retail_price: number }>(
        'SELECT changed_at, retail_price FROM price_history WHERE gid = ? AND changed_at >= ? ORDER BY changed_at',
      )
      .all(gid, this.#begun);
    return {
      name,
      stock,
      prices: replaced.map(({ changed_at }, place) => ({
        at: Date.parse(changed_at),
        price: replaced[place + 1]?.retail_price ?? retail_price,
      })),
      changes: db
        .prepare<[number, string], Stored['changes'][number]>(
          'SELECT delta, reason FROM inventory_changes WHERE gid = ? AND changed_at >= ?',
        )
        .all(gid, this.#begun),
    };
  }

  #read<Result>(read: (db: Database) => Result): Result {
    const stores = join(this.dataDir, 'stores');
    const file = readdirSync(stores).find((name) => name.endsWith('.db')) ?? '';
    const db = new BetterSqlite3(join(stores, file), { readonly: true });
    try {
      return read(db);
    } finally {
      db.close();
    }
  }
}

function* faultsOfProduct(saves: readonly Save[], stored: Stored, stockBefore: number): Generator<string> {
  for (const save of saves) {
    const wrong = faultOfSave(save, stored);
    if (wrong) yield `${wrong}: ${JSON.stringify(save)}`;
  }
  const typed = new Map(saves.map((save) => [save.price, save]));
  const done = stored.prices.map(({ price }) => typed.get(price));
  const [barcode, last] = [saves[0]?.barcode, done.at(-1)];
  if (done.includes(undefined)) yield `${barcode} had a price that nobody typed`;
  if (last && last.name.toUpperCase() !== stored.name)
    yield `half stored: ${stored.name} has the price of ${last.name}`;
  const stock = stored.changes.reduce((sum, { delta }) => sum + delta, stockBefore);
  if (Math.abs(stock - stored.stock) > 0.001) yield `${barcode} has a stock of ${stored.stock} in place of ${stock}`;
}

function faultOfSave(save: Save, { prices, changes }: Stored): string | undefined {
  const times = prices.filter(({ price }) => price === save.price).length;
  const counted = changes.filter(({ reason }) => reason === reasonOf(save)).length;
  if (save.told === 'saved' && times === 0) return 'lost';
  if (times > 1 || counted > 1) return 'doubled';
  if (save.delta !== 0 && counted !== times) return 'half stored';
  if (save.told !== 'refused') return undefined;
  if (times > 0) return 'refused although stored';
  const { openedAt, toldAt = 0 } = save;
  return prices.some(({ at }) => at >= openedAt && at <= toldAt) ? undefined : 'refused although nobody was first';
}
