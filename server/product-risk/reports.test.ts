/*
 * Checks the monthly limit and the sample filings directly against an in-memory database, without
 * a server. The time is handed in with each call, so the tests can stand on either side of a
 * month's end. Each test gets a new database and one account, and `file` files for that account.
 */
import { beforeEach, expect, test } from 'vitest';
import type { ProductRiskReport } from '../../contract/product-risk';
import type { Id } from '../../contract/values';
import { addAccount } from '../core/accounts';
import { openAccountDatabase } from '../database/files/schema';
import { dayMs } from '../store/store-time';
import { addDemoReports } from './demonstration';
import { addReport } from './reports';

let db: ReturnType<typeof openAccountDatabase>;
const addOwner = (username: string): Id =>
  addAccount(db, { username, display_name: username, role: 'owner', password_hash: '' }, 0).id;
let file: (note: string, at: string) => ProductRiskReport;
beforeEach(() => {
  // Vitest runs the function returned below after each test, which closes this database.
  db = openAccountDatabase(':memory:');
  const author = addOwner('ANA');
  const filing = {
    barcode: '77900012',
    product_name: 'Chicle',
    color: 'blue',
    country: null,
    issue_tags: [],
    transaction_start_date: null,
    transaction_end_date: null,
  } as const;
  file = (note, at) => addReport(db, author, { ...filing, issue_tags: [], note }, Date.parse(at), () => false);
  return () => db.close();
});

test('a new month begins at midnight in Buenos Aires; what was filed in the last one counts no more', () => {
  // In UTC this is already 1 January, 02:59, so a limit that counted by UTC months would fail
  // here.
  const lastMinute = '2026-12-31T23:59:00-03:00';
  const first = file('一', '2026-12-01T00:00:00-03:00');
  for (const note of ['二', '三']) file(note, lastMinute);
  expect(() => file('四', lastMinute)).toThrow('下月1日');

  const newYear = '2027-01-01T00:00:00-03:00';
  // The same words give back December's report and take nothing from January, so three new ones
  // still fit after it.
  expect(file('一', newYear)).toEqual(first);
  for (const note of ['四', '五', '六']) expect(file(note, newYear).status).toBe('published');
  expect(() => file('七', newYear)).toThrow('下月1日');
});

test('the demonstration can begin on any day of a month', () => {
  for (let day = 0; day < 366; day += 1) {
    // New accounts for each day, as filings from the day before would otherwise be found again or
    // count towards the limit.
    const authors = ['A', 'B'].map((name) => addOwner(`${name}${day}`));
    const midnight = Date.parse('2027-01-01T00:00:00-03:00');
    expect(() => addDemoReports(db, authors, midnight + day * dayMs)).not.toThrow();
  }
});
