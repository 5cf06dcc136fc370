/*
 * Follows labels through the server's requests, from selection and preview to a job, its dispatch,
 * the confirming of what came out and the reprint of what didn't. Besides the answers it looks at
 * two other traces: the sheets that reached the test printer, and the list of waiting labels,
 * which a product leaves once its copies are confirmed. One shop, person and profile serve all
 * tests, so sheets are counted as a difference and the waiting list is filled anew before each
 * test.
 */
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import {
  type LabelPreview,
  type LabelPrintJob,
  labelPrintPaths,
  type PrinterProfile,
} from '../../../contract/label-print';
import { startTestShop, type TestShop } from '../../shop-under-test';
import { changeStore, LabelPerson, sheetsOf } from '../printing-under-test';

let shop: TestShop;
let owner: LabelPerson;
let profile: PrinterProfile;
let barcodes: string[];
beforeAll(async () => {
  shop = await startTestShop();
  owner = new LabelPerson(await shop.signedIn());
  profile = (await owner.saveProfile()).body;
});
beforeEach(async () => {
  // Confirmed products have left the list in earlier tests. Those still on it are ignored by the
  // insert, so each test starts with all products waiting.
  changeStore(shop, 'INSERT OR IGNORE INTO waiting_labels (gid) SELECT gid FROM products');
  barcodes = await owner.waiting();
});
afterAll(() => shop.close());

const previewOf = (id: string) => owner.get<LabelPreview>(labelPrintPaths.job_preview.replace(':job_id', id));

test('what was previewed comes out once, however often each step is sent, and leaves the waiting labels', async () => {
  const chosen = barcodes.slice(0, 2);
  const { answer, request } = await owner.preview(profile, await owner.select(chosen, 2));
  expect(answer.body).toMatchObject({ can_print: true, items: [{ selection: { copies: 2 } }, {}] });

  // Both are sent at the same moment, so neither can rely on the other's job being there already.
  // They must still end in one job.
  const jobs = await Promise.all([owner.submit(request), owner.submit(request)]);
  // The page repeats it with all that it has noted.
  jobs.push(await owner.submit({ ...request, ...{ job_id: null, pending_reprint: null } }));
  const [{ id = '', items = [] } = {}] = jobs.map(({ body }) => body);
  expect(jobs.map(({ body }) => body.id)).toEqual([id, id, id]);

  const before = sheetsOf(shop).length;
  for (const _ of ['first', 'again'])
    expect((await owner.ofJob('dispatch', id)).body).toMatchObject({ status: 'SUBMITTED_TO_OS', problem: '' });
  // Two labels with two copies each add 2 and not 4, as jobPictures gives one picture per label
  // along with its copies. The second dispatch adds nothing.
  expect(sheetsOf(shop).length - before).toBe(2);
  expect(await owner.waiting()).toEqual(barcodes);

  const [first, second] = items;
  // The count is the total that has come out so far, not an addition. The id is made of item and
  // count, so the same call made twice is the same confirmation repeated.
  const confirm = (
    item: typeof first,
    confirmed_copies: number,
    confirmation_id = `${item?.item_id} ${confirmed_copies}`,
  ) => owner.ofJob('confirm', id, { confirmation_id, item_id: item?.item_id, confirmed_copies });
  expect((await confirm(first, 1)).body.items[0]).toMatchObject({ status: 'SUBMITTED_TO_OS', confirmed_copies: 1 });
  expect(await owner.waiting()).toEqual(barcodes);
  expect((await confirm(first, 2)).body.items[0]?.status).toBe('CONFIRMED_PRINTED');
  // An answer that was lost is asked for again.
  expect((await confirm(first, 1)).body.items[0]?.confirmed_copies).toBe(2);
  expect(await owner.waiting()).toEqual(barcodes.filter((barcode) => barcode !== chosen[0]));
  // Of two ordered copies, one or two can be confirmed: none, more than were ordered and a
  // fraction are refused.
  for (const wrong of [0, 3, 1.5]) expect((await confirm(second, wrong)).status).toBe(400);
  // Under a new id this is a new confirmation, and a count of 1 can't take back the 2 already
  // confirmed.
  expect((await confirm(first, 1, 'less')).status).toBe(400);
  expect((await confirm(second, 2)).body.status).toBe('CONFIRMED_PRINTED');
});

