/*
 * Tries the register over the routes of a running test shop, signed in as several accounts. They
 * file, look up, list and delete, and the tests compare what the author sees with what others get.
 * One shop serves all tests, so filings stay from one to the next. An account's filings add up
 * over the whole file and must keep within three wherever a test expects success.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { peoplePaths, profileActions, type TeamPeopleList } from '../../contract/people';
import {
  noProductRisk,
  type ProductRiskConfig,
  type ProductRiskFiling,
  type ProductRiskReport,
  productRiskPaths as paths,
} from '../../contract/product-risk';
import { staffPaths } from '../../contract/staff-page';
import { demoResource } from '../demo';
import { startTestShop, type TestShop, type Visitor } from '../shop-under-test';
import { signedInPhone } from '../staff/phone-under-test';

type Reports = { items: ProductRiskReport[] };

let shop: TestShop;
beforeAll(async () => {
  shop = await startTestShop();
});
afterAll(() => shop.close());

const filing: ProductRiskFiling = {
  barcode: '77900098',
  product_name: 'Té en saquitos',
  color: 'pink',
  country: 'AR',
  issue_tags: ['漏气'],
  transaction_start_date: null,
  transaction_end_date: null,
  note: null,
};
/**
 * The changes come last and may replace anything, accepted_warning included.
 */
const file = (visitor: Visitor, changes: object = {}) =>
  visitor.post<ProductRiskReport>(paths.reports, { ...filing, accepted_warning: true, ...changes });
const find = (visitor: Visitor, barcode = filing.barcode) => visitor.get<Reports>(paths.products + barcode);
const own = async (visitor: Visitor) => (await visitor.get<Reports>(paths.reports)).body.items;

test('three a month and account: one that is sent again counts once, and a deleted one too', async () => {
  const owner = await shop.signedIn();
  // Sent at the same time, and the third differs only in the spaces of its name, which normalName
  // evens out before the filings are compared. All must end in one row.
  const answers = await Promise.all([file(owner), file(owner), file(owner, { product_name: ' Té  en saquitos' })]);
  expect(new Set(answers.map(({ body }) => body.id)).size).toBe(1);

  const second = await file(owner, { note: '标签掉了' });
  expect((await owner.send('DELETE', `${paths.reports}/${second.body.id}`)).status).toBe(204);
  // The answer to the deletion was lost.
  expect((await owner.send('DELETE', `${paths.reports}/${second.body.id}`)).status).toBe(204);
  // The deleted one isn't brought back: this is a new row and the third of the month. The next new
  // note is therefore the fourth and is refused.
  expect((await file(owner, { note: '标签掉了' })).body.id).not.toBe(second.body.id);
  expect(await file(owner, { note: '第四条' })).toMatchObject({
    status: 429,
    body: { detail: '本月已提交3条备案，下月1日起可以再提交。' },
  });
  expect((await own(owner)).map(({ status }) => status).sort()).toEqual(['author_deleted', 'published', 'published']);
  // What stands there already can still be sent again.
  expect((await file(owner)).status).toBe(200);
  // Another account has its own three, whatever the first has used up.
  expect((await file(await shop.signedIn('LINMEI'), { note: '店长的' })).status).toBe(200);
});

test('others learn what was filed and on which day, and nothing by which they could know who it was', async () => {
  const author = await shop.signedIn('CARLOS');
  const barcode = '77900104';
  const { body: first } = await file(author, { barcode });
  const others = [await shop.signedIn('HONGYUN'), await shop.signedIn('NUEVA')];
  for (const other of others) await file(other, { barcode, note: other.cookie.slice(-5) });

  const found = await find(others[0] ?? author, barcode);
  expect(found.body.items).toHaveLength(3);
  for (const report of found.body.items) {
    // Compares the whole list of keys, so any further field, such as one naming the account, would
    // fail here.
    expect(Object.keys(report).sort()).toEqual([...Object.keys(filing), 'created_at', 'id', 'status'].sort());
    expect(report.created_at).toMatch(/T00:00:00-03:00$/);
  }
  const ids = found.body.items.map(({ id }) => id);
  // Ids are random, so this order says nothing about who filed first. Ordering by time would give
  // that away, although the minute is cut off.
  expect(ids).toEqual([...ids].sort());

  // Whoever tries to delete it isn't told whose it is either.
  const [strangers, nobodys] = await Promise.all(
    [first.id, 'nunca'].map((id) => others[0]?.send('DELETE', `${paths.reports}/${id}`)),
  );
  // The same status and the same body for a report of somebody else's and for an id that doesn't
  // exist. A difference would tell that the report is there.
  expect([strangers?.status, strangers?.body]).toEqual([404, nobodys?.body]);
  expect((await own(author)).find(({ id }) => id === first.id)?.status).toBe('published');
});

