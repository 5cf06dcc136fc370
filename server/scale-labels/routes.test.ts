/*
 * Drives the scale label routes over requests to one running test shop, from the first setup
 * through scanning, undoing and selling to reading codes in photos. The tests share that shop and
 * run in order: settings, grants and labels that one leaves behind are the start of the next.
 * Totals are therefore compared with what was there before, and a test that needs certain rights
 * or a certain mode has to save them or follow one that did. The neighbour's shop serves only the
 * tests of setup and checked sales.
 */
import { join } from 'node:path';
import { createCanvas } from '@napi-rs/canvas';
import BetterSqlite3 from 'better-sqlite3';
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest';
import { encodeBars } from '../../client/label-print/drawing/encode-bars';
import { type CashierEntryResult, scalePosting } from '../../contract/checkout';
import { databasePaths } from '../../contract/database';
import {
  type ScaleException,
  type ScaleLabelPage,
  type ScaleLabelRecord,
  type ScalePhotoCode,
  type ScaleRegistered,
  type ScaleTrackingSettings,
  type ScaleTrackingSummary,
  scaleLabelPath,
  scaleLabelPaths,
  usualScaleRule,
} from '../../contract/scale-labels';
import { receiptOf, soldLine, TestTill } from '../checkout/till-under-test';
import { demoResource } from '../demo';
import { type Answer, startTestShop, type TestShop, type Visitor } from '../shop-under-test';

let shop: TestShop;
let owner: Visitor;
/** Of a shop that hasn't set up anything. */
let neighbour: Visitor;
beforeAll(async () => {
  shop = await startTestShop();
  [owner, neighbour] = await Promise.all([shop.signedIn(), shop.signedIn('HONGYUN')]);
});
afterAll(() => shop.close());

const at = (path: keyof typeof scaleLabelPaths): string => scaleLabelPath + scaleLabelPaths[path];
const settingsOf = async (who: Visitor): Promise<ScaleTrackingSettings> =>
  (await who.get<ScaleTrackingSettings>(at('settings'))).body;
const summaryOf = async (who: Visitor): Promise<ScaleTrackingSummary> =>
  (await who.get<ScaleTrackingSummary>(at('summary'))).body;
const recordOf = async (id: string): Promise<ScaleLabelRecord> =>
  (await owner.get<ScaleLabelRecord>(`${scaleLabelPath}/${id}`)).body;
const openSession = async (who = owner): Promise<string> => (await who.post<{ id: string }>(at('sessions'))).body.id;

/** 1250 and 9900 pesos of the same product. */
const ham = '2001234012508';
/**
 * Read as 2001234 for the product, 09900 for the amount and 4 as the check digit. In minor units
 * the amount is 990,000, which the sale further down has to carry too.
 */
const cheese = '2001234099004';
/**
 * The request_id decides what counts as the same tray, not the barcode: equal trays carry equal
 * codes, so a test that wants another tray has to send another request_id.
 */
const register = (
  session_id: string,
  request_id: string,
  barcode = ham,
  who = owner,
): Promise<Answer<ScaleRegistered>> => who.post(at('registrations'), { session_id, request_id, barcode });

// Both setups are sent at once, so either prefix may win. The test reads the rule that was stored
// and takes the winner from there, instead of expecting 20 or 26.
test('of two first setups at once one stands, and the same sent again is no other', async () => {
  const setup = (prefix: string): Promise<Answer<ScaleTrackingSettings & { detail: string }>> =>
    neighbour.post(at('setup'), {
      ...{ rule: { ...usualScaleRule, prefixes: [prefix] }, confirmed: true, grants: {} },
      ...{ sync_mode: 'preview', first_setup_only: true },
    });
  expect(await settingsOf(neighbour)).toMatchObject({
    configured: false,
    permissions: expect.arrayContaining(['manage']),
  });
  const answers = await Promise.all([setup('20'), setup('26')]);
  expect(answers.map(({ status }) => status).sort()).toEqual([200, 409]);
  const { rule } = await settingsOf(neighbour);
  const [first = ''] = rule.prefixes;
  expect(answers.find(({ status }) => status === 200)?.body.rule).toEqual(rule);
  // Sends the winner's setup once more. Although first_setup_only is set and the shop is
  // configured by now, an equal setup is answered with 200, so a client may repeat it after a lost
  // answer.
  expect((await setup(first)).status).toBe(200);
});

