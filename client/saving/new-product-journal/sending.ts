import type { PosProductSaveReply } from '../../../contract/saving';
import { errorMessage, errorStatus } from '../../core/requests/error';
import type { CategoryBinding } from '../field-values';
import { requiredBindingOf } from '../new-product-fields/product-rules';
import type {
  OfflineCreateHooks,
  OfflineCreateItem,
  OfflineNewProductDraft,
  OfflineNewProductJournal,
} from '../new-products/services';
import { followUps } from './follow-ups';
import type { KeptProducts } from './kept-products';
import { preparedProduct } from './preparation';
import { canSync, isConfirmed, stepsLeft, wantsLabel } from './standing';

/**
 * Brings one product to the database. Before its creation is sent it is marked as sent, and it is created under one id:
 * whatever breaks, the database has it once or not at all, and what follows goes on where it stopped.
 */

const messages = {
  scopeChanged: '账号或商品数据库已切换，同步已停止；商品仍保留',
  cannotWrite: '现在连不上商品数据库，同步已停止；商品仍保留',
  notPending: '这件商品在本机已经改动过或正在同步，请重新打开列表核对',
  alreadyUnderWay: '这件商品正在同步，请稍候',
  taken: '电脑已有该条码，未覆盖原商品',
  created: '电脑商品已建立，后续资料仍待确认',
  notConfirmed: '电脑没有确认商品已建立，请点“核对”；商品仍保留',
  createFailed: '还不知道电脑有没有建立这件商品，请点“核对”；商品仍保留',
  notResumable: '尚未确认商品已建立，不能重复新建或继续后续资料',
  otherProduct: '电脑上这个条码已经是另一件商品，后续资料没有保存；本机资料仍保留',
  followUpFailed: '后续同步结果待核对，原草稿仍保留',
  nothingToCheck: '这件商品现在不用核对，请重新打开列表',
  notThere: '电脑里还没有这件商品，可以再同步一次，也可以修改或放弃',
  notTaken: '这件商品没有和电脑里的商品重复，请重新打开列表',
};

/** With one of these the database has answered, and has stored nothing under this id. */
const refusals: ReadonlySet<number> = new Set([400, 404, 409, 422]);

type Found = Awaited<ReturnType<OfflineCreateHooks['read']>>;
type Draft = OfflineNewProductDraft;
type Send = OfflineNewProductJournal['submit'];

export class Sending {
  readonly #kept: KeptProducts;
  readonly #underWay = new Set<string>();

  constructor(kept: KeptProducts) {
    this.#kept = kept;
  }

