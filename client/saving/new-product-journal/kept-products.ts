import { isRecord } from '../../core/json-record';
import { canonicalBarcode } from '../new-product-fields/product-rules';
import type { OfflineCreateItem, OfflineDraftStore, OfflineNewProductDraft } from '../new-products/services';

/** The products of one journal, as they lie in its store. */

const messages = {
  noScope: '本机暂存授权已失效',
  scopeChanged: '账号或商品数据库已切换',
  draftChanged: '这件商品在本机已经改动过，请重新打开列表核对；商品仍保留',
  full: '这台设备的存储空间满了，请清理出空间后再试',
};

type Change = Partial<Omit<OfflineNewProductDraft, 'scope' | 'barcode' | 'request_id' | 'status' | 'updated_at'>>;

export class KeptProducts {
  readonly #store: OfflineDraftStore;

  constructor(store: OfflineDraftStore) {
    this.#store = store;
  }

  /** Whose products are asked for. Fails while nobody may create any here. */
  scope(): string {
    const scope = this.#store.scope();
    if (!scope) throw new Error(messages.noScope);
    return scope;
  }

  isPresent = (scope: string): boolean => this.#store.scope() === scope;

  checkPresent(scope: string): void {
    if (!this.isPresent(scope)) throw new Error(messages.scopeChanged);
  }

  async list(): Promise<OfflineNewProductDraft[]> {
    const scope = this.scope();
    const stored = await this.#store.list();
    return stored.filter((draft) => draft.scope === scope);
  }

  async find(barcode: unknown): Promise<OfflineNewProductDraft | null> {
    const code = canonicalBarcode(barcode);
    return (await this.list()).find((draft) => draft.barcode === code) ?? null;
  }

  /** Reads and writes one record in one go. What `update` throws comes back, and nothing is written. */
  async write<Result extends OfflineNewProductDraft | null>(
    { scope, barcode }: Pick<OfflineCreateItem, 'scope' | 'barcode'>,
    update: (stored: OfflineNewProductDraft | null) => Result,
  ): Promise<Result> {
    try {
      return await this.#store.transaction(JSON.stringify([scope, barcode]), update);
    } catch (error) {
      throw isRecord(error) && error.name === 'QuotaExceededError' ? new Error(messages.full, { cause: error }) : error;
    }
  }

  /** Takes a product on from where its reader saw it; fails when somebody else was quicker, or the user has changed. */
  takeOn(
    draft: OfflineNewProductDraft,
    status: OfflineNewProductDraft['status'],
    change: Change = {},
    guard?: () => void,
  ): Promise<OfflineNewProductDraft> {
    return this.write(draft, (stored) => {
      this.checkPresent(draft.scope);
      const isAsSeen =
        stored?.status === draft.status &&
        stored.request_id === draft.request_id &&
        stored.confirmed?.gid === draft.confirmed?.gid;
      if (!isAsSeen) throw new Error(messages.draftChanged);
      guard?.();
      return { ...stored, ...change, status, updated_at: now() };
    });
  }

  /**
   * Writes down what became of a product, also when its user has gone meanwhile: what the database has done must not be
   * forgotten.
   */
  note(draft: OfflineNewProductDraft, change: Change): Promise<OfflineNewProductDraft> {
    return this.write(draft, (stored) => {
      if (!stored || !isSame(stored, draft)) throw new Error(messages.draftChanged);
      return stored.status === 'synced' ? stored : { ...stored, ...change, status: 'unknown', updated_at: now() };
    });
  }

  /** Its photo and what was sent lie in the database now: here they would only fill the device. */
  finish(draft: OfflineNewProductDraft): Promise<OfflineNewProductDraft> {
    return this.write(draft, (stored) => {
      if (!stored || !isSame(stored, draft)) throw new Error(messages.draftChanged);
      if (stored.status === 'synced') return stored;
      const { image, sent_product, create_base_result, image_base_result, image_progress, ...rest } = stored;
      return { ...rest, status: 'synced', reason: '', updated_at: now() };
    });
  }
}

const now = (): string => new Date().toISOString();

/** The version that the caller knows, of the same product in the database. */
const isSame = (stored: OfflineNewProductDraft, { request_id, confirmed }: OfflineNewProductDraft): boolean =>
  stored.request_id === request_id && (!confirmed || stored.confirmed?.gid === confirmed.gid);