// Relies on the test before, which has given the neighbour a rule. Each change spoils one field of
// an otherwise good request, and the refusal has to name that field.
test('sales are settled by themselves only once somebody has checked them', async () => {
  const { rule } = await settingsOf(neighbour);
  const save = (change: object): Promise<Answer<object>> =>
    neighbour.send('PUT', at('settings'), {
      ...{ rule, confirmed: true, grants: {}, sync_mode: 'active', verified_sales: true },
      ...change,
    });
  for (const [change, field] of [
    [{ verified_sales: false }, 'verified_sales'],
    [{ confirmed: false }, 'confirmed'],
    [{ rule: { ...rule, amount_start: 7 } }, 'amount_start'],
    [{ rule: { ...rule, length: 12 } }, 'length'],
    [{ grants: { 999999: ['read'] } }, 'grants'],
  ] as const)
    expect(await save(change)).toMatchObject({ status: 400, body: { field } });
  expect(await save({})).toMatchObject({ status: 200, body: { sync_mode: 'active' } });
});

// Reads without a right give empty answers with status 200, a single label gives 404, and only
// opening a scan is turned down, with 409.
test('who has no right sees nothing, and is never refused for it', async () => {
  const employee = await shop.signedIn('CARLOS');
  expect(await settingsOf(employee)).toMatchObject({ configured: true, permissions: [], grants: {} });
  expect(await summaryOf(employee)).toMatchObject({ total: 0, overdue: 0 });
  expect(await employee.get(scaleLabelPath)).toMatchObject({ status: 200, body: { items: [], total: 0 } });
  expect(await employee.get(at('exceptions'))).toMatchObject({ status: 200, body: [] });
  expect((await employee.get(`${scaleLabelPath}/1`)).status).toBe(404);
  expect((await employee.post(at('sessions'))).status).toBe(409);
  expect((await settingsOf(await shop.signedIn('LINMEI'))).permissions).toEqual(['read', 'scan', 'void']);

  const { rule, suggested_accounts } = await settingsOf(owner);
  const [number = ''] = Object.keys(suggested_accounts);
  // Sent as scan, read and expected back as read, scan: the answer has an order of its own,
  // whatever the order of the request.
  const grants = { [number]: ['scan', 'read'] };
  await owner.send('PUT', at('settings'), { rule, confirmed: true, grants, sync_mode: 'active', verified_sales: true });
  expect((await settingsOf(employee)).permissions).toEqual(['read', 'scan']);
  expect(await settingsOf(owner)).toMatchObject({
    grant_accounts: { [number]: { display_name: 'Carlos Benítez' } },
    suggested_accounts: {},
  });
  // The same account saw a total of 0 above. More than 0 now shows that the missing right had
  // hidden the labels, not that the shop had none.
  expect((await summaryOf(employee)).total).toBeGreaterThan(0);
});

test('whom the owner lets into the shop can be let at its labels at once', async () => {
  // The pairing gives reading rights only. The guest can still be granted scan below, so the
  // rights to labels don't hang on the right to write.
  const rights = { lan_read: true, lan_write: false, lan_reports: false };
  const { body } = await owner.post(`${databasePaths.pairingCodes}?resource_id=${demoResource}`, {
    ...{ expected_user_number: 'NUEVA', expires_minutes: 10, ...rights },
    ...{ remote_read: true, remote_write: false, remote_reports: false },
  });
  const guest = await shop.signedIn('NUEVA');
  await guest.post(databasePaths.claimPairingCode, { pairing_code: body.pairing_code });

  // Read again only after the code has been claimed, since the new account then appears among the
  // suggested ones. The earlier grants are sent along with the new one.
  const { rule, grants, suggested_accounts } = await settingsOf(owner);
  const [number = ''] = Object.keys(suggested_accounts);
  // Leaves out verified_sales and is accepted, as the mode is preview. The neighbour's test shows
  // that active is refused when it is false.
  const change = { rule, confirmed: true, grants: { ...grants, [number]: ['scan', 'read'] }, sync_mode: 'preview' };
  expect((await owner.send('PUT', at('settings'), change)).status).toBe(200);
  expect((await settingsOf(guest)).permissions).toEqual(['read', 'scan']);
});

test('a label counts once however often it is sent, also when its scan was closed meanwhile', async () => {
  const { total } = await summaryOf(owner);
  const session = await openSession();
  // Four equal requests at once must end in one label. register looks for the request_id and
  // inserts within one immediate transaction, so the later ones find the row of the first.
  const answers = await Promise.all(Array.from({ length: 4 }, () => register(session, 'once')));
  expect(new Set(answers.map(({ body }) => body.label.id)).size).toBe(1);
  // The same request_id with another barcode is a conflict. Answering with the known label would
  // tell the phone that the cheese had been registered.
  expect((await register(session, 'once', cheese)).status).toBe(409);
  expect((await owner.post(`${at('sessions')}/${session}/close`)).status).toBe(204);
  expect((await register(session, 'twice')).status).toBe(200);
  // After a backup was restored nobody knows it any more.
  expect((await register('lost-with-the-disk', 'thrice')).status).toBe(200);
  // Three more: once, twice and thrice. The four equal requests add one between them, and the
  // refused one with the other barcode adds none.
  expect((await summaryOf(owner)).total).toBe(total + 3);

  const manager = await shop.signedIn('LINMEI');
  // A foreign scan is a conflict when registering, where an unknown id would open a new scan, but
  // simply not found when closing.
  expect((await register(session, 'foreign', ham, manager)).status).toBe(409);
  expect((await manager.post(`${at('sessions')}/${session}/close`)).status).toBe(404);
  // In turn: a wrong check digit (9 where 8 belongs), an amount of zero with a right check digit,
  // a maker's code, a code one digit short, and a text that isn't a number.
  for (const code of ['2001234012509', '2001234000000', '7793017017545', '200123401250', "2' OR 1=1"])
    expect(await register(session, `bad ${code}`, code), code).toMatchObject({
      status: 400,
      body: { field: 'barcode' },
    });
});

