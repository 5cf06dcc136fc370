/*
 * Runs the copying that follows a product backup on a page whose card still shows an old status
 * line. Each test puts its own copy functions on `window`, then looks at the page or at the
 * results written into `products`.
 */
import { afterEach, expect, test, vi } from 'vitest';
import type { ProductBackupResult } from '../../backup/services';
import type { MappedSettingsBackup } from '../../cashier/services';
import type { TeamBackup } from '../services';
import { refreshAndroidCashierBackups } from './after-products';

// Services left on `window` would reach the next test, and the row where nobody can copy needs
// both to be absent.
afterEach(() => {
  delete window.VarnoTeamBackup;
  delete window.VarnoMappedSettingsBackup;
});

const complete = { complete: true, people: true, cashiers: true, pending: [] };
const settings = { complete: true, customers: true, surcharges: true };

const fails = () => Promise.reject(new Error());

// Null means that the service is missing. The first row's empty text also shows that the old line
// was removed, and the second has one label twice to show that it is named once.
test.each<[how: string, roster: TeamBackup['backup'] | null, settings: MappedSettingsBackup['refresh'] | null, string]>(
  [
    ['everything is new', async () => complete, async () => settings, ''],
    [
      'some of it is old',
      async () => ({ ...complete, complete: false, pending: ['门店权限', '付款方式', '门店权限'] }),
      async () => ({ ...settings, complete: false, surcharges: false }),
      '商品已备份。尚未更新：门店权限、付款方式、付款附加费。',
    ],
    ['the copies failed', fails, fails, '商品已备份。尚未更新：设备与人员资料、顾客资料和付款附加费。'],
    ['nobody can copy them', null, null, '商品已备份。尚未更新：设备与人员资料。'],
  ],
)('after the products the phone says what else it has: %s', async (_how, backup, refresh, text) => {
  document.body.innerHTML = '<section id="androidProductBackupCard"><p id="teamRosterBackupStatus">old</p></section>';
  if (backup) window.VarnoTeamBackup = { backup } as Partial<TeamBackup> as TeamBackup;
  if (refresh) window.VarnoMappedSettingsBackup = { refresh };
  const products: ProductBackupResult = { complete: true };
  await refreshAndroidCashierBackups(products, () => {});
  expect(document.body.textContent).toBe(text);
  // The functions are called again to get the expected results. A failed or missing copy gives
  // undefined, which toEqual() treats like an absent key.
  expect(products).toEqual({
    complete: true,
    team_backup: await backup?.().catch(() => undefined),
    cashier_settings_backup: await refresh?.().catch(() => undefined),
  });
});

test('lists of an account or shop that was left are neither kept nor spoken of', async () => {
  // Throws as if the account had changed during the copying. The check runs after the copies have
  // come and before they are written into `products`, so the roster must not be there.
  const requireCurrent = vi.fn(() => {
    throw new Error('账号或商品数据库已经切换');
  });
  window.VarnoTeamBackup = { backup: async () => complete } as Partial<TeamBackup> as TeamBackup;
  const products: ProductBackupResult = { complete: true };
  await expect(refreshAndroidCashierBackups(products, requireCurrent)).rejects.toThrow('已经切换');
  expect(products.team_backup).toBeUndefined();
});