test('only goods are found or filed, in the words that the form offers', async () => {
  const visitor = await shop.signedIn('HONGYUN');
  expect(await find(visitor, '77900128')).toMatchObject({ status: 404, body: { detail: noProductRisk } });
  // Looking up and filing must refuse the same numbers.
  for (const barcode of ['38204915', '7790012']) {
    expect((await find(visitor, barcode)).status).toBe(400);
    expect(await file(visitor, { barcode })).toMatchObject({ status: 400, body: { field: 'barcode' } });
  }
  // Each value is sent alone in an otherwise good filing, so the field named in the answer can
  // only come from that one.
  const refused = { accepted_warning: false, issue_tags: ['不付钱'], country: 'XX', color: 'red', product_name: 'A1' };
  for (const [field, value] of Object.entries(refused))
    expect(await file(visitor, { [field]: value })).toMatchObject({ status: 400, body: { field } });
});

test('what could be a person’s number is shown to others once two owners’ shops have such goods', async () => {
  const [owner, manager, other] = await Promise.all(['demo', 'LINMEI', 'HONGYUN'].map((name) => shop.signedIn(name)));
  if (!owner || !manager || !other) throw new Error('Somebody could not sign in.');
  const barcode = '40170725';
  const addGoods = (visitor: Visitor) =>
    visitor.post('/api/pos-products', { barcode, name: 'LEBKUCHEN', retail_price: 4200, request_id: 'new-goods' });
  // One owner alone may have made them up.
  expect((await addGoods(other)).status).toBe(200);
  const { body: report } = await file(manager, { barcode });
  // One owner has the goods so far, so the filing waits. Its author sees it in the own list, but a
  // lookup finds it for nobody, the author included.
  expect([report.status, (await own(manager))[0]?.status]).toEqual(['pending_review', 'pending_review']);
  for (const visitor of [manager, other]) expect((await find(visitor, barcode)).status).toBe(404);

  expect((await addGoods(owner)).status).toBe(200);
  // This request is more than a check: reading the own list is what publishes a waiting report.
  // The lookup after it would still get 404 if it came first.
  expect((await own(manager))[0]).toMatchObject({ id: report.id, status: 'published' });
  expect((await find(other, barcode)).body.items).toHaveLength(1);
  // With two owners there already, a new filing is published at once and never waits.
  expect((await file(other, { barcode })).body.status).toBe('published');
});

test('the demonstration has warnings that anybody finds', async () => {
  const { body } = await find(await shop.signedIn(), '77900012');
  // Two sample filings share this barcode under different names, and both must be found.
  expect(body.items.map(({ product_name }) => product_name).sort()).toEqual(['Chicle de menta', 'Chicle menta fuerte']);
});

test('the staff read what the register is for, and nothing that was filed', async () => {
  const owner = await shop.signedIn();
  const { body: team } = await owner.get<TeamPeopleList>(`${peoplePaths.profiles}?store_id=store-${demoResource}`);
  const buyer = team.items.find(({ login_account }) => login_account === '8001000001');
  // The permission is granted first, so that the 403 below can't come from its absence.
  const open = { permissions: ['product_risk'] };
  await owner.post(`${peoplePaths.profiles}/${buyer?.id}${profileActions.permissions}`, open);

  const phone = await signedInPhone(shop, '8001000001');
  const read = (path: string) =>
    phone.ask<ProductRiskConfig>(staffPaths.app, { method: 'GET', path, query: {}, body: null });
  expect((await read(paths.config)).body.issue_options).toContain('变质');
  // Even with the permission, the phone gets neither the own filings nor a lookup by barcode.
  for (const path of [paths.reports, `${paths.products}77900012`]) expect((await read(path)).status).toBe(403);
});
