import { type BatchSaveReply, type BatchSaveRequest, catalogPaths } from '../../../contract/catalog';
import { batchPriceWorkspace as inquiry } from '../../core/bridge/batch-price';
import { errorStatus } from '../../core/requests/error';
import { reasonOf } from '../../core/requests/refusals';
import { services } from '../../core/services';
import { count } from '../../ui/numbers/amounts';
import { work } from '../price-table-list/work';
import {
  confirmsBelowCost,
  confirmsNegativeStock,
  dropPreview,
  holdAnswer,
  maySave,
  scopeStands,
  tell,
  tellUnknown,
  whileBusy,
} from './controls';

/** Answers that settle it: nothing was saved. After any other the same save is sent again. */
const refusals = [400, 401, 403, 409, 422];
const notLetIn = [401, 403];

function newCommit(preview_id: string): BatchSaveRequest {
  return {
    preview_id,
    print_label: false,
    confirm_below_cost: confirmsBelowCost(),
    confirm_negative_stock: confirmsNegativeStock(),
    import_permissions: work.preview?.import_permissions ?? [],
  };
}

function finish({ items, saved_count, replayed }: BatchSaveReply): void {
  inquiry.applyProducts(items ?? []);
  dropPreview();
  const outdated = items?.filter((product) => product.label_pending).length;
  const labels = outdated ? `，${count(outdated)} 件的价签待打印` : '';
  const once = replayed ? '上次已经写入，这次没有重复修改。' : '';
  tell(`已保存，共 ${count(saved_count)} 件商品${labels}。${once}`, 'ok');
}

function fail(error: unknown): void {
  const reason = reasonOf(error);
  const status = errorStatus(error);
  const isRefused = refusals.includes(status);
  // Who is turned away at the door learns nothing of a save that may have arrived before.
  if (work.isUncertain && notLetIn.includes(status)) tellUnknown();
  work.isCommitting = false;
  work.isUncertain = !isRefused;
  if (isRefused) {
    dropPreview();
    tell(`没有保存：${reason}。请重新核对改动。`, 'error');
  } else tell(`保存结果尚未确认：${reason}。请再按一次“保存”，不会重复修改。`, 'error');
}

/** A thousand products may change at once, on a computer that is no longer young. */
const savingLimitMs = 90_000;

async function send(commit: BatchSaveRequest): Promise<void> {
  const isCurrent = holdAnswer();
  work.isCommitting = true;
  // What became of it is known, whatever the page shows by now.
  const settle = (): void => {
    if (work.commit === commit) [work.isCommitting, work.isUncertain] = [false, false];
  };
  try {
    const reply = await services.api<BatchSaveReply>(catalogPaths.batchSave, {
      method: 'POST',
      json: commit,
      preserveDatabaseSessionOnForbidden: true,
      answerLimitMs: savingLimitMs,
    });
    settle();
    if (isCurrent()) finish(reply);
    else services.notice(`刚才导入的价格已经保存，共 ${count(reply.saved_count)} 件商品。`);
  } catch (error) {
    if (isCurrent()) fail(error);
  }
}

/** Saves what was previewed, all of it or nothing, and once however often it is sent. */
export async function saveImport(): Promise<void> {
  if (work.isBusy || !scopeStands() || !maySave() || !work.preview || !inquiry.canWrite()) return;
  work.commit ??= newCommit(work.preview.preview_id);
  const { commit } = work;
  tell('正在保存…');
  await whileBusy('#ptiSave', () => send(commit));
}
