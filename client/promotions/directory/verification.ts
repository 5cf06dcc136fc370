/*
 * Turns the state of the reading and of the account's rights into one reason why nothing may be
 * written, or an empty text if it may. The buttons, the notice with its retry and the line on
 * reading all follow from that.
 */
import { promotionAccess } from '../access';
import type { Reason } from './action-slot';
import { showReading } from './list-head';
import { reading } from './reading';
import type { TabView } from './views';

/** Nothing may be written before it is sure whose activities these are and what the account may do with them. */

function blockOf(): Reason {
  const { failure, canManage, writeScope } = promotionAccess;
  // The order counts: a starting read clears the rights and the write scope, and a failed one
  // leaves them so. Asked first, they would tell an owner that he may only look.
  if (reading.isRunning) {
    const text = reading.isSlow ? '核对尚未完成，可继续等待或重新核对。' : '正在核对活动和编辑权限，请稍候…';
    return { text, kind: 'pending' };
  }
  // The failure's own full stop goes, as the sentence adds one.
  if (failure) return { text: `活动核对失败：${failure.replace(/。$/, '')}。请重新核对。`, kind: 'error' };
  if (!canManage) return { text: '这个账号只能查看门店的活动，需要修改请联系店主。', kind: 'warning' };
  if (!writeScope) return { text: '暂时不能确认活动要保存到哪个商品数据库，请重新核对。', kind: 'warning' };
  return { text: '', kind: 'warning' };
}

function stateOf({ text, kind }: Reason): string {
  if (kind === 'pending') return 'checking';
  if (kind === 'error') return 'error';
  return text ? 'blocked' : 'complete';
}

export function showVerification(view: TabView): void {
  const { access, add, addSlot, refresh } = view;
  const blocked = blockOf();
  view.blocked = blocked;
  const isWaiting = reading.isRunning && !reading.isSlow;
  refresh.disabled = reading.isRunning;
  add.disabled = Boolean(blocked.text) || !reading.isKnown;
  add.title = blocked.text || '新增活动';
  addSlot.help.hidden = !add.disabled;
  addSlot.help.title = blocked.text;

  access.box.hidden = !blocked.text;
  access.box.dataset.state = stateOf(blocked);
  access.box.ariaBusy = String(reading.isRunning);
  access.copy.textContent = blocked.text;
  access.spinner.hidden = !reading.isRunning;
  // Offered once a read is slow or over.
  access.retry.hidden = isWaiting;
  showReading(view, reading.isRunning ? (reading.isKnown ? '正在更新…' : '正在读取活动…') : '');
}
