/*
 * Checks which filings have to wait and which reason their author is given, first by barcode and
 * then by note. The cases vary one base filing, whose own barcode and empty note give no reason to
 * wait.
 */
import { expect, test } from 'vitest';
import type { ProductRiskFiling } from '../../../contract/product-risk';
import { reviewReason } from './review';

const filing: ProductRiskFiling = {
  barcode: '77900012',
  product_name: 'Chicle',
  color: 'blue',
  country: null,
  issue_tags: [],
  transaction_start_date: null,
  transaction_end_date: null,
  note: null,
};

/** How the sentences begin. */
const [noReason, maybePerson, shopsOwn, personalNote] = ['', '这个号码也可能', '2开头是各店自', '备注里像有证件'];

test.each([
  // Argentina, China, Brazil: no grown-up's number begins so.
  ['77900012', false, noReason],
  ['69012341', false, noReason],
  ['78912342', false, noReason],
  // Germany, Japan, the United States; and a foreigner's number
  ['40170725', false, maybePerson],
  ['40170725', true, noReason],
  ['49012347', false, maybePerson],
  ['10012345', false, maybePerson],
  ['94012347', false, maybePerson],
  ['94012347', true, noReason],
  ['20001230', true, shopsOwn],
])('%s, sold by two owners: %s, waits because “%s”', (barcode, isSold, reason) => {
  // The expected beginnings are exactly seven characters long, as the cut is; a longer or shorter
  // one would never match.
  expect(reviewReason({ ...filing, barcode }, (asked) => asked === barcode && isSold).slice(0, 7)).toBe(reason);
});

// In the last case the dates and the filing's own barcode are taken out, and L240513 leaves six
// digits, one short of seven.
test.each([
  ['mi DNI es 38.204.915', personalNote],
  ['打电话 11 5555-0148', personalNote],
  ['DNI 24,518,330', personalNote],
  ['15–5555–0148', personalNote],
  ['１１５５５５０１４８', personalNote],
  ['三八二〇四九一五', personalNote],
  // Written like dates
  ['38.20.4915 和 3820-49-15', personalNote],
  ['批号 L240513，2026-11-30 到期，30/11/2026 退，条码 77900012', noReason],
])('the note “%s” waits because “%s”', (note, reason) => {
  expect(reviewReason({ ...filing, note }, () => true).slice(0, 7)).toBe(reason);
});
