import type { Database } from 'better-sqlite3';
import type { PromotionRule } from '../../contract/promotions';

/** What a rule says itself; names, units and prices are its products'. */
export type PromotionTerms = Omit<
  PromotionRule,
  'id' | 'revision' | 'editable' | 'barcode' | 'product_name' | 'specification' | 'unit' | 'retail_price'
>;

interface RuleRow {
  id: number;
  revision: number;
  terms: string;
  barcode: string | null;
  product_name: string | null;
  specification: string | null;
  unit: string | null;
  retail_price: number | null;
  related_name: string | null;
  related_price: number | null;
}

/** The newest first. */
export function promotionRules(db: Database): PromotionRule[] {
  const rows = db.prepare<[], RuleRow>(`
    SELECT r.id, r.revision, r.terms, r.barcode, p.name AS product_name, CAST(p.specification AS TEXT) AS specification,
      p.unit_code AS unit, p.retail_price, c.name AS related_name, c.retail_price AS related_price
    FROM promotion_rules r
    LEFT JOIN products p ON p.barcode = r.barcode
    LEFT JOIN products c ON c.barcode = r.terms ->> 'related_barcode'
    ORDER BY r.id DESC`);
  return rows.all().map(ruleOf);
}

function ruleOf({ id, revision, terms, barcode, related_name, related_price, ...product }: RuleRow): PromotionRule {
  const own: PromotionTerms = JSON.parse(terms);
  return {
    ...own,
    id: String(id),
    revision,
    editable: true,
    ...(barcode === null
      ? {}
      : {
          barcode,
          product_name: product.product_name ?? '',
          specification: product.specification ?? '',
          unit: product.unit ?? '',
          retail_price: (own.type === 'bound' ? related_price : product.retail_price) ?? 0,
        }),
    ...(own.related_barcode ? { related_name: related_name ?? '' } : {}),
  };
}

export function addPromotionRule(db: Database, barcode: string | null, terms: PromotionTerms): void {
  db.prepare('INSERT INTO promotion_rules (barcode, terms) VALUES (?, ?)').run(barcode, JSON.stringify(terms));
}
