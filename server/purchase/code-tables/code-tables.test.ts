/*
 * Drives the item-code tables over HTTP, from a published file to the codes that a product holds.
 * One shop, started before the tests, serves all but the last of them. The helpers form a chain:
 * publish writes a table into the shop's folder, match downloads, binds and works through it, and
 * codesOf reads the result back through the product editor. Because publish overwrites the shared
 * list, the test that expects the built-in tables has to run before those that call it. The last
 * test starts a server process of its own, since it kills it halfway.
 */
import { spawn } from 'node:child_process';
import { createHash } from 'node:crypto';
import { once } from 'node:events';
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { PosProductEditorContext } from '../../../contract/editor';
import { purchasePaths } from '../../../contract/purchase';
import type {
  CatalogJob,
  CatalogMatches,
  CatalogSources,
  PublishedCatalogs,
  SupplierListReply,
  SupplierRecord,
} from '../../../contract/suppliers';
import { demoResource } from '../../demo';
import { startTestShop, type TestShop, Visitor } from '../../shop-under-test';

let shop: TestShop;
let owner: Visitor;

beforeAll(async () => {
  shop = await startTestShop();
  owner = await shop.signedIn();
});
afterAll(() => shop.close());

const path = purchasePaths.supplierCatalogs;
const sha256 = (text: string): string => createHash('sha256').update(text).digest('hex');

/**
 * The default visitor is looked up at each call, so it may be named here before beforeAll has set
 * it. Any status but 200 fails at once with the reply's body as the message, so tests that expect
 * a refusal post for themselves.
 */
async function act<Reply = CatalogJob>(catalog_action: string, fields: object, visitor = owner): Promise<Reply> {
  const body = { catalog_action, resource: demoResource, catalog_schema_version: 2, ...fields };
  const reply = await visitor.post<Reply>(path, body);
  expect(reply, JSON.stringify(reply.body)).toMatchObject({ status: 200, body: { resource: demoResource } });
  return reply.body;
}

/**
 * Ends at any state but running, so a paused job comes back instead of being asked for forever.
 * With 45 products and 20 a step it sends three requests.
 */
async function finish(begun: CatalogJob, visitor = owner): Promise<CatalogJob> {
  let job = begun;
  while (job.state === 'running') job = await act('continue', { job_id: job.id, limit: 20 }, visitor);
  return job;
}

/**
 * The order matters: bind needs a stored table, and start refuses a table without a supplier.
 * Without a target, a table that was bound before keeps its supplier, which the later rounds rely
 * on.
 */
async function match(provider_id: string, target: object | null = null): Promise<CatalogJob> {
  await act('download', { provider_id });
  await act('bind', { provider_id, target });
  return finish(await act('start', { provider_id }));
}

const ask = async <Reply>(catalog_action: string, more = ''): Promise<Reply> =>
  (await owner.get<Reply>(`${path}?catalog_action=${catalog_action}&resource=${demoResource}${more}`)).body;

/** Each package is [barcode, code], and `false` behind them for one that nobody has checked. */
type Package = [ean: string, item_code: string, is_checked?: boolean];

/**
 * Digest and row count are taken from the very text that is written, so the table passes the check
 * on download. The path is returned so that a test can spoil the file afterwards.
 */
function publish(id: string, version: string, packages: Package[], folder = shop.dataDir): string {
  const rows = packages.map(([ean, item_code, is_checked = true]) => ({
    ...{ id: `${ean}/${item_code}`, ean, item_code, item_name: `ARTÍCULO ${item_code}`, is_checked },
    ...{ brand: '', packaging: { name: 'UNIDAD' }, container: { name: '' } },
  }));
  const text = rows.map((row) => `${JSON.stringify(row)}\n`).join('');
  const provider = { id, name: `MAYORISTA ${id}`, version, sha256: sha256(text), row_count: rows.length };
  const tables = join(folder, 'supplier-catalogs');
  mkdirSync(tables, { recursive: true });
  writeFileSync(join(tables, `${id}.jsonl`), text);
  // The list now names this table alone: one from an earlier test stays stored in the shop but is
  // no longer offered.
  writeFileSync(join(tables, 'supplier-catalog-sources.json'), JSON.stringify({ providers: [provider] }));
  return join(tables, `${id}.jsonl`);
}

const open = async (barcode: string): Promise<PosProductEditorContext> =>
  (await owner.get<PosProductEditorContext>(`/api/pos-products/${barcode}/editor-context?generation=1`)).body;

