import type { PosProduct } from '../../../contract/editor';
import { isAndroidFullCatalogMode } from '../../core/host/mode';
import { errorMessage } from '../../core/requests/error';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { localNewProductJournal } from '../new-product-journal/page-journal';
import { canSync, stepsLeft } from '../new-product-journal/standing';
import type {
  OfflineCreateHooks,
  OfflineCreateItem,
  OfflineCreateSyncSummary,
  OfflineNewProductDraft,
} from '../new-products/services';
import { isUnclear, stageOf } from './card-texts';
import { ensureLocalNewProductConnection, localNewProductSyncConnection } from './connection';
import { labelOf, localNewProductHooks } from './hooks';
import { isListCurrent, replaceDraft, requireCurrentList, say, shownDrafts } from './list';

/** Sends new products from their list, one or all, and shows what became of each. */

type Draft = OfflineNewProductDraft;
export type Send = 'submit' | 'resumePostCreate' | 'recheck' | 'settle' | 'giveUpStep';

const place = { isCurrent: isListCurrent, isReady: () => localNewProductSyncConnection().ready };

/** Once it exists, the product is in the inquiry's lists too. */
function hooksOf(draft: Draft): OfflineCreateHooks {
  const hooks = localNewProductHooks(draft, place);
  return {
    ...hooks,
    create: async (product, requestId) => {
      const reply = await hooks.create(product, requestId);
      const scope = services.posProductMetadataCacheKey();
      void services.showSavedProduct({ barcode: draft.barcode, requestId, product: reply.product, scope });
      return reply;
    },
  };
}

/** The phone's own label comes out now. One that can't be noted any more is still on the computer's list. */
function printLabel(draft: Draft): void {
  const { status, editorAction, confirmed } = draft;
  if (status !== 'synced' || editorAction?.target !== 'bluetooth' || !confirmed) return;
  window.VarnoStagedPrintOutbox?.enqueue(labelOf(draft, confirmed.gid), isListCurrent).catch((error: unknown) => {
    services.notice(`“${draft.product.name}”已同步，但价签没有打印：${errorMessage(error)}`, true);
  });
}

/**
 * The answer was lost, or the database has refused the product: whether it has it is asked at once. Nothing is created
 * by that which isn't there already.
 */
async function clearUp(result: Draft): Promise<Draft> {
  if (!isUnclear(result) || !place.isReady()) return result;
  const checked = await localNewProductJournal()
    .recheck(result, hooksOf(result))
    .catch(() => result);
  // Why it was refused matters more than that it isn't there.
  return checked.status === 'pending' && result.reason ? { ...checked, reason: result.reason } : checked;
}

/** Takes one outcome into the list, and answers how it stands now. */
async function applyLocalNewProductResult(result: Draft): Promise<Draft> {
  if (!isListCurrent()) return result;
  const now = await clearUp(result);
  replaceDraft(now);
  services.renderLocalNewProducts();
  return now;
}

/** Whoever goes back to where no network reaches must find there what he has just created. */
async function bringPhoneCopyUpToDate(): Promise<void> {
  if (!isAndroidFullCatalogMode()) return;
  await state.productBackupPromise?.catch(() => {});
  // The next occasion takes along what this one couldn't.
  await services.runAndroidProductBackup().catch(() => {});
}

export async function sendOne(draft: Draft, how: Send): Promise<void> {
  await ensureLocalNewProductConnection();
  requireCurrentList();
  const { name } = draft.product;
  say(`正在同步“${name}”…`);
  const result = await applyLocalNewProductResult(await localNewProductJournal()[how](draft, hooksOf(draft)));
  if (result.status === 'synced') {
    say(`“${name}”同步完成。`);
    // Who gives the label up doesn't get it after all.
    if (how !== 'giveUpStep' || stepsLeft(draft)[0] !== 'finish') printLabel(result);
    void bringPhoneCopyUpToDate();
  } else say([`${stageOf(result).label}：${name}`, result.reason].filter(Boolean).join('。'));
}

/** Of each product only what the journal needs to find it: the photos are large. */
function itemOf({ scope, barcode, request_id, status, ...draft }: Draft): OfflineCreateItem {
  return {
    ...{ scope, barcode, request_id, status },
    confirmed: draft.confirmed ?? null,
    editorAction: draft.editorAction ?? null,
    image: Boolean(draft.image),
    details: Boolean(draft.details),
    finish_pending: Boolean(draft.finish_pending),
    create_base_result: Boolean(draft.create_base_result),
  };
}

function tellProgress({ processed, total, synced, attention }: OfflineCreateSyncSummary): void {
  if (!isListCurrent()) return;
  document.querySelector('#syncAllLocalNewProducts')?.replaceChildren(`正在同步 ${processed}/${total}`);
  const line = document.querySelector('#localNewProductsStatus');
  line?.replaceChildren(`已处理 ${processed}/${total}，同步 ${synced} 件，需要核对 ${attention} 件`);
}

/** What the database has under the product's barcode. */
export const readTakenProduct = (draft: Draft): Promise<PosProduct | null> => hooksOf(draft).read(draft.barcode);

function summaryText(done: number, { stopped, reason }: OfflineCreateSyncSummary): string {
  const left = shownDrafts();
  const untouched = left.filter((draft) => canSync(draft) && !draft.reason).length;
  const counts = [
    `${stopped && untouched > 0 ? '同步中断了' : '同步完成'}：${done} 件已建到电脑`,
    left.length > untouched && `${left.length - untouched} 件需要核对`,
    untouched > 0 && `${untouched} 件还没有同步`,
  ];
  return `${counts.filter(Boolean).join('，')}。${reason ? ` ${reason}` : ''}`;
}

/** What failed before comes last: it may fail again, and would keep the others here. */
const inOrder = (drafts: readonly Draft[]): Draft[] =>
  drafts.toSorted((one, other) => Number(Boolean(one.reason)) - Number(Boolean(other.reason)));

export async function sendAll(): Promise<void> {
  let done = 0;
  let isLineBack = false;
  const take = async (result: Draft): Promise<void> => {
    const now = await applyLocalNewProductResult(result);
    if (now.status === 'synced') {
      done += 1;
      printLabel(now);
    }
    if (isUnclear(result) && !isUnclear(now)) isLineBack = true;
  };
  // What isn't in the database after all goes out with the others.
  for (const draft of shownDrafts().filter(isUnclear)) await take(draft);
  let summary: OfflineCreateSyncSummary;
  do {
    isLineBack = false;
    summary = await localNewProductJournal().syncAll(hooksOf, {
      items: inOrder(shownDrafts()).map(itemOf),
      canContinue: () => place.isCurrent() && place.isReady(),
      onProgress: tellProgress,
      onResult: take,
    });
    // One answer was lost, and the next one came: the run goes on.
  } while (summary.stopped && isLineBack && summary.remaining > 0);
  if (isListCurrent()) say(summaryText(done, summary));
  services.renderLocalNewProducts();
  if (done > 0) void bringPhoneCopyUpToDate();
}
