/*
 * Makes a backup on the set-up page, downloads it into a new temporary folder and answers the path
 * of the file.
 */
import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, type Page } from '@playwright/test';

/** From the set-up page of the shop's computer. */
export async function copyToStick(setup: Page): Promise<string> {
  const stick = join(mkdtempSync(join(tmpdir(), 'stick-')), 'COPIA.VARNOBACKUP');
  await setup.getByRole('button', { name: '立即备份' }).click();
  await expect(setup.getByText(/^上次备份：/)).toBeVisible();
  // The wait starts before the click, or a quick download could be missed.
  const [file] = await Promise.all([
    setup.waitForEvent('download'),
    setup.getByRole('button', { name: '下载备份文件' }).click(),
  ]);
  await file.saveAs(stick);
  return stick;
}
