import type { MPRecordsSnapshot } from '../../../contract/payment-notices';

export const disconnectedText = '未连接';
export const unheardText = '到账通知中断';
export const interruptedText = '到账通知连接中断，正在自动重连…';

/** How the shop hears of its payments right now. */
export function connectionText({ configured, stale, delivery }: MPRecordsSnapshot): string {
  if (!configured) return '尚未连接收款账户';
  if (stale) return '官方更新失败';
  return delivery.mode === 'webhook' ? '官方通知已接通' : '定时核对官方记录';
}
