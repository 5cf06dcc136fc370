/*
 * Keeps one snapshot of a requested backup and changes it in place, so whoever holds it sees each
 * step. begin must come first, since the other methods do nothing without it; succeed and fail end
 * the activity, after which update is ignored.
 */
import { count } from '../../ui/numbers/amounts';
import type { ManualBackupFeedback, ProductBackupReport } from './services';

export function createManualBackupFeedback(): ManualBackupFeedback {
  const snapshot = { requested: false, active: false, progress: 0, message: '' };
  return {
    snapshot,
    begin() {
      Object.assign(snapshot, { requested: true, active: true, progress: 0, message: '正在准备商品备份…' });
    },
    update({ state, progress }: ProductBackupReport) {
      if (!snapshot.requested || !snapshot.active) return;
      // A report without a usable number leaves the last percentage standing.
      if (progress !== undefined && Number.isFinite(progress)) snapshot.progress = progress;
      snapshot.message = state === 'complete' ? '商品已备份，正在核对…' : `正在备份商品 ${snapshot.progress}%`;
    },
    succeed({ item_count = 0 }) {
      if (!snapshot.requested) return;
      Object.assign(snapshot, { active: false, progress: 100, message: `已备份 ${count(item_count)} 种商品` });
    },
    fail(message) {
      if (!snapshot.requested) return;
      Object.assign(snapshot, { active: false, message: `本次备份失败：${message}（手机里原来的备份不受影响）` });
    },
  };
}