test('paper with an old price neither comes out nor takes the product from the waiting labels', async () => {
  const [barcode = ''] = barcodes;
  const chosen = await owner.select([barcode]);
  const { request } = await owner.preview(profile, chosen);
  await owner.change(barcode, { retail_price: 4001 });
  // The request and the selection both date from before the new price, so submitting and
  // previewing are each refused as a conflict.
  const refusals = [await owner.submit(request), (await owner.preview(profile, chosen)).answer];
  expect(refusals.map(({ status }) => status)).toEqual([409, 409]);

  const { id } = await owner.newJob(profile, [barcode]);
  await owner.change(barcode, { retail_price: 4002 });
  const printed = sheetsOf(shop).length;
  // The job was stored with the price 4001. Drawn now it would differ from what was previewed, so
  // nothing may reach the printer.
  expect((await owner.ofJob('dispatch', id)).status).toBe(409);
  expect(sheetsOf(shop)).toHaveLength(printed);

  // The way on: what waits to be sent is looked at again, and shows the new price.
  const { request: seen } = await owner.preview(profile, await owner.select([barcode]));
  // Looking at the job's preview is what renews its stored paper; the dispatch below works because
  // of it.
  expect((await previewOf(id)).body).toMatchObject({ can_print: true, preview_sha256: seen.preview_sha256 });
  expect((await owner.ofJob('dispatch', id)).body.status).toBe('SUBMITTED_TO_OS');

  // The paper shows 4002 and the product now costs 4003. The job holds the mark of the older
  // label, and takeFromWaiting deletes by mark, so the newer entry stays.
  await owner.change(barcode, { retail_price: 4003 });
  const { body: job } = await owner.job(id);
  const [{ item_id = '' } = {}] = job.items;
  await owner.ofJob('confirm', id, { confirmation_id: 'old paper', item_id, confirmed_copies: 1 });
  expect(await owner.waiting()).toContain(barcode);
});

test('what hasn’t come out is printed by another job, with the price of now', async () => {
  const [barcode = ''] = barcodes;
  const { id, items } = await owner.newJob(profile, [barcode], 3);
  await owner.ofJob('dispatch', id);
  await owner.change(barcode, { retail_price: 5001 });
  const reprint = { request_id: 'reprint-1', items: [{ item_id: items[0]?.item_id, copies: 2 }] };
  // The same request_id twice must lead to one job, or a lost answer would cost a second print.
  const [first, again] = [await owner.ofJob('reprint', id, reprint), await owner.ofJob('reprint', id, reprint)];
  expect(first.body).toMatchObject({ status: 'RENDERED', items: [{ barcode, copies: 2 }] });
  expect(again.body.id).toBe(first.body.id);
  const { request } = await owner.preview(profile, await owner.select([barcode], 2));
  // Equal hashes show that the reprint is drawn like a fresh order of two copies at 5001, not like
  // the job it replaces.
  expect((await previewOf(first.body.id)).body.preview_sha256).toBe(request.preview_sha256);
  expect((await owner.ofJob('dispatch', first.body.id)).body.status).toBe('SUBMITTED_TO_OS');
  expect((await owner.ofJob('reprint', id, { request_id: 'r', items: [{ item_id: 'none', copies: 1 }] })).status).toBe(
    400,
  );
});

test('a sheet is confirmed by its places, and a product once all of its own are', async () => {
  // Labels of 50 by 30 mm fill this paper of 100 by 60 mm in two rows and two columns, four to a
  // sheet.
  const paper = { width_mm: 100, height_mm: 60, margin_mm: 0, orientation: 'portrait' };
  const code = { type: 'field', id: 'code', field: 'barcode', x_mm: 1, y_mm: 1, width_mm: 45, height_mm: 10 };
  const design_layout = {
    ...{ schema: 1, paper, label: { width_mm: 50, height_mm: 30 }, grid: { rows: 2, columns: 2 } },
    objects: [{ ...code, font_size_pt: 9 }],
  } as PrinterProfile['design_layout'];
  const sheet = {
    ...profile.paper,
    ...{ width_mm: 100, height_mm: 60, margin_mm: 0, detection: 'continuous' as const },
  };
  const saved = await owner.saveProfile({ id: 'sheets', paper: sheet, ...(design_layout && { design_layout }) });
  expect(saved.body.design_layout).toEqual(design_layout);

  const chosen = barcodes.slice(0, 2);
  const job = await owner.newJob(saved.body, chosen, 3);
  // Two products with three copies each make six labels. The first sheet takes three of the first
  // product and one of the second, and the last sheet the other two.
  expect(job.pages?.map(({ slots }) => slots.length)).toEqual([4, 2]);
  await owner.ofJob('dispatch', job.id);
  const [first, last] = job.pages ?? [];
  // Without slots the whole page is confirmed. Pages of a reprint need that job's id as the third
  // argument.
  const confirm = (page: typeof first, slots = page?.slots.map(({ slot_id }) => slot_id), of = job.id) =>
    owner.post<typeof job>(
      labelPrintPaths.confirm_page.replace(':job_id', of).replace(':page_id', page?.page_id ?? ''),
      { confirmation_id: `${page?.page_id} ${slots?.length}`, slots },
    );
  expect((await confirm(first, [])).status).toBe(400);
  expect((await confirm(first)).body).toMatchObject({
    pages: [{ status: 'CONFIRMED_PRINTED' }, { status: 'SUBMITTED_TO_OS' }],
    items: [
      { confirmed_copies: 3, status: 'CONFIRMED_PRINTED' },
      { confirmed_copies: 1, status: 'SUBMITTED_TO_OS' },
    ],
  });
  expect(await owner.waiting()).not.toContain(chosen[0]);

  // A sheet's labels are asked for again by slot, and the two slots of one product become a single
  // item with two copies.
  const torn = {
    request_id: 'torn',
    items: [{ page_id: last?.page_id, slots: last?.slots.map(({ slot_id }) => slot_id) }],
  };
  const { body: again } = await owner.ofJob('reprint', job.id, torn);
  expect(again.items).toMatchObject([{ barcode: chosen[1], copies: 2 }]);
  await owner.ofJob('dispatch', again.id);
  await confirm(again.pages?.[0], undefined, again.id);
  // One copy from the first sheet and two from the reprint make up the three that were ordered.
  expect((await owner.job(job.id)).body.status).toBe('CONFIRMED_PRINTED');
  expect(await owner.waiting()).not.toContain(chosen[1]);
});

