/*
 * Drives the added-page routes over HTTP against a test shop, with a small website on this
 * computer as the wholesaler. The site answers at once, except for addresses that begin with
 * `/lenta`, whose answers wait in `open` until a test lets them go. Site, shop and the owner's
 * session are opened once and shared, so pages of an earlier test are still there in a later one.
 * That is why later tests compare with the list as it stood before they began, and not with an
 * empty one.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { type CrawlerOverview, type CustomCrawler, crawlerPaths } from '../../../contract/crawlers';
import { type PurchaseResultRow, purchasePaths, type ResultRun } from '../../../contract/purchase';
import { startTestShop, type TestShop, type Visitor } from '../../shop-under-test';
import { ruleTemplate } from './page-rule';
import { openSite, type Site } from './site-under-test';

let site: Site;
let shop: TestShop;
let owner: Visitor;

/** Pages that the site hasn't answered yet. */
const open: (() => void)[] = [];

beforeAll(async () => {
  site = await openSite(({ url }, reply) => {
    const answer = () => {
      reply.setHeader('content-type', 'text/html; charset=utf-8');
      reply.end(
        '<div class="producto"><b class="producto-nombre">Yerba</b><i class="producto-precio">$ 1.234,50</i></div>',
      );
    };
    if (url?.startsWith('/lenta')) open.push(answer);
    else answer();
  });
  // The port is known only once the site is open, and the shop has to find the address when it
  // starts, so these three steps can't change places.
  vi.stubEnv('LOCAL_PAGES_URL', site.origin);
  shop = await startTestShop();
  owner = await shop.signedIn();
});
afterAll(async () => {
  vi.unstubAllEnvs();
  await shop.close();
  await site.close();
});

/**
 * Ten bytes, enough for the logo check to take it as `image/png`; no whole picture is needed.
 */
const png = Buffer.from('89504e470d0a1a0a0000', 'hex');

interface Sent {
  name?: string;
  url?: string;
  /**
   * `null` sends no rule file at all, while leaving it out sends the template.
   */
  rule?: string | null;
  logo?: Buffer;
}

/**
 * The defaults make a page that is accepted, so a test names only what it wants different.
 */
function form({ name = 'Mi mayorista', url = site.origin, rule = JSON.stringify(ruleTemplate), logo }: Sent): FormData {
  const sent = new FormData();
  sent.set('name', name);
  sent.set('url', url);
  if (rule !== null) sent.set('rule', new Blob([rule]), 'rule.json');
  if (logo) sent.set('logo', new Blob([new Uint8Array(logo)]), 'logo.png');
  return sent;
}

const add = (sent: Sent, by = owner) =>
  by.post<{ id: string; detail: string }>(crawlerPaths.customCrawlers, form(sent));
/**
 * New pages are expected at the end: the tests below find theirs with `slice(before)` and
 * `at(-1)`.
 */
const added = async (): Promise<CustomCrawler[]> =>
  (await owner.get<CrawlerOverview>(crawlerPaths.crawlers)).body.custom_crawlers;

test('an added page is read by its rule, and its prices stand in the analysis', async () => {
  const { body: sent } = await add({ logo: png });
  const page = (await added()).find(({ id }) => id === sent.id);
  expect(page).toMatchObject({
    name: 'Mi mayorista',
    collected_fields: ['名称', '价格', '条码', '库存'],
    has_logo: true,
  });
  const logo = await owner.request('GET', page?.logo_url ?? '');
  expect([logo.headers.get('content-type'), Buffer.from(await logo.arrayBuffer())]).toEqual(['image/png', png]);

  const { body } = await owner.post<{ run_id: string }>(purchasePaths.crawlerRuns, { supplier: page?.supplier });
  // The answer to the POST brings only an id while the reading goes on, so the run is asked for
  // again until it is completed.
  await vi.waitFor(async () => {
    const run = await owner.get<ResultRun>(`${purchasePaths.crawlerRuns}/${body.run_id}`);
    expect(run.body).toMatchObject({ status: 'completed', processed_count: 1, name: 'Mi mayorista' });
  });
  const query = 'include_store_metrics=false&store_metric_fields=&limit=10&offset=0';
  const rows = await owner.get<PurchaseResultRow[]>(`${purchasePaths.results}?${query}&run_id=${body.run_id}`);
  // The site writes "$ 1.234,50", with a point for thousands and a comma for decimals, which has
  // to become 1234.5.
  expect(rows.body).toMatchObject([{ supplier_name: 'Yerba', unit_price: 1234.5, result_status: '未匹配' }]);
});

