/*
 * Changes prices of many products in two steps. The preview works out every item through the price
 * rule and keeps, in memory, the exact changes it showed; the save takes a preview's id and passes
 * those kept changes to `changeProduct` without calculating again. Previews are therefore gone
 * after a restart or once enough newer ones have come, and the user has to preview again.
 */
import { randomUUID } from 'node:crypto';
import type { BatchPreview, BatchPreviewItem, BatchSaveReply } from '../../contract/catalog';
import type { PosProduct } from '../../contract/editor';
import type { Decimal } from '../../contract/values';
import { conflict, invalidInput } from '../requests/errors';
import { Fields, fieldsOf } from '../requests/input';
import { productValues } from '../store/product-input';
import { readProducts } from '../store/product-records';
import { changeProduct, type ProductWriter } from '../store/save-product';
import { applyPriceRule, type PriceRule } from './price-rule';

const kept = 50;

/**
 * Account and resource are kept beside the preview because its id alone doesn't entitle anyone to
 * save it: both must match at the save.
 */
interface KeptPreview {
  preview: BatchPreview;
  accountId: string;
  resourceId: string;
  /** What each changed product's save says, its seen version included. */
  saves: Map<string, Record<string, unknown>>;
  validateBelowCost: boolean;
}

/** Price changes of many products: first shown, then saved as they were shown. */
export class BatchPrices {
  private readonly previews = new Map<string, KeptPreview>();

  preview(writer: ProductWriter, accountId: string, fields: Fields): BatchPreview {
    const barcodes = fields.texts('barcodes', 50);
    const rule = readRule(fields.record('rule'));
    const changes = fields.has('changes') ? fields.record('changes').values : {};
    const snapshot = fields.values.expected_category_snapshot;
    // Refuses what no product may be given.
    productValues(writer.db, new Fields({ ...changes, expected_category_snapshot: snapshot }));

    // Looked up by barcode so that the items follow the order of the request, with a place for
    // barcodes that were not found.
    const products = new Map(readProducts(writer.db, barcodes).map((product) => [product.barcode, product]));
    const saves = new Map<string, Record<string, unknown>>();
    const items = barcodes.map((barcode) => {
      const product = products.get(barcode);
      if (!product) return missingItem(barcode);
      const item = previewItem(writer, product, rule, changes);
      // A product with errors, or one that already has the wanted values, has no changes here: it
      // is neither saved nor counted as modified. A fixed price of 100 for a product that costs
      // 100 already is such a case.
      if (Object.keys(item.changes).length > 0)
        saves.set(barcode, { ...item.changes, expected_updated_at: product.updated_at });
      return item;
    });
    // Counts products, not messages. One missing barcode among twenty makes this 1 and blocks the
    // save of the other nineteen.
    const errors = items.filter(({ blocking_errors }) => blocking_errors.length > 0).length;
    const preview: BatchPreview = {
      preview_id: randomUUID(),
      rule: shownRule(fields, rule),
      items,
      save_available: errors === 0 && saves.size > 0,
      total_count: items.length,
      modified_count: saves.size,
      error_count: errors,
      inventory_count: 0,
      created_count: 0,
      requires_negative_confirmation: false,
      import_permissions: [],
    };
    // Taken down at the preview, so the save asks for a confirmation by what was requested then
    // and not by its own fields.
    const validateBelowCost = fields.flag('validate_below_cost');
    this.keep({ preview, accountId, resourceId: writer.resourceId, saves, validateBelowCost });
    return preview;
  }

  /** Refused as a whole when one of the products has been saved since. */
  save(writer: ProductWriter, accountId: string, fields: Fields): BatchSaveReply {
    const shown = this.previews.get(fields.text('preview_id'));
    // An unknown or dropped id leaves `shown` undefined, which fails the first comparison. It gets
    // the same answer as a preview of another account or resource, and below this line `shown` is
    // there.
    if (shown?.accountId !== accountId || shown.resourceId !== writer.resourceId)
      throw conflict('预览已失效，请返回重新预览。', 'PREVIEW_EXPIRED');
    if (!shown.preview.save_available) throw invalidInput('预览中还有需要处理的商品，暂时不能保存。');
    const belowCost = shown.preview.items.some(({ retail_below_cost }) => retail_below_cost);
    if (belowCost && shown.validateBelowCost && !fields.flag('confirm_below_cost'))
      throw invalidInput('有商品的零售价低于成本价，请确认后再保存。', 'confirm_below_cost');
    const print_label = fields.flag('print_label');
    // Each change carries the `updated_at` read for the preview as `expected_updated_at`, so the
    // save is measured against the product as it was shown.
    const items = [...shown.saves].map(([barcode, change]) =>
      changeProduct(writer, barcode, fieldsOf({ ...change, print_label })),
    );
    return { items, replayed: false, saved_count: items.length, label_count: print_label ? items.length : 0 };
  }

