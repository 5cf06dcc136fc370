/*
 * Checks when a product stops waiting for a label that a phone puts out: both the word that the
 * phone takes care of it and the word that it was printed must have come for the waiting version,
 * in either order. The tests share one shop and one product. They save a new price, tell the
 * server one or both things, and then look at what still waits.
 */
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import {
  type ImmediateLabelReport,
  type LabelPrintJob,
  labelPrintPaths,
  type PrintedOnPhoneReply,
  type PrintItem,
  phonePrintPaths,
  printedOnPhonePath,
} from '../../../contract/label-print';
import { startTestShop, type TestShop } from '../../shop-under-test';
import { changeStore, LabelPerson } from '../printing-under-test';

let shop: TestShop;
let phone: LabelPerson;
let barcode: string;
/**
 * Goes up with every save, so that no save repeats a price and leaves the product as it was.
 */
let price = 1000;
beforeAll(async () => {
  shop = await startTestShop();
  phone = new LabelPerson(await shop.signedIn());
  [barcode = ''] = await phone.waiting();
});
// What waits at the end of a test then comes from its own saves, not from the shop's first data or
// an earlier test.
beforeEach(() => changeStore(shop, 'DELETE FROM waiting_labels'));
afterAll(() => shop.close());

async function save(): Promise<PrintItem> {
  price += 1;
  await phone.change(barcode, { retail_price: price });
  // Selected after the change, so `expected_version` is the version that this save made.
  const [saved] = await phone.select([barcode]);
  if (!saved) throw new Error('The product is gone.');
  return saved;
}

/** What the phone says after a save whose label it prints. */
async function takeOn(saved: PrintItem): Promise<PrintedOnPhoneReply['result']> {
  const request = { ...saved, target: 'computer', save_request_id: saved.expected_version };
  const { body } = await phone.visitor.post<PrintedOnPhoneReply>(printedOnPhonePath, request);
  expect(body).toMatchObject({ barcode, gid: saved.gid, expected_version: saved.expected_version });
  return body.result;
}

/**
 * Tells of a label that came out and whose save was stored, unless `change`, spread last, says
 * otherwise.
 */
const report = ({ gid, expected_version }: PrintItem, change: Partial<ImmediateLabelReport> = {}) =>
  phone.post(phonePrintPaths.immediateReport, {
    ...{ save_request_id: expected_version, barcode, gid, printed_at: expected_version },
    ...{ status: 'SUBMITTED_TO_OS', save_state: 'confirmed', saved_version: expected_version, ...change },
  });

/**
 * Here no immediate report is sent: the result of the job is what tells that the label was
 * printed. It must carry the `take_id` with which the job was taken.
 */
async function printByServer(item: PrintItem): Promise<void> {
  const { id: profile_id, version: profile_version } = await phone.savePhoneProfile();
  const request = { request_id: item.expected_version, profile_id, profile_version, items: [item] };
  const { id } = (await phone.post<LabelPrintJob>(labelPrintPaths.editor_job, request)).body;
  await phone.post(phonePrintPaths.take.replace(':job_id', id), { take_id: id });
  const result = { take_id: id, status: 'SUBMITTED_TO_OS', problem: '' };
  await phone.post(phonePrintPaths.result.replace(':job_id', id), result);
}

// The boolean says whether the product must still be waiting. The server settles the smaller of
// the two noted versions, and one that hasn't been told counts as '', which is below any date; so
// one word alone removes nothing.
test.each<[string, boolean, (saved: PrintItem) => Promise<unknown>]>([
  ['drawn by the phone, and taken on', false, async (saved) => [await report(saved), await takeOn(saved)]],
  ['taken on, and told of later', false, async (saved) => [await takeOn(saved), await report(saved)]],
  ['drawn here for the phone', false, async (saved) => [await takeOn(saved), await printByServer(saved)]],
  ['taken on alone', true, takeOn],
  [
    'that didn’t come out',
    true,
    async (saved) => [await takeOn(saved), await report(saved, { status: 'DELIVERY_UNCERTAIN' })],
  ],
  [
    'printed before its save was refused',
    true,
    async (saved) => [await takeOn(saved), await report(saved, { save_state: 'failed', saved_version: null })],
  ],
  ['of a price that changed since', true, async (saved) => [await save(), await report(saved), await takeOn(saved)]],
  [
    'of a version that the shop never had',
    true,
    async (saved) => {
      // No product has an `updated_at` as late as this, so neither word is noted, and the save
      // that follows waits as usual.
      const strange = { ...saved, expected_version: '2999-01-01T00:00:00.000Z' };
      return [await report(strange), await takeOn(strange), await save()];
    },
  ],
])('after a label %s the product waits for another one: %s', async (_title, waits, print) => {
  await print(await save());
  expect(await phone.waiting()).toEqual(waits ? [barcode] : []);
});

test('what is told twice doesn’t take away the label of a change in between', async () => {
  const saved = await save();
  await report(saved);
  expect(await takeOn(saved)).toBe('removed');
  // Changes the contents but not the version, and the product waits again. The repeated words name
  // a version that is settled already; it doesn't rise, so nothing is deleted.
  changeStore(shop, `UPDATE products SET net_quantity = '750', net_unit = 'mL' WHERE barcode = '${barcode}'`);
  await report(saved);
  expect(await takeOn(saved)).toBe('when_printed');
  expect(await phone.waiting()).toEqual([barcode]);
});
