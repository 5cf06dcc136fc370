/*
 * Saves printers in a running test shop and checks what is answered when settings are outdated,
 * repeated or wrong. The shop and its signed-in person serve all tests, so the tests use different
 * printer ids.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { startTestShop, type TestShop } from '../../shop-under-test';
import { LabelPerson, labelPaper } from '../printing-under-test';

let shop: TestShop;
let owner: LabelPerson;
beforeAll(async () => {
  shop = await startTestShop();
  owner = new LabelPerson(await shop.signedIn());
});
afterAll(() => shop.close());

test('a printer that others have set up anew prints nothing that was previewed before', async () => {
  const paper = { ...labelPaper, height_mm: 30 };
  const items = await owner.select((await owner.waiting()).slice(0, 1));
  const { body: shared } = await owner.saveProfile({ id: 'shared' });
  // The preview has to come before the change below: its request then belongs to the old paper.
  const { request } = await owner.preview(shared, items);
  const { body: changed } = await owner.saveProfile({ id: 'shared', paper }, shared.version);
  expect((await owner.submit(request)).status).toBe(409);
  // Both checks in `saveProfile` matter here. These settings differ from the stored ones and name
  // an outdated version, so they are refused; the repeated save names the same outdated version
  // but passes, because equal settings are recognised before versions are compared.
  expect((await owner.saveProfile({ id: 'shared' }, shared.version)).status).toBe(409);
  // The same once more: its answer may have been lost.
  expect((await owner.saveProfile({ id: 'shared', paper }, shared.version)).body).toEqual(changed);
});

test.each([
  ['a side of 5 mm', { paper: { ...labelPaper, width_mm: 5 } }, '宽度'],
  ['a margin that leaves no room', { paper: { ...labelPaper, margin_mm: 20 } }, '边距'],
  ['no resolution', { paper: { ...labelPaper, dpi: 0 } }, '分辨率'],
  ['letters of 2 points', { fonts: { name: 2, price: 20, specification: 7 } }, '字号'],
  ['a layout without end', { design_layout: { objects: Array.from({ length: 101 }, () => ({})) } as never }, ''],
])('a printer with %s is refused in plain words', async (_title, change, word) => {
  // Each change replaces whole settings of an otherwise usual printer, so the refusal comes from
  // that change.
  const { status, body } = await owner.saveProfile({ id: 'wrong', ...change });
  // Status and body are compared together, so a failure shows the answer's words as well.
  expect([status, JSON.stringify(body)]).toEqual([400, expect.stringContaining(word)]);
});