test('labels that wait on a device are taken after the rule was changed, as they read before', async () => {
  // Opened before the rule changes. register picks the settings by the time at which the scan was
  // opened, so this line has to stay ahead of both saves.
  const session = await openSession();
  const { rule } = await settingsOf(owner);
  const save = async (change: object): Promise<void> => {
    const settings = { confirmed: true, grants: {}, sync_mode: 'active', verified_sales: true };
    const answer = await owner.send('PUT', at('settings'), { ...settings, rule: { ...rule, ...change } });
    expect(answer.status).toBe(200);
  };
  await save({ decimals: 2 });
  // From here on the present rule takes only codes that begin with 26, and ham begins with 20. It
  // can be accepted below only by way of an earlier rule.
  await save({ prefixes: ['26'] });
  const { status, body } = await register(session, 'waited');
  // The digits 01250 stand for 1250 pesos, so 125,000 in minor units, as they did when the scan
  // was opened.
  expect([status, body.label.amount_minor]).toEqual([200, 125_000]);
  expect((await register(session, 'no label', '7793017017545')).status).toBe(400);
  // Puts the original rule back, without which the tests below could not register ham or cheese in
  // new scans.
  await save({});
});

test('a label that is taken back stays in the records, and none is void twice', async () => {
  const session = await openSession();
  const { id } = (await register(session, 'by mistake')).body.label;
  const undo = (of: string): Promise<Answer<unknown>> => owner.post(`${at('sessions')}/${of}/undo`, { label_id: id });
  // Another scan of the same owner. The label is looked up by number and scan together, so it
  // isn't found there.
  expect((await undo(await openSession())).status).toBe(404);
  expect([(await undo(session)).status, (await undo(session)).status]).toEqual([204, 204]);
  expect((await register(session, 'by mistake')).body.label.id).toBe(id);
  // The arrays have to be equally long, so this also proves that the second undo added no further
  // event.
  expect(await recordOf(id)).toMatchObject({ status: 'voided', events: [{ type: 'registered' }, { type: 'voided' }] });
  expect((await owner.post(`${scaleLabelPath}/${id}/void`, { reason: 'damaged', note: '' })).status).toBe(409);
});

test('whoever may only film takes back what was a mistake just now, not a tray that is missing later', async () => {
  const { rule, suggested_accounts } = await settingsOf(owner);
  // Grants scan alone. With the right to void as well, the limit of 15 minutes would not apply and
  // both attempts would succeed.
  const grants = Object.fromEntries(Object.keys(suggested_accounts).map((number) => [number, ['scan']]));
  await owner.send('PUT', at('settings'), { rule, confirmed: true, grants, sync_mode: 'active', verified_sales: true });
  const employee = await shop.signedIn('CARLOS');
  const session = await openSession(employee);
  const store = new BetterSqlite3(join(shop.dataDir, 'stores', `${demoResource}.db`));
  onTestFinished(() => void store.close());
  const takenBack = async (requestId: string, minutesLater: number): Promise<number> => {
    const { id } = (await register(session, requestId, ham, employee)).body.label;
    // Moves the registration back instead of waiting. After 14 minutes, 840,000 ms, the label is
    // within the limit of 900,000 ms; after 16, 960,000 ms, it is past it.
    store
      .prepare('UPDATE scale_labels SET created_at = created_at - ? WHERE number = ?')
      .run(minutesLater * 60_000, id);
    return (await employee.post(`${at('sessions')}/${session}/undo`, { label_id: id })).status;
  };
  expect([await takenBack('mistake', 14), await takenBack('missing', 16)]).toEqual([204, 409]);
});