test('a shop has its pages read two at a time, however many it wants', async () => {
  const before = (await added()).length;
  for (const name of ['a', 'b', 'c', 'd', 'e']) await add({ name, url: `${site.origin}/lenta/${name}` });
  const pages = (await added()).slice(before);
  // Nothing is awaited between these, so all five runs want their turn together.
  const runs = pages.map(({ supplier }) => owner.post<{ run_id: string }>(purchasePaths.crawlerRuns, { supplier }));
  const ids = (await Promise.all(runs)).map(({ body }) => body.run_id);
  let most = 0;
  // `left` is how many pages are still unanswered. From 5 down to 2 the site must be holding two
  // requests; at 1 there is only the last one to wait for.
  for (const left of [5, 4, 3, 2, 1]) {
    await vi.waitFor(() => expect(open.length).toBeGreaterThanOrEqual(Math.min(2, left)));
    // A third request that had come through by now would make this 3.
    most = Math.max(most, open.length);
    // Answering the oldest lets its reading end, which frees the place that the next round waits
    // for.
    open.shift()?.();
  }
  expect(most).toBe(2);
  await vi.waitFor(async () => {
    const read = ids.map((id) => owner.get<ResultRun>(`${purchasePaths.crawlerRuns}/${id}`));
    expect((await Promise.all(read)).every(({ body }) => body.status === 'completed')).toBe(true);
  });
});

test('a page that was removed is gone, with its picture and its schedules', async () => {
  const before = await added();
  const sent = { name: 'Otro mayorista', logo: png };
  const { body } = await add(sent);
  // It may arrive twice, and is one page still.
  expect((await add(sent)).body.id).toBe(body.id);
  const page = (await added()).at(-1);
  const daily = { supplier: page?.supplier, branch: null, repeat_mode: 'daily', weekdays: [] };
  // An hour ahead, so that it doesn't fall due while the test runs.
  const scheduled_for = new Date(Date.now() + 3_600_000).toISOString();
  expect((await owner.post(purchasePaths.crawlerSchedules, { ...daily, scheduled_for })).status).toBe(200);
  expect((await owner.send('DELETE', `${crawlerPaths.customCrawlers}/${body.id}`)).status).toBe(204);
  expect(await added()).toEqual(before);
  // No other test here makes a schedule, so the whole list has to be empty.
  expect((await owner.get(purchasePaths.crawlerSchedules)).body).toEqual([]);
  expect((await owner.get(page?.logo_url ?? '')).status).toBe(404);
});

/**
 * `JSON.stringify` drops keys that are `undefined`, so `{ price: undefined }` gives a rule without
 * a price.
 */
const ruleWith = (changed: object): string => JSON.stringify({ ...ruleTemplate, ...changed });

// What is sent stands in functions because this table is built before `beforeAll` has opened the
// site, when `site.origin` can't be read yet. The address with port 9 shows that only the site's
// own origin is excepted, not the whole computer.
test.each<[string, () => Sent]>([
  ['名称', () => ({ name: '' })],
  ['http:// 或 https://', () => ({ url: 'ftp://mayorista.test/' })],
  ['本机或局域网', () => ({ url: 'HTTP://127.0.0.1:9/' })],
  ['本机或局域网', () => ({ url: 'http://[::ffff:192.168.0.1]/' })],
  ['账号或密码', () => ({ url: site.origin.replace('://', '://ana:clave@') })],
  ['PNG、JPEG 或 WebP', () => ({ logo: Buffer.from('<svg onload="alert(1)"/>') })],
  ['请选择采集规则', () => ({ rule: null })],
  ['有效的 JSON', () => ({ rule: 'document.title' })],
  ['缺少“price”', () => ({ rule: ruleWith({ price: undefined }) })],
  ['不认识“script”', () => ({ rule: ruleWith({ script: 'fetch("/")' }) })],
  ['“name”不是有效的 CSS 选择器', () => ({ rule: ruleWith({ name: 'b[' }) })],
])('what is no page to read is refused: %s', async (message, sent) => {
  const before = await added();
  const { status, body } = await add(sent());
  expect([status, body.detail]).toEqual([400, expect.stringContaining(message)]);
  // A refusal mustn't leave half a page behind.
  expect(await added()).toEqual(before);
});

test('staff neither see the pages nor add any', async () => {
  const manager = await shop.signedIn('LINMEI');
  // The form is a valid one, so it's the person who is refused and not the input.
  expect([(await add({}, manager)).status, (await manager.get(crawlerPaths.crawlers)).status]).toEqual([403, 403]);
});
