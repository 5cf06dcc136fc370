/*
 * Shows on the page whether its products come from a backup. Each call starts from the chooser's
 * current snapshot: without one the marks come off, with one the database warnings go and the
 * badges, card and button name the backup. The card's `backupInUse` flag remembers that the marks
 * were set here, so a later call knows whether there is anything to take back.
 */
import type { DatabaseBackupSnapshot } from '../../../contract/backup';
import { databaseLostText } from '../../core/connection-errors';
import { $ } from '../../core/dom';
import { services } from '../../core/services';
import { snapshotFacts } from './snapshot-facts';

/** The top bar says all the time that the products come from a backup. */

const card = (): HTMLElement | null => $('#headerPosSyncCard');

function labelButton(text: string, label: string): void {
  $('#posSyncAction')?.replaceChildren(text);
  $('#posSyncButton')?.setAttribute('aria-label', label);
}

function removeMarks(): void {
  const marked = card();
  // Without the flag the title and label belong to the ordinary connection status and must stay.
  if (marked?.dataset.backupInUse !== 'true') return;
  delete marked.dataset.backupInUse;
  marked.removeAttribute('title');
  labelButton('', '查看本店商品数据库连接状态');
}

/** What the backup has made good needs no further warning. */
function hideWarnings(): void {
  for (const line of document.querySelectorAll('#priceSearchDbAlert, #androidOfflineError')) {
    line.replaceChildren();
    line.classList.add('hidden');
  }
  // Another notice may have taken the place of the lost-database one; comparing the text leaves it
  // standing.
  if ($('#noticeMessage')?.textContent === databaseLostText) services.hideNotice();
  window.VarnoSaveResultNotices?.dismiss(databaseLostText);
}

function mark(backup: DatabaseBackupSnapshot): void {
  const { time, products } = snapshotFacts(backup);
  const status = `正在使用本机备份：${products} 种商品，备份时间 ${time}`;
  const client = $('#clientSurfaceBadge');
  const host = $('#managementSurfaceBadge');
  for (const text of [$('#clientSurfaceBadgeConnection'), host?.querySelector('small')]) {
    text?.replaceChildren('本机备份');
  }
  for (const badge of [client, host]) badge?.classList.remove('connection-pending', 'connection-online');
  client?.classList.add('connection-failed');
  client?.setAttribute('title', status);
  host?.classList.add('connection-offline');

  const marked = card();
  if (marked) {
    // 'offline' is removed with the other states and put back below, so the card ends in one state
    // whatever it showed before.
    marked.classList.remove('checking', 'online', 'offline', 'connection-pending');
    marked.classList.add('offline', 'connection-failed');
    marked.title = status;
    marked.dataset.backupInUse = 'true';
  }
  labelButton('点击查看', `${status}，查看或重新连接`);
}

export function renderChosenDatabaseBackupStatus(): void {
  services.renderLocalNewProducts();
  const backup = services.databaseBackupChoice()?.chosenSnapshot() ?? null;
  if (!backup) {
    removeMarks();
    return;
  }
  hideWarnings();
  mark(backup);
}
