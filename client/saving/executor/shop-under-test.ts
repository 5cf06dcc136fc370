/*
 * Keeps products in memory and plays the server side of a save for tests. `answer` is the way in
 * for requests: it takes the address apart, serves reads as copies and passes writes to their
 * handlers. Creations, price edits and photos go through `#once`, which replays the first reply to
 * a repeated id; net content goes past it and leans on the product's version. Additions and
 * changes draw their stamps from one shared counter. Tests can then look at `applied`,
 * `changedRequests` and `overwritten`.
 */
import type { ProductPhotoUpload } from '../../../contract/editor';
import type { ApiOptions } from '../../core/requests/options';
import { received } from '../../core/requests/received-under-test';

/** A shop's database that answers what a save asks for, and counts what each request has done to it. */

export interface ShopProduct {
  barcode: string;
  gid: number;
  updated_at: string;
  retail_price: number;
  version: number;
  net_quantity: string | null;
  net_unit: string | null;
  chinese_name: string;
  image: string;
}

const refusal = (status: number, message: string, code = ''): Error =>
  Object.assign(new Error(message), { name: 'ApiError', status, code });

const revisionOf = (product: ShopProduct | undefined): string => product?.image || 'none';

export class Shop {
  readonly products = new Map<string, ShopProduct>();
  /** How often each request has changed something. */
  readonly applied = new Map<string, number>();
  /** Requests that came again under the same id, and said something else. */
  readonly changedRequests: string[] = [];
  /** Saves that went over what somebody else had changed. */
  readonly overwritten: string[] = [];
  /**
   * Fields that another till has set, by barcode; `#changeFor` looks a save's fields up here, and
   * nothing ever removes them.
   */
  readonly #elsewhere = new Map<string, Partial<ShopProduct>>();
  readonly #answers = new Map<string, { sent: string; reply: string }>();
  #changes = 0;

  add(barcode: string, values: Partial<ShopProduct> = {}): ShopProduct {
    this.#changes += 1;
    // A fresh product has version 0 whatever the counter says, and its first change takes the
    // counter's value: added as v1 and then changed, it stands at v2 and version 2.
    const product = {
      barcode,
      gid: this.products.size + 1,
      updated_at: `v${this.#changes}`,
      retail_price: 100,
      version: 0,
      net_quantity: null,
      net_unit: null,
      chinese_name: '',
      image: '',
      ...values,
    };
    this.products.set(barcode, product);
    return product;
  }

  /** Another till changes the product. */
  changeElsewhere(barcode: string, values: Partial<ShopProduct>): void {
    this.#elsewhere.set(barcode, { ...this.#elsewhere.get(barcode), ...values });
    this.#change(barcode, values);
  }

  /**
   * A save counts as overwriting when it touches a field set elsewhere, even with an equal value:
   * after another till changed `retail_price`, a save of `retail_price` is noted and one of
   * `image` isn't.
   */
  #changeFor(id: string, barcode: string, values: Partial<ShopProduct>): ShopProduct {
    const others = this.#elsewhere.get(barcode) ?? {};
    if (Object.keys(values).some((field) => field in others)) this.overwritten.push(id);
    return this.#change(barcode, values);
  }

  #change(barcode: string, values: Partial<ShopProduct>): ShopProduct {
    const product = this.products.get(barcode);
    if (!product) throw refusal(404, '没有这件商品');
    this.#changes += 1;
    return Object.assign(product, values, { updated_at: `v${this.#changes}`, version: this.#changes });
  }

  answer(path: string, { method = 'GET', json }: ApiOptions = {}): unknown {
    const [address = ''] = path.split('?');
    // An address starts with a slash, so its first piece is empty, and the second is skipped:
    // '/a/b/c/d' gives place 'b', barcode 'c' and part 'd'.
    const [, , place, barcode = '', part = ''] = address.split('/');
    if (place === 'pos-barcode-resolution') {
      const product = this.products.get(barcode) ?? null;
      return structuredClone({ found: product !== null, product });
    }
    if (method === 'GET') return this.#read(barcode, part);
    const sent = received(json);
    if (part === 'editor-details') return this.#writeNetContent(barcode, sent);
    return this.#once(sent.request_id, JSON.stringify(json), () => {
      if (part === 'photo') return this.#writePhoto(barcode, sent);
      if (barcode) return { product: this.#edit(barcode, sent) };
      return { product: this.#create(sent), editor_details: this.#read(sent.barcode, 'editor-details') };
    });
  }

  #read(barcode: string, part: string): object {
    const product = this.products.get(barcode);
    if (!product) throw refusal(404, '没有这件商品');
    const photo = { photo_protocol: 1, available: true, image_revision: revisionOf(product) };
    return structuredClone({ ...product, resource: '7', ...(part === 'photo' ? photo : {}) });
  }

  /** Only what succeeded is remembered: a refused save may come again. */
  #once(id: string, sent: string, apply: () => object): unknown {
    // The same id with the same JSON text gets the first reply again and changes nothing; with
    // another text it is refused.
    const earlier = this.#answers.get(id);
    if (earlier && earlier.sent !== sent) {
      this.changedRequests.push(id);
      throw refusal(409, '这个请求编号已用于别的内容');
    }
    if (earlier) return JSON.parse(earlier.reply);
    // The reply is frozen as text, since `#create` and `#edit` hand out the live product, which
    // later changes would alter. When `apply` throws, nothing below runs.
    const reply = JSON.stringify(apply());
    this.applied.set(id, (this.applied.get(id) ?? 0) + 1);
    this.#answers.set(id, { sent, reply });
    return JSON.parse(reply);
  }

  #create({ barcode, retail_price }: ShopProduct): ShopProduct {
    if (this.products.has(barcode)) throw refusal(409, '条码已存在');
    return this.add(barcode, { retail_price });
  }

  #edit(barcode: string, sent: Record<string, unknown>): ShopProduct {
    const fields = Object(sent.product ?? sent);
    // An edit has to name the stamp it was based on: after v1 became v2, one that still expects v1
    // gets 409.
    if (fields.expected_updated_at !== this.products.get(barcode)?.updated_at) {
      throw refusal(409, '商品已在别处修改，请重新打开', 'BASE_FAILED');
    }
    return this.#changeFor(String(sent.request_id), barcode, { retail_price: fields.retail_price });
  }

  #writeNetContent(barcode: string, sent: Partial<ShopProduct>): object {
    if (this.products.get(barcode)?.version !== sent.version) throw refusal(409, '商品资料已变化');
    const { gid, version, ...details } = sent;
    this.#changeFor('net content', barcode, details);
    return this.#read(barcode, 'editor-details');
  }

  #writePhoto(barcode: string, { request_id, image_revision, image_base64 }: ProductPhotoUpload): object {
    if (revisionOf(this.products.get(barcode)) !== image_revision) throw refusal(409, '图片已在别处更新');
    this.#changeFor(request_id, barcode, { image: image_base64 });
    return this.#read(barcode, 'photo');
  }
}