  submit: Send = async (item, hooks) => {
    const draft = await this.#current(item, ({ status }) => status === 'pending', messages.notPending);
    let binding: CategoryBinding;
    try {
      binding = requiredBindingOf(draft.product);
    } catch (error) {
      return this.#kept.takeOn(draft, 'pending', { reason: errorMessage(error) });
    }
    const taken = await hooks.read(draft.barcode);
    if (taken) return this.#kept.takeOn(draft, 'conflict', { reason: messages.taken });
    this.#kept.checkPresent(draft.scope);
    const sent_product = await preparedProduct(draft, binding, hooks);
    return this.#alone(draft, async () => {
      const sent = await this.#kept.takeOn(draft, 'unknown', { sent_product }, () => this.#guard(draft, hooks));
      return this.#noting(sent, messages.createFailed, async () => {
        const { created, refusal = '' } = await this.#create(sent, hooks);
        if (created) return this.#follow(created, hooks, false);
        return this.#takeBack(sent, await this.#read(sent, hooks), refusal);
      });
    });
  };

  resumePostCreate: Send = async (item, hooks) => {
    const draft = await this.#current(item, (stored) => isConfirmed(stored) && canSync(stored), messages.notResumable);
    return this.#alone(draft, () =>
      this.#noting(draft, messages.followUpFailed, async () => {
        if (!isOf(draft, await this.#read(draft, hooks))) throw new Error(messages.otherProduct);
        return this.#follow(draft, hooks, true);
      }),
    );
  };

  recheck: Send = async (item, hooks) => {
    const isUnclear = (stored: Draft) => stored.status === 'unknown' && !isConfirmed(stored);
    const draft = await this.#current(item, isUnclear, messages.nothingToCheck);
    return this.#alone(draft, () =>
      this.#noting(draft, messages.createFailed, async () => {
        const found = await this.#read(draft, hooks);
        // To a creation that it has had before, the database answers what it answered then.
        const created = found && (await this.#create(draft, hooks)).created;
        return created ? this.#follow(created, hooks, true) : this.#takeBack(draft, found, messages.notThere);
      }),
    );
  };

  settle: Send = async (item, hooks) => {
    const draft = await this.#current(item, ({ status }) => status === 'conflict', messages.notTaken);
    return this.#alone(draft, async () => {
      const product = await this.#read(draft, hooks);
      if (!product) return this.#kept.takeOn(draft, 'pending', { reason: messages.notThere });
      const settled = await this.#kept.takeOn(draft, 'unknown', {
        ...confirmation(draft, hooks, { product }),
        details_progress: { only_missing: true },
      });
      return this.#noting(settled, messages.followUpFailed, () => this.#follow(settled, hooks, true));
    });
  };

  giveUpStep: Send = async (item, hooks) => {
    const draft = await this.#current(item, isConfirmed, messages.notResumable);
    return this.#alone(draft, async () => {
      // Where the product itself is gone, nothing can follow it.
      if (!isOf(draft, await this.#read(draft, hooks))) return this.#kept.finish(draft);
      const [step] = stepsLeft(draft);
      const rest = step ? await this.#kept.note(draft, { [`${step}_done`]: true }) : draft;
      return this.#noting(rest, messages.followUpFailed, () => this.#follow(rest, hooks, true));
    });
  };

  /** The product as it is kept now; fails when it isn't what the caller has seen. */
  async #current(
    { scope, barcode, request_id }: OfflineCreateItem,
    isExpected: (draft: Draft) => boolean,
    otherwise: string,
  ): Promise<Draft> {
    if (this.#kept.scope() !== scope) throw new Error(messages.scopeChanged);
    const draft = await this.#kept.find(barcode);
    if (draft?.request_id !== request_id || !isExpected(draft)) throw new Error(otherwise);
    return draft;
  }

  /** One attempt at a time for each product. */
  async #alone<Result>({ scope, barcode }: Draft, work: () => Promise<Result>): Promise<Result> {
    const key = JSON.stringify([scope, barcode]);
    if (this.#underWay.has(key)) throw new Error(messages.alreadyUnderWay);
    this.#underWay.add(key);
    try {
      return await work();
    } finally {
      this.#underWay.delete(key);
    }
  }

  #guard({ scope }: Draft, { canWrite }: OfflineCreateHooks): void {
    if (!this.#kept.isPresent(scope)) throw new Error(messages.scopeChanged);
    if (canWrite && !canWrite()) throw new Error(messages.cannotWrite);
  }

  /** From here on a failure is kept with the product, for its user to read. */
  async #noting(draft: Draft, otherwise: string, work: () => Promise<Draft>): Promise<Draft> {
    try {
      return await work();
    } catch (error) {
      return this.#kept.note(draft, { reason: errorMessage(error) || otherwise });
    }
  }

  async #read(draft: Draft, hooks: OfflineCreateHooks): Promise<Found> {
    this.#guard(draft, hooks);
    const found = await hooks.read(draft.barcode);
    this.#guard(draft, hooks);
    return found;
  }

  /** The product as it was created, or what the database says against it. */
  async #create(draft: Draft, hooks: OfflineCreateHooks): Promise<{ created?: Draft; refusal?: string }> {
    this.#guard(draft, hooks);
    let reply: PosProductSaveReply;
    try {
      reply = await hooks.create(structuredClone(draft.sent_product ?? draft.product), draft.request_id);
    } catch (error) {
      if (refusals.has(errorStatus(error))) return { refusal: errorMessage(error) };
      throw error;
    }
    const { gid, barcode } = reply?.product ?? {};
    if (!Number.isSafeInteger(gid) || Number(gid) <= 0 || String(barcode) !== draft.barcode) {
      throw new Error(messages.notConfirmed);
    }
    return { created: await this.#kept.note(draft, confirmation(draft, hooks, reply)) };
  }

  /** The database hasn't created it: its user may change it, send it again or drop it. */
  #takeBack(draft: Draft, found: Found, reason: string): Promise<Draft> {
    if (found) return this.#kept.takeOn(draft, 'conflict', { reason: messages.taken });
    return this.#kept.takeOn(draft, 'pending', { reason });
  }

  #follow(draft: Draft, hooks: OfflineCreateHooks, resume: boolean): Promise<Draft> {
    return followUps({ kept: this.#kept, draft, hooks, guard: () => this.#guard(draft, hooks), resume });
  }
}

const isOf = ({ barcode, confirmed }: Draft, found: Found): boolean =>
  Number(found?.gid) === confirmed?.gid && String(found?.barcode) === barcode;

/** What is kept of the database's word that the product exists. */
function confirmation(draft: Draft, { finish }: OfflineCreateHooks, reply: PosProductSaveReply) {
  const { barcode, image } = draft;
  return {
    confirmed: { gid: reply.product.gid, barcode },
    create_base_result: structuredClone(reply),
    ...(image ? { image_base_result: structuredClone(reply) } : {}),
    finish_pending: Boolean(finish) || wantsLabel(draft),
    reason: messages.created,
  };
}
