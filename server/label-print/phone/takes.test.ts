/*
 * Follows a job through the phone that prints it: it takes the job under an id of its own choice,
 * gets the dots, tells the result under the same id, and somebody confirms the paper. Other tests
 * cover lost records, failures, changed prices, other phones and repeated requests. Shop, phone,
 * profile and the list of waiting barcodes are made once and shared, so the tests pick their
 * products by position and depend on what earlier ones did to them.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import {
  type LabelPreview,
  type LabelPrintJob,
  labelPrintPaths,
  type PhonePaper,
  type PhoneResult,
  type PrinterProfile,
  phonePrintPaths,
} from '../../../contract/label-print';
import { startTestShop, type TestShop } from '../../shop-under-test';
import { changeStore, LabelPerson, labelPaper } from '../printing-under-test';

let shop: TestShop;
let phone: LabelPerson;
let profile: PrinterProfile;
let barcodes: string[];
beforeAll(async () => {
  shop = await startTestShop();
  phone = new LabelPerson(await shop.signedIn());
  profile = await phone.savePhoneProfile();
  barcodes = await phone.waiting();
});
afterAll(() => shop.close());

/**
 * Returns the whole answer, so a test can look at a refusal's status as well as at the labels.
 */
const take = (id: string, take_id: string, by = phone) =>
  by.post<PhonePaper>(phonePrintPaths.take.replace(':job_id', id), { take_id });
const tell = (id: string, take_id: string, status: PhoneResult['status'], problem = '') =>
  phone.post<LabelPrintJob>(phonePrintPaths.result.replace(':job_id', id), { take_id, status, problem });
/**
 * Confirms every copy of every item; a smaller count would leave some of the paper open.
 */
const confirmAll = ({ id, items }: LabelPrintJob) =>
  phone.post<LabelPrintJob>(labelPrintPaths.confirm_paper.replace(':job_id', id), {
    confirmation_id: `all of ${id}`,
    items: items.map(({ item_id, copies }) => ({ item_id, confirmed_copies: copies })),
  });

test('a phone gets its job once, and is believed whenever it tells what became of it', async () => {
  const job = await phone.newJob(profile, barcodes.slice(0, 2), 3);
  // The store's computer must not get this job: `askForPaper` refuses one whose profile prints
  // over a phone's Bluetooth.
  expect((await phone.ofJob('dispatch', job.id)).status).toBe(409);
  const first = await take(job.id, 'first');
  const [label] = first.body.labels;
  // Three copies travel as one picture with a count, not as three pictures.
  expect(first.body).toMatchObject({ job: { status: 'SUBMITTING' }, labels: [{ copies: 3, width: 480 }, {}] });
  expect(label?.item_id).toBe(job.items[0]?.item_id);
  // 480 dots are 60 bytes a row, and there are 320 rows: 19200 bytes.
  expect(Buffer.from(label?.white_bits_base64 ?? '', 'base64')).toHaveLength(60 * 320);
  // An answer that was lost.
  expect((await take(job.id, 'first')).body).toEqual(first.body);
  // No computer would be waited for that long.
  changeStore(shop, `UPDATE label_jobs SET created_at = created_at - 86400000 WHERE id = '${job.id}'`);
  expect((await phone.job(job.id)).body.status).toBe('SUBMITTING');

  // A phone that got no answer tells its result again, which must change nothing.
  for (const _ of ['told', 'told again'])
    expect((await tell(job.id, 'first', 'SUBMITTED_TO_OS')).body.status).toBe('SUBMITTED_TO_OS');
  // Once the result is known, even the right take id gets no dots, so a late repeat can't print
  // the labels twice.
  expect((await take(job.id, 'first')).body.labels).toEqual([]);
  expect((await confirmAll(job)).body.status).toBe('CONFIRMED_PRINTED');
  // What somebody saw on the paper outweighs a later doubt of the phone.
  expect((await tell(job.id, 'first', 'DELIVERY_UNCERTAIN')).body.status).toBe('CONFIRMED_PRINTED');
  // The two confirmed products have left the list, and later tests count on the others by their
  // place in `barcodes`.
  expect(await phone.waiting()).toEqual(barcodes.slice(2));
});

test('a phone that has lost its record prints nothing again, and somebody looks at the paper', async () => {
  const { id } = await phone.newJob(profile, barcodes.slice(2, 3));
  await take(id, 'lost');
  // Another take id while the first is still printing: nobody knows whether labels came out, so
  // the job turns uncertain and no dots are handed out.
  const { body } = await take(id, 'anew');
  expect(body).toMatchObject({
    job: { status: 'DELIVERY_UNCERTAIN', problem: expect.stringContaining('核对') },
    labels: [],
  });
  // 'anew' never got any labels, so it can't say what became of them. The id that did get them is
  // still believed, and its word clears the problem.
  expect((await tell(id, 'anew', 'SUBMITTED_TO_OS')).status).toBe(409);
  // It was only slow.
  expect((await tell(id, 'lost', 'SUBMITTED_TO_OS')).body).toMatchObject({ status: 'SUBMITTED_TO_OS', problem: '' });
});