// Runs in the active mode that the test before has saved.
test('a sale at the till ticks off one of equal trays, once however often it is posted', async () => {
  const session = await openSession();
  const ids: string[] = [];
  for (let tray = 0; tray < 5; tray++) ids.push((await register(session, `tray ${tray}`, cheese)).body.label.id);
  const till = await TestTill.open(shop, 'LINMEI');
  const entry: CashierEntryResult = (await till.enter()).body;
  const sell = async (barcode: string): Promise<string> => {
    const line = { ...soldLine('2001234', 990_000), scale_barcode: barcode };
    const receipt = receiptOf([line], undefined, entry);
    await till.upload(receipt);
    const contract = { [scalePosting.header]: scalePosting.contract };
    // Posts the same receipt twice at once. Were each post to tick off a tray, two of the five
    // would be sold below instead of one.
    const posted = await Promise.all([1, 2].map(() => till.post(receipt.client_receipt_id, contract)));
    return posted[0]?.body.pos_receipt_number ?? '';
  };
  const receipt_no = await sell(cheese);
  const records = await Promise.all(ids.map(recordOf));
  expect(records.map(({ status }) => status)).toEqual(['sold', 'unsold', 'unsold', 'unsold', 'unsold']);
  expect(records[0]).toMatchObject({ receipt_no, match_method: 'barcode', cashier: entry.cashier.name });
  const { body: sold } = await owner.get<ScaleLabelPage>(`${scaleLabelPath}?status=sold&date_field=sold_at`);
  expect(sold.items[0]).toMatchObject({ id: ids[0], barcode: cheese });
  expect((await owner.post(`${scaleLabelPath}/${ids[0]}/void`, { reason: 'damaged' })).status).toBe(409);

  // A well-formed code, with the right check digit, of a tray that nobody has registered. The sale
  // goes through and leaves an exception without a label.
  const unknown = await sell('2007777099006');
  const exceptions = async (): Promise<ScaleException[]> =>
    (await owner.get<ScaleException[]>(`${at('exceptions')}?page=1`)).body;
  const [exception] = await exceptions();
  expect(exception).toMatchObject({
    label_id: null,
    context: { receipt_no: unknown, amount_minor: 990_000, quantity: 1 },
  });
  const resolve = (note: string): Promise<Answer<unknown>> =>
    owner.post(`${at('exceptions')}/${exception?.id}/resolve`, { note });
  // The empty note has to be tried first: it is refused and leaves the exception open for the
  // second call.
  expect([(await resolve('')).status, (await resolve('切开单卖')).status]).toEqual([400, 204]);
  expect((await exceptions()).map(({ id }) => id)).not.toContain(exception?.id);
});

/** As a phone takes them: twelve million pixels. */
function photoOf(codes: readonly string[]): Buffer {
  // Two labels fit: their tops lie at 300 and 1500, each is 900 high, and the second ends at 2400
  // of 3000.
  const canvas = createCanvas(4000, 3000);
  const pen = canvas.getContext('2d');
  pen.fillStyle = '#c8b8a8';
  pen.fillRect(0, 0, 4000, 3000);
  for (const [place, code] of codes.entries()) {
    const top = 300 + place * 1200;
    pen.fillStyle = '#ffffff';
    pen.fillRect(900, top, 2000, 900);
    pen.fillStyle = '#101010';
    // Each 1 becomes a bar 14 pixels wide. The 95 modules of an EAN-13 take 1330 pixels, from 1200
    // to 2530, which leaves white on both sides of the label for the reader to find its edges.
    for (const { index } of encodeBars(code, 'EAN13').matchAll(/1/g))
      pen.fillRect(1200 + index * 14, top + 150, 14, 600);
  }
  return canvas.toBuffer('image/jpeg');
}

// The files are functions, so that each photo is drawn when its own test runs and not while the
// tests are being collected.
test.each([
  { title: 'one label', file: () => photoOf([ham]), status: 200, body: { found: true, count: 1, barcode: ham } },
  {
    title: 'two labels',
    // With more than one code found, barcode stays empty, so that no label is picked by chance.
    file: () => photoOf([ham, cheese]),
    status: 200,
    body: { found: true, count: 2, barcode: '' },
  },
  { title: 'no label', file: () => photoOf([]), status: 200, body: { found: false, count: 0 } },
  {
    title: 'a text that is called a photo',
    // Sent with the type of a JPEG like the others, so the refusal has to come from its content.
    file: () => Buffer.from('lista de precios'.repeat(9)),
    status: 400,
    body: {},
  },
  { title: 'too large a file', file: () => Buffer.alloc(13 * 1024 * 1024), status: 413, body: {} },
])('a photo of $title is answered with $status', async ({ file, status, body }) => {
  const form = new FormData();
  form.set('file', new Blob([new Uint8Array(file())], { type: 'image/jpeg' }), 'etiqueta.jpg');
  const answer = await owner.post<ScalePhotoCode & { detail?: string }>(at('photo'), form);
  expect(answer).toMatchObject({ status, body });
  // The expected body is empty for refusals and so matches anything. This line makes sure that the
  // message speaks of the photo.
  if (status !== 200) expect(answer.body.detail).toMatch(/照片|图片/);
});