/**
 * Empty when the product has no link to that supplier, so "nothing filled in" can be compared with
 * [].
 */
async function codesOf(barcode: string, { code }: Pick<SupplierRecord, 'code'>): Promise<string[]> {
  const { assigned_suppliers } = await open(barcode);
  return assigned_suppliers.filter((link) => link.code === code).map(({ item_code }) => item_code);
}

let barcodes = 7792000000000;

async function newProducts(count: number): Promise<string[]> {
  // The counter goes up before use, so the first barcode is 7792000000001. It is never set back,
  // which keeps the tables of earlier tests from knowing the products of later ones.
  const added = Array.from({ length: count }, () => String(++barcodes));
  for (const barcode of added) {
    const body = { barcode, name: 'FIDEOS', retail_price: 900, print_label: false, request_id: barcode };
    expect((await owner.post('/api/pos-products', body)).status).toBe(200);
  }
  return added;
}

/**
 * Leave seen out when the product isn't linked to the supplier yet; otherwise it is the code that
 * the user had before him. With 'A2' the request expects an existing link with that code and its
 * name, without it no link and two empty texts.
 */
async function saveCode(barcode: string, supplier: SupplierRecord, item_code: string, seen?: string, more = {}) {
  // Read just before saving, so that the expected time is current and a conflict comes from the
  // supplier's change.
  const { product } = await open(barcode);
  const { resource, source, id, code } = supplier;
  const change = {
    ...{ resource, source, id, code, item_code, item_code_expected: seen ?? '', linked_expected: seen !== undefined },
    ...{ item_name: `ARTÍCULO ${item_code}`, item_name_expected: seen ? `ARTÍCULO ${seen}` : '', ...more },
  };
  return owner.send('PATCH', `/api/pos-products/${barcode}`, {
    expected_updated_at: product.updated_at,
    request_id: `${barcode}-${item_code}-${seen}`,
    supplier_changes: { upsert: [change], remove: [] },
  });
}

test('anybody can fetch the published tables, and each is what the list says', async () => {
  const { providers } = (await shop.stranger().get<PublishedCatalogs>(purchasePaths.publishedCatalogs)).body;
  expect(providers.map(({ id, row_count }) => [id, row_count])).toEqual([
    ['bees', 82],
    ['compreahora', 742],
    ['granix', 115],
    ['nini', 11538],
    ['serenisima', 254],
    ['virginia', 259],
    ['vital', 12892],
  ]);
  for (const { url, sha256: digest, row_count } of providers) {
    // A plain fetch, without any visitor's session: the address alone must be enough.
    const table = await (await fetch(url)).text();
    // The text ends with a newline, which would count as one more line if it weren't trimmed.
    expect([sha256(table), table.trimEnd().split('\n').length]).toEqual([digest, row_count]);
  }
});

test('a code somebody typed stays and is reported; one from the table follows its next version', async () => {
  const [plain = '', typed = '', packs = '', doubtful = '', same = ''] = await newProducts(5);
  const { items } = (await owner.get<SupplierListReply>(`${purchasePaths.suppliers}?limit=100`)).body;
  const [supplier] = items;
  if (!supplier) throw new Error('no supplier');
  await saveCode(typed, supplier, 'MINE');
  await saveCode(same, supplier, 'E1');
  const before = await open(plain);
  // One product for each outcome: plain has no code yet, typed has another one, packs has two
  // packages, doubtful is unchecked and same already has the table's code. The last row belongs to
  // no product and must not be counted.
  const table = (code: string): Package[] => [
    [plain, code],
    [typed, 'B1'],
    [packs, 'C1'],
    [packs, 'C6'],
    [doubtful, 'D1', false],
    [same, 'E1'],
    ['7790000000000', 'NOT SOLD HERE'],
  ];
  publish('a', '2026-10-18.1', table('A1'));
  const job = await match('a', supplier);
  // Seven rows give a total of 5: packs counts once for its two rows, and the unknown barcode not
  // at all.
  expect(job).toMatchObject({ state: 'completed', total: 5, processed: 5, supplier: { id: supplier.id } });
  expect(job).toMatchObject({ changed: 1, unchanged: 1, skipped: 1, packaging_count: 1, pending_review_count: 1 });
  // Sorted by barcode, and only products with something to tell: those filled in or unchanged have
  // no message.
  expect(job.details.map(({ ean }) => ean)).toEqual([typed, packs, doubtful]);
  expect(job.details[0]?.message).toMatch(/MINE.*B1/);
  const codes = () => Promise.all([plain, typed, packs, doubtful].map((barcode) => codesOf(barcode, supplier)));
  expect(await codes()).toEqual([['A1'], ['MINE'], [], []]);
  // Filling in a code leaves the product's own time alone, so an editor that is already open can
  // still save.
  expect((await open(plain)).product.updated_at).toBe(before.product.updated_at);

  publish('a', '2026-11-02.1', table('A2'));
  expect(await act('refresh', {})).toMatchObject({ has_updates: true });
  // A1 is still what the table itself filled in, so it gives way to A2. MINE is kept again, and E1
  // still stands in the table.
  expect(await match('a')).toMatchObject({ changed: 1, unchanged: 1, skipped: 1, supplier: { id: supplier.id } });
  expect(await codes()).toEqual([['A2'], ['MINE'], [], []]);
  expect(await act('refresh', {})).toMatchObject({ has_updates: false });

  // From here on the code is the user's: the shop remembers having filled in A2, which no longer
  // equals OWN. So both OWN and MINE are skipped in the next round.
  await saveCode(plain, supplier, 'OWN', 'A2');
  publish('a', '2026-11-03.1', table('A3'));
  expect(await match('a')).toMatchObject({ changed: 0, skipped: 2 });
  expect(await codesOf(plain, supplier)).toEqual(['OWN']);
});

