import { afterEach, expect, test, vi } from 'vitest';
import type { ProductBackupResult } from '../../backup/services';
import type { RosterBackupResult, TeamBackup } from '../services';
import { refreshAndroidCashierBackups } from './after-products';

afterEach(() => {
  delete window.VarnoTeamBackup;
});

const complete = { complete: true, people: true, cashiers: true, pending: [] };

async function copyAfterProducts(backup?: () => Promise<RosterBackupResult>): Promise<ProductBackupResult> {
  document.body.innerHTML = '<section id="androidProductBackupCard"><p id="teamRosterBackupStatus">old</p></section>';
  if (backup) window.VarnoTeamBackup = { backup } as Partial<TeamBackup> as TeamBackup;
  const products: ProductBackupResult = { complete: true };
  await refreshAndroidCashierBackups(products, () => {});
  return products;
}

test.each([
  ['everything is new', async () => complete, ''],
  [
    'some lists are old',
    async () => ({ ...complete, complete: false, pending: ['门店权限', '付款方式', '门店权限'] }),
    '商品已备份。尚未更新：门店权限、付款方式。',
  ],
  ['the copy failed', () => Promise.reject(new Error()), '商品已备份。尚未更新：设备与人员资料。'],
  ['nobody can copy them', undefined, '商品已备份。尚未更新：设备与人员资料。'],
])('after the products the phone says what else it has: %s', async (_how, backup, text) => {
  const products = await copyAfterProducts(backup);
  expect(document.body.textContent).toBe(text);
  expect(products.complete).toBe(true);
  expect(products.team_backup).toEqual(await backup?.().catch(() => undefined));
});

test('lists of an account or shop that was left are neither kept nor spoken of', async () => {
  const requireCurrent = vi.fn(() => {
    throw new Error('账号或商品数据库已经切换');
  });
  window.VarnoTeamBackup = { backup: async () => complete } as Partial<TeamBackup> as TeamBackup;
  const products: ProductBackupResult = { complete: true };
  await expect(refreshAndroidCashierBackups(products, requireCurrent)).rejects.toThrow('已经切换');
  expect(products.team_backup).toBeUndefined();
});
