/*
 * Runs the dialog and its buttons on a small page, with only the api and the supplier directory
 * replaced. Reads are answered from providers and capability, writes by the mock write, and the
 * tests change these and context between steps to play the server and the user. The page is built
 * and started once for all tests, so beforeEach closes the dialog and puts the shared values back.
 */
import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import type { CatalogJob, CatalogProvider, SupplierRecord } from '../../../contract/suppliers';
import type { ApiOptions } from '../../core/requests/options';
import { received } from '../../core/requests/received-under-test';
import { provide } from '../../core/services';
import { element } from '../../ui/page-under-test';
import type { SupplierCatalogContext, SupplierDirectory } from '../services';
import { start } from './start';

const supplier = (id: string): SupplierRecord => ({
  ...{ resource: '7', source: 'LUMATRA', id, revision: '1', code: `0${id}`, name: `S${id}` },
  ...{ address: '', contact: '', phone: '', mobile: '', email: '', website: '', note: '', stopped: false },
});
/**
 * The message of a finished job holds angle brackets, so a test can see that it is shown as text
 * and not read as markup.
 */
const job = (processed: number, state: CatalogJob['state'] = 'running'): CatalogJob => ({
  ...{ id: 'j', state, processed, total: 60, changed: processed, unchanged: 0, skipped: 0, packaging_count: 4 },
  ...{ pending_review_count: 2, catalog_schema_version: 2, message: '', supplier: supplier('1') },
  details: state === 'completed' ? [{ ean: '779', message: '有 <2> 种包装' }] : [],
});
/**
 * Published 2 and downloaded 1: a table that is there already but has an update.
 */
const nini: CatalogProvider = {
  ...{ id: 'nini', name: 'Nini', published_version: '2', downloaded_version: '1', downloaded: true, available: true },
  ...{ catalog_updated_at: '2026-10-18', catalog_schema_version: 2, matchable_count: 9, packaging_count: 4 },
  ...{ pending_review_count: 2, supplier: supplier('1'), job: null },
};

/**
 * Kept outside the tests because the api and the directory look at these values on each call, so a
 * change takes effect in the middle of a run.
 */
let context: SupplierCatalogContext;
let providers: CatalogProvider[];
let capability = 1;
/** Answers a write; what it was sent comes with it. */
const write = vi.fn<(body: Record<string, unknown>) => Promise<object>>();
const read = vi.fn<(query: string) => void>();

/**
 * A request with json is a write, any other a read. Both replies name resource 7, since a run
 * stops when the reply comes from another resource.
 */
async function api(path: string, { json }: ApiOptions = {}): Promise<unknown> {
  if (json) return { resource: '7', ...(await write(received(json))) };
  read(path.split('?')[1] ?? '');
  return { resource: '7', preserve_product_time: capability, providers };
}

const dialog = (): HTMLDialogElement => element('#supplierCatalogDialog');
const told = (): string => element('#supplierCatalogStatus').textContent ?? '';
const key = (act: string): HTMLButtonElement => element(`[data-catalog-act="${act}"]`);
/**
 * Only the names of the actions, in the order they were sent.
 */
const sent = (): unknown[] => write.mock.calls.map(([{ catalog_action }]) => catalog_action);

/**
 * The status is empty again once the first reading is over, so the cards are there when this
 * returns.
 */
async function open(target?: SupplierRecord): Promise<void> {
  window.VarnoSupplierCatalogs?.open(target);
  await vi.waitFor(() => expect(told()).toBe(''));
}

beforeAll(() => {
  document.body.innerHTML = `<section class="supplier-directory"><div class="supplier-tools"></div>
    <form id="supplierEditForm"><p class="supplier-form-keys"></p></form></section>`;
  provide({ api: api as never });
  // The context is handed out by a function, so each call sees the value that a test has set last.
  const directory = { catalogContext: () => context, refreshCatalogSuppliers: async () => {} };
  window.VarnoSupplierDirectory = directory as unknown as SupplierDirectory;
  context = { resource: '7', catalogVersion: 2, valid: true, canManage: true, key: 'k', target: null };
  start();
});
beforeEach(() => {
  // The dialog is built on first use, so there is none to close before the first test.
  if (document.querySelector('#supplierCatalogDialog')) dialog().close();
  context = { resource: '7', catalogVersion: 2, valid: true, canManage: true, key: 'k', target: null };
  providers = [nini];
  capability = 1;
  // mockReset also drops the answers that the last test set up; read has none, so clearing its
  // calls is enough.
  write.mockReset().mockResolvedValue({});
  read.mockClear();
});

