/*
 * Brings a product whose creation is confirmed through the steps it still lacks, then closes its
 * draft. The steps come from stepsLeft and run one after another through the caller's hooks, each
 * noted in the kept draft before the next begins. An error ends the run there, with the earlier
 * steps already noted, so a later attempt can go on from the one that failed.
 */
import type { PosProduct } from '../../../contract/editor';
import type { PosProductSaveReply } from '../../../contract/saving';
import { checkedImage } from '../new-product-fields/product-rules';
import type { NewProductStep, OfflineCreateHooks, OfflineNewProductDraft } from '../new-products/services';
import type { KeptProducts } from './kept-products';
import { stepsLeft } from './standing';

/** What a product gets once it exists: its details, its photo and its label. No step that is done is done again. */

const messages = {
  otherReply: '电脑的回执和本机商品不一致，后续资料没有保存；本机资料仍保留',
  noDetailsStep: '电脑商品已建立，附加资料同步组件尚未载入，资料仍保留',
  noPhotoStep: '电脑商品已建立，照片同步组件尚未载入，照片仍保留',
  noLabelStep: '电脑商品已建立，打印登记尚未完成，请保留草稿',
  scopeChanged: '账号或商品数据库已切换，已建立的商品记录仍保留',
};

interface FollowUps {
  kept: KeptProducts;
  /** Its creation is confirmed. */
  draft: OfflineNewProductDraft;
  hooks: OfflineCreateHooks;
  /** Throws once nothing may be written any more. */
  guard(): void;
  /**
   * Passed on to the details and photo hooks, which decide what it changes.
   */
  resume: boolean;
}

export async function followUps(work: FollowUps): Promise<OfflineNewProductDraft> {
  const { kept, draft, hooks, guard } = work;
  const reply = baseReplyOf(draft);
  // A finish hook asks for the finish step, but only on this copy; the kept draft is not marked by
  // it.
  for (const step of stepsLeft(hooks.finish ? { ...draft, finish_pending: true } : draft)) {
    // Checked on both sides of the step, because the account can change while the hook is waiting.
    // The second check keeps a result from being noted for a draft that may no longer be written.
    guard();
    // Each step gets its own copy, so a hook that alters the reply cannot spoil it for the next.
    await steps[step](work, structuredClone(reply));
    guard();
    await kept.note(draft, { [`${step}_done`]: true, ...(step === 'finish' ? { finish_pending: false } : {}) });
  }
  if (!kept.isPresent(draft.scope)) throw new Error(messages.scopeChanged);
  return kept.finish(draft);
}

function baseReplyOf({ barcode, confirmed, create_base_result, image_base_result }: OfflineNewProductDraft) {
  // Without a stored reply, one is built from the confirmed product, and the same check below
  // applies to it.
  const reply = create_base_result ?? image_base_result ?? { product: { ...confirmed } as PosProduct };
  const { product } = reply;
  if (product.gid !== confirmed?.gid || String(product.barcode) !== barcode) throw new Error(messages.otherReply);
  return reply;
}

const steps: Record<NewProductStep, (work: FollowUps, reply: PosProductSaveReply) => Promise<unknown>> = {
  details: async ({ kept, draft, hooks, resume }, reply) => {
    if (!hooks.afterDetails) throw new Error(messages.noDetailsStep);
    // Nothing to send is a success and the step is noted as done, though the hook must exist even
    // then.
    if (!draft.details) return;
    const progress = structuredClone(draft.details_progress ?? {});
    // The hook can note how far it is in the middle of the step. The copy keeps its later changes
    // to that object out of the draft.
    const checkpoint = async (details_progress: object): Promise<void> => {
      await kept.note(draft, { details_progress: structuredClone(details_progress) });
    };
    await hooks.afterDetails(structuredClone(draft.details), reply, checkpoint, progress, { resume });
  },
  image: async ({ kept, draft, hooks, resume }, reply) => {
    if (!hooks.afterCreate) throw new Error(messages.noPhotoStep);
    const image = checkedImage(draft.image ?? null);
    if (!image) return;
    const progress = structuredClone(draft.image_progress ?? {});
    const checkpoint = async (image_progress: object): Promise<void> => {
      await kept.note(draft, { image_progress: structuredClone(image_progress) });
    };
    await hooks.afterCreate(image, reply, checkpoint, progress, { resume });
  },
  finish: async ({ hooks }, reply) => {
    if (!hooks.finish) throw new Error(messages.noLabelStep);
    await hooks.finish(reply);
  },
};
