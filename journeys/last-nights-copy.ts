import { cpSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { ShopProcess } from './shop-process.ts';

/** Copies all of the shop's data while it stands still. The answer puts the copy back: what came since is lost. */
export async function copyData(shop: ShopProcess): Promise<() => Promise<void>> {
  const copy = mkdtempSync(join(tmpdir(), 'copy-'));
  await shop.kill();
  cpSync(shop.dataDir, copy, { recursive: true });
  await shop.startAgain();
  return async () => {
    await shop.kill();
    rmSync(shop.dataDir, { recursive: true });
    cpSync(copy, shop.dataDir, { recursive: true });
    rmSync(copy, { recursive: true });
    await shop.startAgain();
  };
}
