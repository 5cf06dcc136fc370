import { existsSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { buildClient } from '../scripts/build.ts';
import { clientDir, dataTemplate, launchShop } from './shop-process.ts';

/**
 * Builds the client and fills a demo store once; every shop of the run starts from copies of them. Answers how to
 * remove them.
 */
export default async function prepareShops(): Promise<() => void> {
  const folder = mkdtempSync(join(tmpdir(), 'prepared-shop-'));
  process.env.PREPARED_SHOP = folder;
  await buildClient({ outDir: clientDir() });
  const shop = await launchShop({ dataDir: dataTemplate() });
  await shop.stop();
  if (!existsSync(dataTemplate())) throw new Error('The demo store was not filled.');
  return () => rmSync(folder, { recursive: true, force: true });
}
