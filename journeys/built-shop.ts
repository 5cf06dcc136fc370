import { existsSync, mkdirSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { buildClient } from '../scripts/build.ts';
import { compileServer } from '../scripts/compiled-server.ts';
import { clientDir, dataTemplate, launchShop, programDir } from './shop-process.ts';

/**
 * Builds the client, compiles the server and fills a demo store once; every shop of the run starts from them. Answers
 * how to remove them.
 */
export default async function prepareShops(): Promise<() => void> {
  const folder = mkdtempSync(join(tmpdir(), 'prepared-shop-'));
  process.env.PREPARED_SHOP = folder;
  await Promise.all([buildClient({ outDir: clientDir() }), fillStore()]);
  if (!existsSync(dataTemplate())) throw new Error('The demo store was not filled.');
  return () => rmSync(folder, { recursive: true, force: true });
}

async function fillStore(): Promise<void> {
  await compileServer(programDir(), 'scripts/start.ts', 'journeys/slow-line.ts', 'journeys/lossy-line.ts');
  // Its pages are still being built: nobody asks for one.
  mkdirSync(clientDir(), { recursive: true });
  const shop = await launchShop({ dataDir: dataTemplate() });
  await shop.stop();
}
