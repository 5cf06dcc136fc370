import { beforeEach, expect, test } from 'vitest';
import type { ProductRiskReport } from '../../contract/product-risk';
import { addAccount } from '../core/accounts';
import { openAccountDatabase } from '../database/files/schema';
import { addReport, publishedReports } from './reports';

let db: ReturnType<typeof openAccountDatabase>;
let file: (note: string, at: string) => ProductRiskReport;
beforeEach(() => {
  db = openAccountDatabase(':memory:');
  const author = addAccount(db, { username: 'ANA', display_name: 'Ana', role: 'owner', password_hash: '' }, 0);
  const filing = {
    barcode: '77900012',
    product_name: 'Chicle',
    color: 'blue',
    country: null,
    issue_tags: [],
    transaction_start_date: null,
    transaction_end_date: null,
  } as const;
  file = (note, at) => addReport(db, author.id, { ...filing, issue_tags: [], note }, Date.parse(at));
  return () => db.close();
});

test('a new month begins at midnight in Buenos Aires; what was filed in the last one counts no more', () => {
  const lastMinute = '2026-12-31T23:59:00-03:00';
  const first = file('一', '2026-12-01T00:00:00-03:00');
  for (const note of ['二', '三']) file(note, lastMinute);
  expect(() => file('四', lastMinute)).toThrow('下月1日');

  const newYear = '2027-01-01T00:00:00-03:00';
  expect(file('一', newYear)).toEqual(first);
  for (const note of ['四', '五', '六']) expect(file(note, newYear).status).toBe('published');
  expect(() => file('七', newYear)).toThrow('下月1日');
});

test.each([
  ['mi DNI es 38.204.915', 'pending_review'],
  ['打电话 11 5555-0148', 'pending_review'],
  ['１１５５５５０１４８', 'pending_review'],
  ['批号 L240513，2026-11-30 到期，条码 77900012', 'published'],
])('a filing with the note “%s” is %s', (note, status) => {
  expect(file(note, '2026-12-01T10:00:00-03:00').status).toBe(status);
  expect(publishedReports(db, '77900012')).toHaveLength(status === 'published' ? 1 : 0);
});