test('a printer that was off leaves its labels to be printed again', async () => {
  const { id, items } = await phone.newJob(profile, barcodes.slice(2, 3), 2);
  await take(id, 'off');
  expect((await tell(id, 'off', 'FAILED_BEFORE_SUBMIT', '打印机没有打开')).body.problem).toBe('打印机没有打开');
  // Names the item of the first job. The reprint is a job of its own, drawn with the product as it
  // is now, and has to be taken and told of separately.
  const missing = { request_id: 'again', items: [{ item_id: items[0]?.item_id, copies: 2 }] };
  const { body: again } = await phone.ofJob('reprint', id, missing);
  expect((await take(again.id, 'on')).body.labels).toMatchObject([{ copies: 2 }]);
  await tell(again.id, 'on', 'SUBMITTED_TO_OS');
  await confirmAll(again);
  // Confirming the reprint settles the job it was made for as well, and the printer's old
  // complaint goes with it.
  expect((await phone.job(id)).body).toMatchObject({ status: 'CONFIRMED_PRINTED', problem: '' });
});

test('where the printer stopped on the way, what was never sent needs no look at the paper', async () => {
  const { id, items } = await phone.newJob(profile, barcodes.slice(7, 9));
  await take(id, 'jam');
  // The second of two labels was never sent. It can be printed again at once, while the first may
  // be on paper and has to be looked at.
  const unsent_items = [items[1]?.item_id ?? ''];
  const result: PhoneResult = { take_id: 'jam', status: 'DELIVERY_UNCERTAIN', problem: '打印机缺纸', unsent_items };
  const { body } = await phone.post<LabelPrintJob>(phonePrintPaths.result.replace(':job_id', id), result);
  expect(body.items.map(({ status }) => status)).toEqual(['DELIVERY_UNCERTAIN', 'FAILED_BEFORE_SUBMIT']);
});

test('a price that changed on the way to the printer is looked at again', async () => {
  // Skips three and takes the fourth product, which the tests above leave alone.
  const [, , , barcode = ''] = barcodes;
  const { id } = await phone.newJob(profile, [barcode]);
  await phone.change(barcode, { retail_price: 4321 });
  // The label was drawn with the old price, so the take is refused. The job must stay unsent
  // through this, because the preview below redraws only a job that is still RENDERED.
  expect((await take(id, 'old')).status).toBe(409);
  // Called for its effect: the job's preview draws the product as it is now and stores that as the
  // job's paper, after which the take succeeds.
  await phone.get<LabelPreview>(labelPrintPaths.job_preview.replace(':job_id', id));
  expect((await take(id, 'new')).body.labels).toHaveLength(1);
});

test('only the phone that holds the printer prints on it, and the others see why', async () => {
  const { id } = await phone.newJob(profile, barcodes.slice(5, 6));
  const other = new LabelPerson(await shop.signedIn('demo', 'another-phone'));
  expect((await take(id, 'other', other)).status).toBe(409);
  const { profiles } = (await other.get<{ profiles: PrinterProfile[] }>(labelPrintPaths.profiles)).body;
  // The other phone does see the profile, but marked as not printable and with a reason that names
  // the phone.
  expect(profiles).toMatchObject([
    { version: profile.version, can_print: false, blocked_reason: expect.stringContaining('手机') },
  ]);
  // Refused at the preview already, before there is a job.
  const preview = await other.preview(profile, await other.select(barcodes.slice(5, 6)));
  expect(preview.answer.status).toBe(409);
});

test.each([
  ['without a printer', { id: 'none', bluetooth_address: '' }, '连接'],
  ['whose language nobody has chosen', { id: 'unknown', protocol: 'UNCONFIGURED' as const }, '指令'],
  ['with too many dots', { id: 'fine', protocol: 'CPCL' as const, paper: { ...labelPaper, dpi: 300 } }, '203'],
])('a phone’s profile %s can’t print yet', async (_title, change, reason) => {
  // Such a profile is saved and not refused; it stays blocked, with a reason that points at what
  // is missing or doesn't fit.
  const saved = await phone.savePhoneProfile(change);
  expect(saved).toMatchObject({ can_print: false, blocked_reason: expect.stringContaining(reason) });
});

test('a label from the editor is one job however often it is asked for, of the version that was saved', async () => {
  const [item] = await phone.select(barcodes.slice(6, 7));
  const { id: profile_id, version: profile_version } = profile;
  const request = { request_id: 'save-1', profile_id, profile_version, template_version_id: 'device', items: [item] };
  const ask = (change = {}) => phone.post<LabelPrintJob>(labelPrintPaths.editor_job, { ...request, ...change });
  // Both are sent at once with the same request id, and must end in one job even if neither finds
  // the other's finished.
  const jobs = await Promise.all([ask(), ask()]);
  expect(new Set(jobs.map(({ body }) => body.id)).size).toBe(1);
  expect((await take(jobs[0].body.id, 'editor')).body.labels).toHaveLength(1);
  await phone.change(item?.barcode ?? '', { retail_price: 1234 });
  // `item` still carries the version from before this change, so a new request id doesn't help:
  // the label would not be the one that was saved.
  expect((await ask({ request_id: 'save-2' })).status).toBe(409);
  // These items are up to date; it is their number that is refused, since an editor's label is for
  // a single product.
  expect((await ask({ request_id: 'save-3', items: await phone.select(barcodes.slice(6, 8)) })).status).toBe(400);
});
