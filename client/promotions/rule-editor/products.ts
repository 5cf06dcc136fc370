import type { PromotionRule } from '../../../contract/promotions';
import { holdPlace } from '../../core/sessions/product-place';
import type { PromotionProduct } from '../inner-services';
import { readPromotionProduct } from '../kit/read-product';
import { specificationLabel } from '../kit/specification';
import { type PromotionCatalogProduct, promotionLists } from '../lists';

/** What the editor shows of a product. */
interface ShownProduct {
  name: string;
  /** "1,5 L" */
  size: string;
  retailPrice: number | null;
}

type KnownProduct = { barcode: string } & Partial<Omit<PromotionProduct, 'barcode'>>;

/** A rule names its products; the price of a pair is the companion's. */
function productsOf(rule: PromotionRule): KnownProduct[] {
  if (rule.products) return rule.products;
  const { barcode = '', product_name = '', specification = '', unit = '', retail_price } = rule;
  const own = { barcode, product_name, specification, unit };
  if (rule.type !== 'bound') return [{ ...own, ...(retail_price === undefined ? {} : { retail_price }) }];
  const companion = {
    barcode: rule.related_barcode ?? '',
    product_name: rule.related_name ?? '',
    specification: rule.related_specification ?? '',
    unit: rule.related_unit ?? '',
    ...(retail_price === undefined ? {} : { retail_price }),
  };
  return [own, companion];
}

let listed = promotionLists.products;
let byBarcode = new Map<string, PromotionCatalogProduct>();

/** A shop may have 50,000 products, and the editor asks for them at every key. */
function listedProduct(barcode: string): PromotionCatalogProduct | undefined {
  if (listed !== promotionLists.products) {
    listed = promotionLists.products;
    byBarcode = new Map(listed.map((product) => [product.barcode, product]));
  }
  return byBarcode.get(barcode);
}

/** The products of one open editor: the newest that is known of each. */
export class KnownProducts {
  readonly #isSameShop = holdPlace();
  readonly #read = new Map<string, KnownProduct>();
  readonly #given: readonly KnownProduct[];

  constructor(rules: readonly PromotionRule[], product: PromotionProduct | undefined) {
    this.#given = [...(product ? [product] : []), ...rules.flatMap(productsOf)];
  }

  find(barcode: string): ShownProduct {
    const known =
      this.#read.get(barcode) ?? listedProduct(barcode) ?? this.#given.find((product) => product.barcode === barcode);
    return {
      name: known?.product_name || barcode,
      size: specificationLabel({ specification: known?.specification, unit: known?.unit ?? '' }),
      retailPrice: known?.retail_price ?? null,
    };
  }

  /** Reads the product as it is stored now; false when the shop is another one by then. */
  async refresh(barcode: string): Promise<boolean> {
    const newest = await readPromotionProduct(barcode);
    if (!this.#isSameShop()) return false;
    this.#read.set(barcode, newest);
    // The search for products shows the price too.
    Object.assign(listedProduct(barcode) ?? {}, newest);
    return true;
  }
}
