/*
 * Checks the salary adjustments from the client's reckoning to the stored list, and the invented
 * index series behind them. The helper adjustment plays the page: it fetches the figures from the
 * shop, calculates with the client's functions and returns what would be sent, leaving it to the
 * tests to send it or to spoil it first. The shop is shared, so what the first test stores is
 * still there in the second; the last test uses a series of its own.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import {
  salaryCalculateFromSnapshots,
  salaryCurrentPointsForScheme,
  salaryPreviousPointsForScheme,
} from '../../client/payroll/salary-schemes/schemes';
import { salaryAdjustment } from '../../client/payroll/salary-schemes/snapshots';
import {
  payrollPaths,
  type SalaryAdjustment,
  type SalaryAdjustmentInput,
  type SalaryIndices,
} from '../../contract/payroll';
import { startTestShop, type TestShop, type Visitor } from '../shop-under-test';
import { SalaryIndexSeries } from './salary-indices';

/**
 * The month of this day, 2026-03, is also the one in which the adjustments take effect.
 */
const noon = Date.parse('2026-03-20T12:00:00-03:00');

let shop: TestShop;
let owner: Visitor;
let other: Visitor;
// The clock is fixed before the shop starts, because the figures that it offers depend on the day.
beforeAll(async () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  vi.setSystemTime(noon);
  shop = await startTestShop({ demoProducts: 5 });
  [owner, other] = await Promise.all([shop.signedIn('NUEVA'), shop.signedIn('LINMEI')]);
});
afterAll(async () => {
  await shop.close();
  vi.useRealTimers();
});

const adjustments = async (who = owner): Promise<SalaryAdjustment[]> =>
  (await who.get<{ items: SalaryAdjustment[] }>(payrollPaths.adjustments)).body.items;

/** As the page reckons and sends it. */
async function adjustment(
  previousRecord: SalaryAdjustment | null,
  baseline = '2025-10',
): Promise<SalaryAdjustmentInput> {
  // Fetched from the shop, whose check reckons again from the figures that are sent along.
  const { sources } = (await owner.get<SalaryIndices>(payrollPaths.indices)).body;
  const previous = salaryPreviousPointsForScheme('mixed', sources, { record: previousRecord, baseline });
  const current = salaryCurrentPointsForScheme('mixed', sources, '2026-03');
  // Goes on from where the previous adjustment ended, or from 1,000,000 for the first.
  const previousSalary = previousRecord?.adjusted_salary ?? 1_000_000;
  const conditions = { scheme: 'mixed', previousSalary, presentismoPercent: 10 } as const;
  const result = previous && current && salaryCalculateFromSnapshots({ ...conditions, previous, current });
  // Stops the test here with a reason, where points that are missing would otherwise lead to an
  // obscure failure later.
  if (!result) throw new Error('The figures give no result.');
  return salaryAdjustment(result, {
    ...{ previousRecord, previousSalary, lastMonth: null, effectiveMonth: '2026-03', now: new Date() },
  });
}

test('adjustments are kept as they were sent, the newest first, each once and for their account alone', async () => {
  const first = await adjustment(null);
  const { body: stored } = await owner.post<SalaryAdjustment>(payrollPaths.adjustments, first);
  expect(stored).toEqual({ ...first, id: expect.any(String) });
  // Five seconds later the same adjustment gets another calculation_date. It must still be found
  // again, and with the date of the first send.
  vi.setSystemTime(noon + 5000);
  // The answer was lost, and the owner has pressed the key again.
  expect((await owner.post(payrollPaths.adjustments, await adjustment(null))).body).toEqual(stored);

  const second = await adjustment(stored);
  await owner.post(payrollPaths.adjustments, second);
  // Three sends have left two rows.
  expect(await adjustments()).toEqual([{ ...second, id: expect.any(String) }, stored]);
  expect(await adjustments(other)).toEqual([]);
  // It goes on from an adjustment that this account doesn't have, so it is a conflict although its
  // sums are right.
  expect((await other.post(payrollPaths.adjustments, second)).status).toBe(409);
});

// The total is off by 1, well beyond the half cent that is allowed. Without its first snapshot the
// sum can't be reckoned at all, which counts as a conflict too, while the empty month already
// fails as a field.
test.each<[string, number, (sent: SalaryAdjustmentInput) => object]>([
  ['is more than the figures give', 409, ({ adjusted_total }) => ({ adjusted_total: adjusted_total + 1 })],
  ['lacks one of its figures', 409, ({ index_snapshots }) => ({ index_snapshots: index_snapshots.slice(1) })],
  ['is for no month', 400, () => ({ effective_month: '' })],
])('a wage that %s isn’t stored', async (_fault, status, change) => {
  // The list isn't empty after the test before, so it is compared with itself and not with an
  // empty one.
  const before = await adjustments();
  const sent = await adjustment(null, '2025-09');
  expect((await owner.post(payrollPaths.adjustments, { ...sent, ...change(sent) })).status).toBe(status);
  expect(await adjustments()).toEqual(before);
});

test('a month’s figure never changes, and a series may be late or fail without the others', () => {
  const series = new SalaryIndexSeries();
  const now = series.read(noon).sources;
  // Monthly figures go up to two months back: January as seen from March, April as seen from June.
  // The daily series goes up to the day itself.
  const later = series.read(Date.parse('2026-06-01T12:00:00-03:00')).sources;
  expect([now.ipc.latest_period, later.ipc.latest_period, now.icl.latest_date]).toEqual([
    '2026-01',
    '2026-04',
    '2026-03-20',
  ]);
  const figures = new Map(later.ripte.points.map(({ period, index }) => [period, index]));
  // Both reads show 36 months, and the later one begins three months later. The oldest three,
  // February to April 2023, are no longer in it, which leaves 33 to compare.
  for (const { period, index } of now.ripte.points.slice(3)) expect(figures.get(period)).toBe(index);

  // Two months fewer than January 2026 end the series in November 2025.
  series.behave('ripte', { lagMonths: 2 });
  series.behave('salary_index', { fails: true });
  const { ripte, salary_index, ipc } = series.read(noon).sources;
  expect([ripte.latest_period, ripte.availability]).toEqual(['2025-11', 'not_published']);
  expect([salary_index.points, salary_index.availability]).toEqual([[], 'fetch_failed']);
  // Read at the same moment as before, so a difference could come only from the behaviour given to
  // the other two.
  expect(ipc).toEqual(now.ipc);
});
