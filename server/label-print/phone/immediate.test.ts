/*
 * Checks that the label a phone draws by itself, from the context it fetched before a save, has
 * the same dots as the one the server draws after that save. The phone's side is replayed here:
 * its context, the changed values laid over the product, the field texts, then the dots. The
 * server's side runs through an editor job that the phone takes. Shop, phone, profile and product
 * are set up once, so a case starts from what the cases before it left in the product.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { fieldTexts } from '../../../client/label-print/drawing/field-texts';
import type { PosProduct } from '../../../contract/editor';
import type { LabelLayout, LabelObject } from '../../../contract/label-layout';
import {
  type ImmediateLabelContext,
  type LabelPrintJob,
  labelPrintPaths,
  type PhonePaper,
  type PrinterProfile,
  phonePrintPaths,
} from '../../../contract/label-print';
import { startTestShop, type TestShop } from '../../shop-under-test';
import { storeInstant } from '../../store/store-time';
import { whiteBitsOf } from '../drawing/drawing-under-test';
import { changeStore, LabelPerson, labelPaper } from '../printing-under-test';

/** Everything that the designer offers, one line each. */
const shown = [
  ...['product_name', 'final_price', 'promotion_price', 'fr3_unit_price', 'barcode', 'net_content', 'specification'],
  ...['unit', 'fr3_date_iso', 'fr3_date_short', 'source_updated_at', 'fr3_price_without_tax', 'carton_price'],
  ...['cost_price', 'fr3_price_code'],
];
/**
 * Fifteen fields of 4 mm fill the 60 mm exactly: the last one starts at 14 × 4 = 56. Another field
 * in `shown` needs a taller label, or it starts below the edge.
 */
const size = { width_mm: 58, height_mm: 60 };
const layout: LabelLayout = {
  schema: 1,
  paper: { ...size, margin_mm: 0, orientation: 'portrait' },
  label: size,
  grid: { rows: 1, columns: 1 },
  objects: shown.map(
    (field, line): LabelObject => ({
      ...{ type: 'field', id: field, field, x_mm: 0, y_mm: line * 4, width_mm: 58, height_mm: 4, font_size_pt: 7 },
      auto_fit: true,
    }),
  ),
};

let shop: TestShop;
let phone: LabelPerson;
let barcode: string;
let profile: PrinterProfile;
beforeAll(async () => {
  shop = await startTestShop();
  phone = new LabelPerson(await shop.signedIn());
  const paper = { ...labelPaper, ...size, margin_mm: 0, detection: 'continuous' as const };
  profile = await phone.savePhoneProfile({ paper, design_layout: layout });
  [barcode = ''] = await phone.waiting();
  changeStore(shop, `INSERT OR REPLACE INTO store_settings (name, value) VALUES ('label_region', 'CABA')`);
  // Gives the last case a rate to differ by: 1050 reaches the phone as '10.5', and the label shows
  // a price without tax.
  changeStore(shop, `UPDATE categories SET tax_rate_bp = 1050 WHERE code = '02'`);
});
afterAll(() => shop.close());

const contextOf = async (): Promise<ImmediateLabelContext> =>
  (await phone.get<ImmediateLabelContext>(phonePrintPaths.immediateContext.replace(':barcode', barcode))).body;

/**
 * The version serves as request id, so a product saved anew gets a new job instead of the answer
 * to an earlier request.
 */
async function printedByServer(): Promise<string | undefined> {
  const items = await phone.select([barcode]);
  const { id: profile_id, version: profile_version } = profile;
  const request = { request_id: items[0]?.expected_version, profile_id, profile_version, items };
  const { id } = (await phone.post<LabelPrintJob>(labelPrintPaths.editor_job, request)).body;
  const { body } = await phone.post<PhonePaper>(phonePrintPaths.take.replace(':job_id', id), { take_id: id });
  return body.labels[0]?.white_bits_base64;
}

test.each<[string, Partial<PosProduct>, Partial<PosProduct>]>([
  ['a price', { retail_price: 2345.5, promotion_price: 1999 }, {}],
  // The form has another name for the unit than the shop.
  ['a pack of less than a litre', { specification: 750, unit_code: 'ml' }, { unit: 'mL' }],
  ['a pack of more', { specification: 1500 }, { unit: 'mL' }],
  ['what is sold by the piece', { specification: 6, unit_code: 'u' }, { unit: 'u' }],
  ['a category with another tax', { category_code: '02', subcategory_code: '' }, { category: '饮料' }],
])('a phone that prints %s while it is being saved draws the dots of the server', async (_title, change, form) => {
  // Fetched before the change, as a phone has it while the form is still open. Fetched afterwards
  // it would hold the saved values already, and the overrides would prove nothing.
  const context = await contextOf();
  await phone.change(barcode, change);
  // The later spread wins: with `unit_code` 'ml' in the change, the form still adds its own `unit`
  // 'mL'.
  const overrides = { ...context.product, ...change, ...form };
  // Nothing but the time is taken from the second context. The save sets it and the label prints
  // it, so the phone's texts need the same instant.
  const { updated_at } = (await contextOf()).product;
  const texts = fieldTexts(context, overrides, storeInstant(Date.parse(updated_at)));
  const drawn = whiteBitsOf(layout, texts, { left_mm: 5, right_mm: 53 });
  expect(drawn).toBe(await printedByServer());
});

// An array in `toMatchObject` must have the same length, so the other phone's profile 'theirs'
// would fail this if it were in the answer.
test('a phone learns in one answer who prints, on which of its printers, and what', async () => {
  const other = new LabelPerson(await shop.signedIn('demo', 'another-phone'));
  await other.savePhoneProfile({ id: 'theirs' });
  expect(await contextOf()).toMatchObject({
    scope: { can_print: true },
    profiles: [{ id: 'belt', can_print: true }],
    product: { barcode, gid: expect.any(Number) },
    region: 'CABA',
  });
});
