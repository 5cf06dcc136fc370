import { batchPriceWorkspace as inquiry } from '../../core/bridge/batch-price';
import { services } from '../../core/services';
import { batch } from './workspace';

const scopeMoved = '门店、账号、权限或数据库连接已变化，批量修改已关闭，没有保存任何改动。请重新打开。';

/** Whether an answer still belongs to the workspace that asked for it. */
export function batchScopeCurrent(generation = batch.generation): boolean {
  return batch.active && generation === batch.generation && inquiry.contextKey() === batch.contextKey;
}

/** Before everything that asks the server: false, with a notice, when the workspace may not go on. */
export function ensureBatchWritable(): boolean {
  if (batchScopeCurrent()) return inquiry.canWrite();
  const { mayBeSaved } = batch;
  services.closeBatchWorkspace();
  // Closing it has said so.
  if (!mayBeSaved) services.notice(scopeMoved, true);
  return false;
}
