import type { ProductBackupResult } from '../../backup/services';
import { $ } from '../../core/dom';
import type { RosterBackupResult } from '../services';

/**
 * The lists of the team and the tills follow the products to the phone. They never make that copy fail: what isn't up to
 * date stands below it.
 */
export async function refreshAndroidCashierBackups(
  products: ProductBackupResult,
  requireCurrent: () => void,
): Promise<void> {
  const roster = await copyRoster();
  requireCurrent();
  if (roster) products.team_backup = roster;
  showPending(roster ? (roster.pending ?? []) : ['设备与人员资料']);
}

async function copyRoster(): Promise<RosterBackupResult | null> {
  try {
    return (await window.VarnoTeamBackup?.backup()) ?? null;
  } catch {
    // Its label says that the lists are the old ones.
    return null;
  }
}

function showPending(labels: readonly string[]): void {
  $('#teamRosterBackupStatus')?.remove();
  const card = $('#androidProductBackupCard');
  if (!card || !labels.length) return;
  const line = document.createElement('p');
  line.id = 'teamRosterBackupStatus';
  line.className = 'note';
  line.role = 'status';
  line.textContent = `商品已备份。尚未更新：${[...new Set(labels)].join('、')}。`;
  card.append(line);
}
