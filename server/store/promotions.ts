import type { Database } from 'better-sqlite3';
import type { PosProduct } from '../../contract/editor';
import type { PromotionRule, PromotionSlot } from '../../contract/promotions';
import type { Day } from '../../contract/values';

type ProductFacts =
  | 'product_name'
  | 'specification'
  | 'unit'
  | 'retail_price'
  | 'related_name'
  | 'related_specification'
  | 'related_unit';

/**
 * What a rule says itself; names, units and prices are its products'. A rule of another program may have an id of its
 * own, hours, and terms that can only be read.
 */
export type PromotionTerms = Omit<
  PromotionRule,
  'id' | 'revision' | 'editable' | 'barcode' | 'products' | ProductFacts
> & {
  id?: string;
  editable?: false;
  products?: { barcode: string }[];
};

interface RuleRow {
  id: number;
  revision: number;
  barcode: string | null;
  terms: string;
}

interface ProductRow {
  barcode: string;
  name: string;
  specification: string;
  unit: string;
  retail_price: number;
}

/** The newest first. */
export function promotionRules(db: Database): PromotionRule[] {
  const rows = db
    .prepare<[], RuleRow>('SELECT id, revision, barcode, terms FROM promotion_rules ORDER BY id DESC')
    .all();
  const rules = rows.map((row) => ({ ...row, terms: JSON.parse(row.terms) as PromotionTerms }));
  const known = productsOf(
    db,
    rules.flatMap(({ barcode, terms }) => barcodesOf({ ...terms, barcode })),
  );
  return rules.map(({ id, revision, barcode, terms }) => {
    const { products, ...own } = terms;
    return {
      id: String(id),
      // Nobody here can change the steps of another program's offer.
      editable: !own.steps,
      ...own,
      revision,
      schedule: own.schedule ?? wholeDays(own),
      ...productFacts(known, { barcode, related_barcode: own.related_barcode, products }),
    };
  });
}

interface NamedProducts {
  barcode?: string | null;
  related_barcode?: string | undefined;
  products?: { barcode: string }[] | undefined;
}

/** Of all products that a rule is about. */
export const barcodesOf = ({ barcode, related_barcode, products = [] }: NamedProducts): string[] =>
  [barcode, related_barcode, ...products.map((product) => product.barcode)].filter((code) => code != null);

export function productsOf(db: Database, barcodes: readonly string[]): Map<string, ProductRow> {
  const rows = db.prepare<[string], ProductRow>(`
    SELECT barcode, name, CAST(specification AS TEXT) AS specification, unit_code AS unit, retail_price
    FROM products WHERE barcode IN (SELECT value FROM json_each(?))`);
  return new Map(rows.all(JSON.stringify(barcodes)).map((product) => [product.barcode, product]));
}

function productFacts(
  known: ReadonlyMap<string, ProductRow>,
  { barcode, related_barcode, products }: NamedProducts,
): Partial<PromotionRule> {
  // Another program may have deleted it.
  const find = (code: string): Partial<ProductRow> => known.get(code) ?? {};
  const facts: Partial<PromotionRule> = {};
  if (barcode) {
    const { name, specification, unit, retail_price } = find(barcode);
    Object.assign(facts, { barcode, product_name: name, specification, unit, retail_price });
  }
  if (related_barcode) {
    const { name, specification, unit, retail_price } = find(related_barcode);
    Object.assign(facts, {
      related_name: name,
      related_specification: specification,
      related_unit: unit,
      retail_price,
    });
  }
  if (products) {
    facts.products = products.map(({ barcode }) => {
      const { name = '', retail_price } = find(barcode);
      return { barcode, product_name: name, ...(retail_price !== undefined && { retail_price }) };
    });
  }
  return facts;
}

/** Tills read the days of the week here alone. An offer for every day needs no slots, and products carry many of those. */
const wholeDays = ({ weekdays }: PromotionTerms): PromotionSlot[] =>
  weekdays.length === 7 ? [] : weekdays.map((weekday) => ({ weekday, starts_at: '00:00:00', ends_at: '23:59:59' }));

type PricedProduct = Pick<PosProduct, 'barcode' | 'promotion_start_quantity' | 'promotion_price'>;

interface TillPromotions {
  /** Those that name it, then its own price from some pieces on. */
  ofProduct(product: PricedProduct): PromotionRule[];
  /** They hold for every product. */
  onPurchases: PromotionRule[];
}

/** The offers that products bring to the till, read once for many products. What has ended by `today` is left out. */
export function tillPromotions(db: Database, today: Day): TillPromotions {
  const onPurchases: PromotionRule[] = [];
  const byBarcode = new Map<string, PromotionRule[]>();
  for (const rule of promotionRules(db)) {
    if (rule.ends_on && rule.ends_on < today) continue;
    if (rule.type === 'order_total') onPurchases.push(rule);
    for (const barcode of barcodesOf(rule)) byBarcode.set(barcode, [...(byBarcode.get(barcode) ?? []), rule]);
  }
  return {
    ofProduct: (product) => [...(byBarcode.get(product.barcode) ?? []), ...ownQuantityPrice(product)],
    onPurchases,
  };
}

const ownPrice = 'own_price:';

function ownQuantityPrice({ barcode, promotion_start_quantity, promotion_price }: PricedProduct): PromotionRule[] {
  const quantity = Number(promotion_start_quantity);
  const unit_price = Number(promotion_price);
  if (!(quantity > 0 && unit_price > 0)) return [];
  return [
    {
      id: ownPrice + barcode,
      revision: 1,
      editable: false,
      type: 'quantity_price',
      name: `满${quantity}件优惠价`,
      starts_on: null,
      ends_on: null,
      weekdays: [0, 1, 2, 3, 4, 5, 6],
      barcode,
      // Of one piece.
      tiers: [{ quantity, unit_price }],
    },
  ];
}

/** Of the offer that a till names; empty when the shop has it no longer. */
export function promotionTypeOf(db: Database, ruleId: string): string {
  if (ruleId.startsWith(ownPrice)) return 'quantity_price';
  const type = db
    .prepare<[string, string], string>(
      `SELECT terms ->> 'type' FROM promotion_rules WHERE CAST(id AS TEXT) = ? OR terms ->> 'id' = ?`,
    )
    .pluck();
  return type.get(ruleId, ruleId) ?? '';
}

export function addPromotionRule(db: Database, barcode: string | null, terms: PromotionTerms): string {
  const { lastInsertRowid } = db
    .prepare('INSERT INTO promotion_rules (barcode, terms) VALUES (?, ?)')
    .run(barcode, JSON.stringify(terms));
  return String(lastInsertRowid);
}

export function changePromotionRule(db: Database, id: string, barcode: string | null, terms: PromotionTerms): void {
  db.prepare('UPDATE promotion_rules SET revision = revision + 1, barcode = ?, terms = ? WHERE id = ?').run(
    barcode,
    JSON.stringify(terms),
    id,
  );
}

export function deletePromotionRule(db: Database, id: string): void {
  db.prepare('DELETE FROM promotion_rules WHERE id = ?').run(id);
}