test('paused after the batch under way, the matching goes on from there', async () => {
  await open();
  let answer = (_: object): void => {};
  // Keeps the reply to the batch open, so the pause is pressed while that batch is still under
  // way.
  const answerLater = () => new Promise<object>((resolve) => (answer = resolve));
  write.mockImplementation(async ({ catalog_action }) =>
    catalog_action === 'start' ? job(0) : catalog_action === 'continue' ? answerLater() : {},
  );
  key('download').click();
  await vi.waitFor(() => expect(sent()).toEqual(['download', 'bind', 'start', 'continue']));
  expect(write.mock.lastCall?.[0]).toMatchObject({ resource: '7', catalog_schema_version: 2, job_id: 'j', limit: 20 });
  const leave = new KeyboardEvent('keydown', { key: 'Escape', bubbles: true, cancelable: true });
  // dispatchEvent gives false when a handler prevented the default: Escape is held back during a
  // step, and the cards' keys are locked.
  expect([document.body.dispatchEvent(leave), key('match').disabled]).toEqual([false, true]);
  element('#supplierCatalogPause').click();
  // Set before the batch is answered, because the list is read again after the pause and the key
  // for going on comes from this job.
  providers = [{ ...nini, job: job(20) }];
  answer(job(20));
  await vi.waitFor(() => expect(key('resume').disabled).toBe(false));
  // Still four writes: the running batch was finished and counted, and no further one was sent.
  expect([told(), write.mock.calls.length]).toEqual([expect.stringContaining('20 / 60'), 4]);

  // The first reply leaves the job at 40 of 60 and the second completes it, so going on takes two
  // batches and no new start.
  write.mockReset().mockResolvedValueOnce(job(40)).mockResolvedValueOnce(job(60, 'completed'));
  providers = [{ ...nini, job: job(60, 'completed') }];
  key('resume').click();
  await vi.waitFor(() => expect(element('.supplier-catalog-details li').textContent).toBe('779：有 <2> 种包装'));
  expect([sent(), told()]).toEqual([['continue', 'continue'], expect.stringContaining('4 件待选包装，2 件待核对')]);
});

test('a new way to the same shop does not stop the matching', async () => {
  context = { ...context, key: '7|remote|x|ana' };
  await open();
  write.mockImplementation(async ({ catalog_action }) => {
    // The key changes during the first write, but productPlace takes both keys for the same place,
    // so the run goes on to the end.
    context = { ...context, key: '7|lan|y|ana' };
    return catalog_action === 'start' ? job(60, 'completed') : {};
  });
  key('match').click();
  await vi.waitFor(() => expect(told()).toContain('匹配完成'));
});

test('whoever turns to another shop meanwhile fills nothing in there', async () => {
  await open();
  write.mockImplementation(async () => {
    // This key leads to another place. The check after the reply stops the run, which is why bind
    // was sent and start never was.
    context = { ...context, key: 'other' };
    return {};
  });
  key('match').click();
  await vi.waitFor(() => expect(told()).toContain('操作已停止'));
  expect(sent()).toEqual(['bind']);
});

test('a database that would change the products’ save times fills in nothing', async () => {
  capability = 0;
  await open();
  expect(element('.supplier-catalog-list').firstElementChild?.textContent).toContain('请先更新数据库主机');
  expect([key('download').disabled, key('match').disabled]).toEqual([true, true]);
  element('#supplierCatalogRefresh').click();
  await vi.waitFor(() => expect(told()).toBe('供应商列表已更新。'));
  // Reading the list again doesn't unlock the keys while the database still reports 0.
  expect([key('download').disabled, key('match').disabled]).toEqual([true, true]);
});

test('from a supplier’s form the table is bound to him, and another’s matching can’t go on', async () => {
  providers = [{ ...nini, catalog_updated_at: '18/10/2026', job: job(20) }];
  // Version 1 leaves the schema version out of the requests, and supplier 2 isn't the one that the
  // waiting job was begun for.
  context = { ...context, catalogVersion: 1, target: supplier('2') };
  // The empty text node and the hidden form are changes inside the directory, which make the
  // page's observer refresh the buttons.
  element('.supplier-tools').append('');
  element('#supplierEditForm').hidden = true;
  await vi.waitFor(() => expect(element('#supplierCatalogBind').hidden).toBe(false));
  element('#supplierCatalogBind').click();
  await vi.waitFor(() => expect(key('download').textContent).toBe('下载并绑定'));
  expect(key('resume').disabled).toBe(true);
  expect(element('.supplier-catalog-source').textContent).toContain('码表更新时间待提供');
  // Compared as a whole string, so a catalog_schema_version in the query would fail here.
  expect(read).toHaveBeenLastCalledWith('catalog_action=sources&resource=7');
  write.mockResolvedValue(job(60, 'completed'));
  key('match').click();
  await vi.waitFor(() => expect(sent()).toEqual(['bind', 'start']));
  // Only the four fields that identify a supplier are sent; his name and revision stay out.
  const target = { resource: '7', source: 'LUMATRA', id: '2', code: '02' };
  expect(write.mock.calls[0]?.[0]).toEqual({ catalog_action: 'bind', provider_id: 'nini', target, resource: '7' });
});
