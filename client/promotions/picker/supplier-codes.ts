import type { SupplierRelations } from '../../../contract/inquiry';
import { purchasePaths } from '../../../contract/purchase';
import { connectionErrorText } from '../../core/connection-errors';
import { services } from '../../core/services';
import { holdPlace } from '../../core/sessions/product-place';
import { promotionLists } from '../lists';

/** Under which numbers the suppliers sell the shop's products; read when somebody first searches by them. */
export class SupplierCodes {
  /** Why a product may not be found by them; empty once they are there. */
  message = '';
  readonly #answered: () => void;
  readonly #isSameShop = holdPlace();
  #isAsked = false;
  #relations: SupplierRelations['relations'] = [];
  #completed: typeof promotionLists.products | null = null;

  constructor(answered: () => void) {
    this.#answered = answered;
  }

  async read(): Promise<void> {
    if (this.#isAsked) return;
    this.#isAsked = true;
    this.message = '正在读取供方货号…';
    try {
      const path = `${purchasePaths.suppliers}?catalog_relations=true`;
      const reply = await services.api<SupplierRelations>(path, { preserveDatabaseSessionOnForbidden: true });
      if (!Array.isArray(reply?.relations)) throw new Error('');
      this.#relations = reply.relations;
      this.#completed = null;
      this.message = '';
    } catch (error) {
      this.#isAsked = false;
      this.message = connectionErrorText(error) || '供方货号没有读取成功，请用其他方式查找';
    }
    this.#answered();
  }

  /** Adds them to the shop's products, which may come later than they, or anew. */
  complete(): void {
    const { products } = promotionLists;
    if (products === this.#completed || !this.#isSameShop()) return;
    this.#completed = products;
    addCodes(this.#relations);
  }
}

function addCodes(relations: SupplierRelations['relations']): void {
  const products = new Map(promotionLists.products.map((product) => [product.barcode, product]));
  for (const { barcode, item_code } of relations) {
    const code = item_code?.trim();
    const codes = products.get(barcode)?.supplier_codes;
    if (code && codes && !codes.includes(code)) codes.push(code);
  }
}
