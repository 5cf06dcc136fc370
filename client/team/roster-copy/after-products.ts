import type { MappedSettingsBackupResult } from '../../cashier/services';
import { $ } from '../../core/dom';
import type { CopiesAfterProducts } from '../services';

/**
 * The lists of the team and the tills follow the products to the phone. They never make that copy fail: what isn't up to
 * date stands below it.
 */
export async function refreshAndroidCashierBackups(
  products: CopiesAfterProducts,
  requireCurrent: () => void,
): Promise<void> {
  const mappedSettings = window.VarnoMappedSettingsBackup;
  const [roster, settings] = await Promise.all([
    copied(async () => window.VarnoTeamBackup?.backup()),
    copied(async () => mappedSettings?.refresh()),
  ]);
  requireCurrent();
  if (roster) products.team_backup = roster;
  if (settings) products.cashier_settings_backup = settings;
  // A shop whose program keeps no such settings misses none.
  const missing = mappedSettings ? missingSettings(settings) : [];
  showPending([...(roster ? (roster.pending ?? []) : ['设备与人员资料']), ...missing]);
}

/** Nothing where it failed or nobody copies it: its label says that the phone lacks it. */
const copied = <Result>(copy: () => Promise<Result>): Promise<Result | undefined> => copy().catch(() => undefined);

function missingSettings(settings: MappedSettingsBackupResult | undefined): string[] {
  if (!settings) return ['顾客资料和付款附加费'];
  return [...(settings.customers ? [] : ['顾客资料']), ...(settings.surcharges ? [] : ['付款附加费'])];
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
