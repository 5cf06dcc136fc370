/*
 * Puts into words how current the shown payments are: a banner, and a line about the connection. A
 * snapshot passes through `statusOf`, which picks one text and perhaps a tone; `showStatus` draws
 * both and lowers `isInterrupted`. `showInterruption` goes the other way: it raises that mark and
 * overwrites both texts, but leaves the snapshot in `mpConsole` alone.
 */
import type { MPRecordsSnapshot } from '../../../contract/payment-notices';
import { $ } from '../../core/dom';
import { services } from '../../core/services';
import { count } from '../../ui/numbers/amounts';
import { type BannerTone, setBanner } from './banner';
import { connectionText, disconnectedText, interruptedText, unheardText } from './connection';
import { paymentTime } from './formats';
import { isSummaryMode } from './place';
import { mpConsole } from './state';

/** How far what is shown can be trusted. */
export function statusOf(snapshot: MPRecordsSnapshot, isSummary: boolean): readonly [text: string, tone?: BannerTone] {
  const { configured, stale, last_error, syncing, complete, total, last_synced, delivery } = snapshot;
  // The first case that holds wins, so the order is the rule: a snapshot that is both `stale` and
  // `syncing` gets the error, not the loading text. The count is told only when no case above
  // applied.
  if (!configured) return ['还没有连接 Mercado Pago 收款账户，请店主在“播报设置”里连接。', 'warning'];
  // `||` and not `??`: an empty message gets the general words, too.
  if (stale) return [last_error?.message || '本次更新失败，保留上次结果。', 'error'];
  if (syncing) {
    return isSummary ? ['电脑正在同步，当前显示已保存的汇总。'] : ['正在同步官方记录，完成后会自动更新…', 'loading'];
  }
  if (!complete) return ['所选日期还没有全部同步，金额可能不完整。', 'warning'];
  const synced = last_synced ? paymentTime(last_synced) : '尚无';
  const news = delivery.mode === 'webhook' ? '新通知核实后立即显示' : '新到账定时核对后显示';
  return [`共 ${count(total)} 笔 · 最近同步 ${synced} · ${news}`];
}

export function showStatus(snapshot: MPRecordsSnapshot): void {
  mpConsole.isInterrupted = false;
  showConnection(connectionText(snapshot), snapshot.stale);
  setBanner(...statusOf(snapshot, isSummaryMode()));
  const note = $('#mpDemonstration');
  if (note) note.hidden = !snapshot.demonstration;
}

/** For now no payment is heard of. What was read stays, but nothing says any more that all is well. */
export function showInterruption(text = interruptedText, tone: BannerTone = 'warning'): void {
  mpConsole.isInterrupted = true;
  showConnection(unheardText, true);
  setBanner(text, tone);
  services.updateMiniWindow();
}

function showConnection(text: string, isFailed: boolean): void {
  const connection = $('#mpConnection');
  if (!connection) return;
  // The whole class is written anew, so an earlier `is-error` goes by itself.
  connection.className = isFailed ? 'mp-connection is-error' : 'mp-connection';
  connection.textContent = text;
}

export function showDisconnected(): void {
  showConnection(disconnectedText, false);
}