test('a file that isn’t the published one is refused, and the table from before stays', async () => {
  const [barcode = ''] = await newProducts(1);
  publish('b', '2026-10-18.1', [[barcode, 'B1']]);
  const { supplier } = await match('b');
  expect(supplier.name).toBe('MAYORISTA b');
  const file = publish('b', '2026-10-19.1', [[barcode, 'B2']]);
  // Other text under the same name: its digest no longer agrees with the list, which still
  // announces the new version.
  writeFileSync(file, '{"ean":"1"}\n');
  const refused = await owner.post(path, { catalog_action: 'download', resource: demoResource, provider_id: 'b' });
  expect(refused).toMatchObject({ status: 502, body: { detail: expect.stringContaining('MAYORISTA b') } });
  const { providers } = await ask<CatalogSources>('sources');
  // Both versions side by side: the list offers the new one while the shop goes on with the old
  // one and its supplier.
  const present = {
    downloaded_version: '2026-10-18.1',
    published_version: '2026-10-19.1',
    supplier: { id: supplier.id },
  };
  expect(providers.find(({ id }) => id === 'b')).toMatchObject(present);
});

test('the package that the user picked is saved while the table still says so', async () => {
  const [packs = '', single = ''] = await newProducts(2);
  const table: Package[] = [
    [packs, 'P1'],
    [packs, 'P6'],
    [single, 'S1'],
  ];
  publish('c', '2026-10-18.1', table);
  const { supplier } = await match('c');
  const matchesOf = (barcode: string) => ask<CatalogMatches>('match', `&barcode=${barcode}`);
  expect(await matchesOf(single)).toMatchObject({
    matches: [{ id: supplier.id, item_code: 'S1' }],
    candidate_groups: [],
  });
  const { candidate_groups: [group] = [], matches } = await matchesOf(packs);
  // The second candidate, P6: taking the first would not show that the user's pick counts.
  const [, six] = group?.candidates ?? [];
  expect([matches, six?.item_code]).toEqual([[], 'P6']);
  const choice = { provider_id: 'c', catalog_sha256: group?.catalog_sha256, ean: packs, candidate_id: six?.id };
  const pick = (catalog_choice_expected: object, code = 'P6') =>
    saveCode(packs, supplier, code, undefined, { catalog_choice_expected });
  // Each refused try changes one thing: the barcode, the code that should belong to the candidate,
  // or the table's digest. Nothing may be saved by any of them.
  expect((await pick({ ...choice, ean: single })).status).toBe(409);
  expect((await pick(choice, 'P7')).status).toBe(409);
  expect((await pick({ ...choice, catalog_sha256: sha256('') })).status).toBe(409);
  expect(await codesOf(packs, supplier)).toEqual([]);
  // Two of the refused tries carried this same request_id, so a refusal must not stand in the way
  // of the right choice.
  expect((await pick(choice)).status).toBe(200);
  expect(await codesOf(packs, supplier)).toEqual(['P6']);
  // The picked P6 is one of the table's codes, so packs now counts as unchanged and no longer
  // waits for a choice.
  expect(await match('c')).toMatchObject({ unchanged: 2, packaging_count: 0 });
});

