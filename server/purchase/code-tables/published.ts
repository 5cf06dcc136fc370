import { createHash } from 'node:crypto';
import { mkdir, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { setImmediate } from 'node:timers/promises';
import type { PublishedCatalogs } from '../../../contract/suppliers';
import type { Id } from '../../../contract/values';
import { notReady } from '../../requests/errors';
import type { Shop } from '../../shop';
import { demoTables } from './demo-tables';

/**
 * The tables that this server offers to every shop stand in a folder of their own, with the list that names them. Each is
 * a text with one package a line, as JSON.
 */

export type PublishedTable = Omit<PublishedCatalogs['providers'][number], 'url'>;

const listName = 'supplier-catalog-sources.json';
const folderOf = ({ dataDir }: Shop): string => join(dataDir, 'supplier-catalogs');

/** Empty where none have been published. */
export async function publishedTables(shop: Shop): Promise<PublishedTable[]> {
  await whenPublished(shop);
  const list = await readIfThere(join(folderOf(shop), listName));
  return list ? JSON.parse(list.toString()).providers : [];
}

/** The table's text; refused when it isn't the one that the list names. */
export async function readPublishedTable(shop: Shop, { id, name, sha256 }: PublishedTable): Promise<Buffer> {
  const table = await readIfThere(join(folderOf(shop), fileName(id)));
  if (!table || digestOf(table) !== sha256)
    throw notReady(`“${name}”的码表文件不完整，没有使用。请稍后重新下载。`, 502);
  return table;
}

const fileName = (id: Id): string => `${id}.jsonl`;
const digestOf = (table: Buffer | string): string => createHash('sha256').update(table).digest('hex');

async function readIfThere(path: string): Promise<Buffer | undefined> {
  try {
    return await readFile(path);
  } catch (error) {
    if (error instanceof Error && 'code' in error && error.code === 'ENOENT') return undefined;
    throw error;
  }
}

const publishing = new WeakMap<Shop, Promise<void>>();

/** The demonstration has tables from the first time on that somebody asks for them. */
function whenPublished(shop: Shop): Promise<void> {
  if (!shop.settings.demoShop) return Promise.resolve();
  const published = publishing.get(shop) ?? publishDemoTables(folderOf(shop));
  publishing.set(shop, published);
  // A full disk may have room later.
  published.catch(() => publishing.delete(shop));
  return published;
}

async function publishDemoTables(folder: string): Promise<void> {
  if (await readIfThere(join(folder, listName))) return;
  await mkdir(folder, { recursive: true });
  const providers: PublishedTable[] = [];
  for (const { rows, ...table } of demoTables()) {
    const lines: string[] = [];
    for (const row of rows) {
      lines.push(`${JSON.stringify(row)}\n`);
      // Others are answered meanwhile.
      if (lines.length % 200 === 0) await setImmediate();
    }
    const text = lines.join('');
    await writeFile(join(folder, fileName(table.id)), text);
    providers.push({ ...table, sha256: digestOf(text), row_count: lines.length });
  }
  // Last, so that it never names a table that isn't there.
  await writeFile(join(folder, listName), JSON.stringify({ schema_version: 1, status: 'published', providers }));
}