test('labels that are printed again count for the job that lacked them', async () => {
  const confirm = ({ id, items }: LabelPrintJob, copies: number) =>
    owner.ofJob('confirm', id, {
      ...{ confirmation_id: `${copies} of ${id}`, item_id: items[0]?.item_id, confirmed_copies: copies },
    });
  const printAgain = async ({ id, items }: LabelPrintJob, copies: number): Promise<LabelPrintJob> => {
    const missing = { request_id: `again ${id}`, items: [{ item_id: items[0]?.item_id, copies }] };
    const { body } = await owner.ofJob('reprint', id, missing);
    await owner.ofJob('dispatch', body.id);
    return body;
  };
  // Of 4 copies 1 comes out. The second job orders the other 3 and 2 come out, which makes 3 of 4
  // for the first. The third job prints the last one, completing the second with 3 of 3 and the
  // first with 4 of 4.
  const first = await owner.newJob(profile, barcodes.slice(0, 1), 4);
  await owner.ofJob('dispatch', first.id);
  await confirm(first, 1);
  const second = await printAgain(first, 3);
  await confirm(second, 2);
  expect((await owner.job(first.id)).body).toMatchObject({
    status: 'SUBMITTED_TO_OS',
    items: [{ confirmed_copies: 3 }],
  });
  // That one jammed too.
  await confirm(await printAgain(second, 1), 1);
  // A confirmation has to pass up through every job in the chain, not just to the one directly
  // before.
  for (const { id } of [first, second]) expect((await owner.job(id)).body.status).toBe('CONFIRMED_PRINTED');
});

test('one look at all the paper confirms what came out, and leaves the rest to be printed again', async () => {
  const chosen = barcodes.slice(0, 3);
  const { id, items } = await owner.newJob(profile, chosen, 2);
  await owner.ofJob('dispatch', id);
  // The id is the number of items, so both rounds below send the same confirmation and must get
  // the same answer.
  const confirm = (of: typeof items) =>
    owner.post<LabelPrintJob>(labelPrintPaths.confirm_paper.replace(':job_id', id), {
      confirmation_id: `${of.length}`,
      items: of.map(({ item_id }) => ({ item_id, confirmed_copies: 2 })),
    });
  for (const _ of ['first', 'again'])
    expect((await confirm(items.slice(1))).body.items.map(({ status }) => status)).toEqual([
      ...['SUBMITTED_TO_OS', 'CONFIRMED_PRINTED', 'CONFIRMED_PRINTED'],
    ]);
  expect(await owner.waiting()).toEqual(barcodes.filter((barcode) => !chosen.slice(1).includes(barcode)));
  expect((await confirm([])).status).toBe(400);
});

// The selections are functions because the table is built before beforeEach has filled `barcodes`.
test.each([
  ['no label', () => owner.select([])],
  ['more than a hundred copies', () => owner.select(barcodes.slice(0, 1), 101)],
  ['half a copy', () => owner.select(barcodes.slice(0, 1), 0.5)],
  [
    'a product twice',
    async () => [...(await owner.select(barcodes.slice(0, 1))), ...(await owner.select(barcodes.slice(0, 1)))],
  ],
])('%s can’t be printed', async (_title, select) => {
  expect((await owner.preview(profile, await select())).answer.status).toBe(400);
});