test('a stopped supplier gets no codes: his matching waits', async () => {
  publish(
    'd',
    '2026-10-18.1',
    (await newProducts(1)).map((barcode) => [barcode, 'D1']),
  );
  const { id, supplier } = await match('d');
  const stop = (stopped: boolean, revision: string) =>
    owner.post<SupplierRecord>(purchasePaths.suppliers, { ...supplier, revision, stopped });
  // Replaces the finished matching from above, whose id is kept for the end of the test.
  const begun = await act('start', { provider_id: 'd' });
  // Each save of the supplier needs the latest revision, so starting him again uses the one that
  // stopping him returned.
  const { revision } = (await stop(true, supplier.revision)).body;
  const next = { job_id: begun.id, limit: 20 };
  // The step is answered, not refused, but the one product stays in the queue.
  expect(await act('continue', next)).toMatchObject({ state: 'paused', processed: 0, total: 1 });
  await stop(false, revision);
  expect(await act('continue', next)).toMatchObject({ state: 'completed', processed: 1 });
  const replaced = { catalog_action: 'continue', resource: demoResource, job_id: id, limit: 20 };
  // An id that a newer matching has replaced is a conflict, even though its own work was
  // completed.
  expect((await owner.post(path, replaced)).status).toBe(409);
});

test('killed in the middle, the matching goes on where it was and looks at each product once', async () => {
  const dataDir = mkdtempSync(join(tmpdir(), 'codes-'));
  // The server dies when it begins to answer the second step: what it has done is kept, and nobody is told.
  const script = `
    import { ServerResponse } from 'node:http';
    import { startServer } from './server/start.ts';
    const { writeHead } = ServerResponse.prototype;
    let steps = 0;
    ServerResponse.prototype.writeHead = function (...head) {
      if (this.req.method === 'POST' && this.req.url === '${path}' && ++steps === 5) process.kill(process.pid, 'SIGKILL');
      return writeHead.apply(this, head);
    };
    const shop = await startServer({ port: 0, hostPort: 'any', dataDir: ${JSON.stringify(dataDir)}, clientDir: '/nowhere',
      demoPassword: 'prueba-4820', demoProducts: 500 });
    console.log(shop.url);`;
  // A process of its own, because SIGKILL would take the test runner along. It counts posts to
  // this path: download, bind, start and two steps, so the fifth is the second step.
  const server = spawn(process.execPath, ['--import', 'tsx', '--input-type=module', '-e', script]);
  try {
    // The script prints its address only once the server listens, so the first output is also the
    // sign to begin.
    const [url] = await once(server.stdout, 'data');
    const visitor = new Visitor(String(url).trim());
    await visitor.signIn('demo', 'device');
    await act('download', { provider_id: 'vital' }, visitor);
    await act('bind', { provider_id: 'vital', target: null }, visitor);
    const { id, total } = await act('start', { provider_id: 'vital' }, visitor);
    const step = { job_id: id, limit: 20 };
    expect(await act('continue', step, visitor)).toMatchObject({ processed: 20 });
    // Both are awaited together: the exit may come before the broken request is noticed, and would
    // be missed if listened for later.
    await Promise.all([once(server, 'exit'), expect(act('continue', step, visitor)).rejects.toThrow()]);

    const restarted = await startTestShop({ dataDir });
    const again = await restarted.signedIn();
    const query = `${path}?catalog_action=sources&resource=${demoResource}`;
    const { providers } = (await again.get<CatalogSources>(query)).body;
    const job = providers.find((provider) => provider.id === 'vital')?.job;
    // 40 and not 20: the second step was stored before its answer began, although the client never
    // got it.
    expect(job).toMatchObject({ id, state: 'running', processed: 40, total });
    if (job) {
      const { changed, unchanged, skipped, packaging_count, pending_review_count } = await finish(job, again);
      // A product that was looked at twice would have been unchanged the second time.
      expect([changed + packaging_count + pending_review_count, unchanged, skipped]).toEqual([total, 0, 0]);
    }
    await restarted.stop();
  } finally {
    // Does nothing when the process is already dead, but ends it when an expectation failed before
    // the kill.
    server.kill('SIGKILL');
    rmSync(dataDir, { recursive: true, force: true });
  }
});