  private keep(preview: KeptPreview): void {
    this.previews.set(preview.preview.preview_id, preview);
    // A Map goes through its keys in the order they were added, so the first is the oldest. The
    // 51st preview pushes out the first; using a preview doesn't make it younger.
    const [oldest] = this.previews.keys();
    if (this.previews.size > kept && oldest) this.previews.delete(oldest);
  }
}

function previewItem(
  { db }: ProductWriter,
  product: PosProduct,
  rule: PriceRule,
  changes: Readonly<Record<string, unknown>>,
): BatchPreviewItem {
  // A quantity changed in the same batch goes before the product's own, so the carton price fits
  // the new carton. Without either it is 0, which the rule refuses when it starts from the carton
  // price.
  const quantity = typeof changes.carton_quantity === 'number' ? changes.carton_quantity : product.carton_quantity;
  // Errors and the unrounded price are taken out because the rest is saved as product fields.
  const { errors, unrounded_retail, ...prices } = applyPriceRule(rule, product, quantity ?? 0);
  // Prices from the rule come last and win over the same names in `changes`.
  const wanted = Object.entries({ ...changes, ...prices });
  const current: Readonly<Record<string, unknown>> = { ...product };
  // Null, undefined and an empty text count as the same, so clearing an empty field is no change.
  // A 0 still differs from null.
  const real = Object.fromEntries(wanted.filter(([name, value]) => (value ?? '') !== (current[name] ?? '')));
  // An unknown cost becomes 0, and the warning needs a cost above 0. With a cost of 100, a new
  // retail price of 90 is flagged; a rule that leaves the retail price alone flags nothing.
  const cost = prices.cost_price ?? product.cost_price ?? 0;
  const retail = prices.retail_price ?? product.retail_price;
  const supplier = fieldsOf(changes.supplier_selection).optionalText('id');
  return {
    barcode: product.barcode,
    name: product.name,
    updated_at: product.updated_at,
    is_new: false,
    original: product,
    changes: errors.length > 0 ? {} : real,
    errors,
    warnings: [],
    blocking_errors: errors,
    rounded_retail: retail,
    unrounded_retail,
    retail_below_cost: prices.retail_price !== undefined && cost > 0 && retail < cost,
    ...(supplier
      ? {
          supplierLabel: db
            .prepare<[string], string>(`SELECT code || ' ' || name FROM suppliers WHERE id = ?`)
            .pluck()
            .get(supplier),
        }
      : {}),
  };
}

/**
 * Has the shape of any other item, so it can stand in the list; its blocking error is what stops
 * the save.
 */
function missingItem(barcode: string): BatchPreviewItem {
  const errors = ['没有找到该商品'];
  return {
    ...{ barcode, name: '', is_new: false, original: null, changes: {}, errors, warnings: [], blocking_errors: errors },
    ...{ rounded_retail: 0, unrounded_retail: 0 },
  };
}

function readRule(rule: Fields): PriceRule {
  return {
    mode: rule.oneOf('mode', ['fixed', 'percent', 'amount']),
    basis: rule.has('basis') ? rule.oneOf('basis', ['cost', 'carton']) : null,
    linked: rule.optionalNumber('linked_value') ?? null,
    retail: rule.optionalNumber('retail_value') ?? null,
    rounding: rule.has('retail_rounding')
      ? rule.oneOf('retail_rounding', ['none', 'unit', 'ten', 'fifty', 'hundred'])
      : 'none',
  };
}

/**
 * The rule is calculated with numbers, but the contract shows its values as decimals in text, so
 * they are read from the request a second time.
 */
function shownRule(fields: Fields, { mode, basis, rounding }: PriceRule): BatchPreview['rule'] {
  const sent = fields.record('rule');
  const decimal = (name: string): Decimal | null => sent.optionalText(name) ?? null;
  return {
    mode,
    basis,
    linked_value: decimal('linked_value'),
    retail_value: decimal('retail_value'),
    retail_rounding: rounding,
  };
}
