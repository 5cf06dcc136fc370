/*
 * Checks how a wage is reckoned, from published figures through the choice of both ends to the
 * factor, and how a saved adjustment becomes the next beginning. Most cases go through reckon,
 * which puts a few changed series over a usual set and always asks for August 2026 and a wage of
 * 1,000,000 with a bonus of 10 %. A null stands for a scheme that can't be reckoned.
 */
import { expect, test } from 'vitest';
import type { PublishedIndexPoint, SalaryIndexKey, SalaryIndexSource, SalaryScheme } from '../../../contract/payroll';
import {
  type SalaryBeginning,
  salaryBaselineValues,
  salaryCalculateFromSnapshots,
  salaryCurrentPointsForScheme,
  salaryPreviousPointsForScheme,
} from './schemes';
import { salaryAdjustment } from './snapshots';

/**
 * Seven characters make a month, such as 2026-04; a longer reference is taken for a day.
 */
const source = (figures: Record<string, number>): SalaryIndexSource => ({
  points: Object.entries(figures).map(
    ([reference, index]): PublishedIndexPoint =>
      reference.length === 7 ? { period: reference, index } : { date: reference, index },
  ),
  ...{ publication_date: null, source_url: '', status: '', availability: 'available' },
});

type Figures = Partial<Record<SalaryIndexKey, Record<string, number>>>;
/**
 * The months of ipc are out of order on purpose, so that the sorting counts. It also reaches July
 * while ripte ends in June, which makes June their last common month.
 */
const usual: Figures = {
  ipc: { '2026-06': 110, '2026-04': 100, '2026-05': 104, '2026-07': 121 },
  ripte: { '2026-04': 500, '2026-05': 510, '2026-06': 550 },
  salary_index: { '2026-04': 200, '2026-06': 210 },
  icl: { '2026-04-30': 20, '2026-08-02': 25, '2026-08-09': 26, '2026-09-01': 30 },
};

/**
 * A changed series replaces the usual one as a whole: its other months are gone, not merged. An
 * empty baseline means that nothing was chosen.
 */
function reckon(scheme: SalaryScheme, change: Figures, baseline: string, record: SalaryBeginning['record'] = null) {
  const figures = Object.entries({ ...usual, ...change }).map(([key, own]) => [key, source(own)]);
  const sources: Partial<Record<SalaryIndexKey, SalaryIndexSource>> = Object.fromEntries(figures);
  const previous = salaryPreviousPointsForScheme(scheme, sources, { record, baseline });
  const current = salaryCurrentPointsForScheme(scheme, sources, '2026-08');
  const conditions = { scheme, previousSalary: 1_000_000, presentismoPercent: 10 };
  return previous && current && salaryCalculateFromSnapshots({ ...conditions, previous, current });
}

// The usual mixed case gives 110 / 100 and 550 / 500, so the root of 1.1 × 1.1 is 1.1. For icl the
// last day in August counts, 26 / 20 = 1.3, and the one in September is left out.
test.each<[string, SalaryScheme, Figures, string, number | null]>([
  ['prices count up to the last month published', 'ipc', {}, '2026-04', 1.21],
  ['prices and wages meet in the last month of both', 'mixed', {}, '2026-04', 1.1],
  [
    'between rises of 21 % and none lies one of 10 %',
    'mixed',
    { ripte: { '2026-04': 5, '2026-07': 5 } },
    '2026-04',
    1.1,
  ],
  ['wages count by themselves', 'salary_index', {}, '2026-04', 1.05],
  ['days count up to the end of the month that the wage is for', 'icl', {}, '2026-04-30', 1.3],
  ['of the same month nothing has risen', 'ipc', {}, '2026-07', 1],
  ['prices may fall', 'ipc', { ipc: { '2026-04': 100, '2026-05': 95 } }, '2026-04', 0.95],
  ['a beginning behind the last month', 'mixed', { ripte: { '2026-04': 5, '2026-05': 6 } }, '2026-06', null],
  ['a month isn’t a day', 'icl', {}, '2026-04', null],
  ['a day isn’t a month', 'ipc', {}, '2026-04-30', null],
  ['a month that was never published', 'salary_index', {}, '2026-05', null],
  ['no day yet in the wage’s month', 'icl', { icl: { '2026-07-31': 24, '2026-04-30': 20 } }, '2026-04-30', null],
  ['an impossible figure of the common month', 'mixed', { ripte: { '2026-04': 5, '2026-06': 0 } }, '2026-04', null],
  [
    'an impossible figure gives way to the one before',
    'ipc',
    { ipc: { '2026-04': 100, '2026-05': 104, '2026-06': 0 } },
    '2026-04',
    1.04,
  ],
  ['a series that couldn’t be read', 'mixed', { ripte: {} }, '2026-04', null],
])('%s (%s)', (_rule, scheme, change, baseline, factor) => {
  const result = reckon(scheme, change, baseline);
  if (factor === null) expect(result).toBeNull();
  else expect(result?.factor).toBeCloseTo(factor, 10);
});

test('a bonus for attendance is reckoned from the new wage', () => {
  expect(reckon('ipc', {}, '2026-04')).toMatchObject({
    ...{ basicAmount: 1_210_000, presentismoAmount: 121_000, amount: 1_331_000, noNewReferencePeriod: false },
    ...{ previousReference: '2026-04', currentReference: '2026-07' },
  });
});

test('an adjustment begins where the last one of its scheme ended, even if that figure was corrected since', () => {
  // This one ends in May at 104, and that is the figure the record keeps.
  const first = reckon('ipc', { ipc: { '2026-04': 100, '2026-05': 104 } }, '2026-04');
  if (!first) throw new Error('The first adjustment has no result.');
  const conditions = { previousRecord: null, lastMonth: null, effectiveMonth: '2026-07', previousSalary: 1_000_000 };
  const record = salaryAdjustment(first, { ...conditions, now: new Date() });

  // June is measured against the saved 104, not the corrected 90: 114.4 / 104 = 1.1.
  expect(reckon('ipc', { ipc: { '2026-05': 90, '2026-06': 114.4 } }, '', record)?.factor).toBeCloseTo(1.1, 10);
  // Both ends are May here, so the factor is 1 although 104 and 90 differ.
  expect(reckon('ipc', { ipc: { '2026-05': 90 } }, '', record)).toMatchObject({
    factor: 1,
    noNewReferencePeriod: true,
  });
  // A record of another scheme offers no beginning, so mixed needs a chosen month.
  expect(reckon('mixed', {}, '', record)).toBeNull();
  expect(reckon('mixed', {}, '2026-04', record)?.previous.ripte?.selectionOrigin).toBe('replaced_baseline');

  // A saved index of 0 counts as no figure; the chosen April then takes over with 121 / 100.
  const unusable = { ...record, index_snapshots: record.index_snapshots.map((row) => ({ ...row, index_value: 0 })) };
  expect(reckon('ipc', {}, '', unusable)).toBeNull();
  expect(reckon('ipc', {}, '2026-04', unusable)?.factor).toBeCloseTo(1.21, 10);
});

test('a beginning can only be what each series of the scheme has', () => {
  // The key 2026-4 isn't shaped like a month and must not show up among the values.
  const sources = {
    ipc: source(usual.ipc ?? {}),
    ripte: source({ ...usual.ripte, '2026-4': 1 }),
    icl: source(usual.icl ?? {}),
  };
  // July is missing because ripte doesn't have it.
  expect(salaryBaselineValues('mixed', sources)).toEqual(['2026-06', '2026-05', '2026-04']);
  expect(salaryBaselineValues('icl', sources)).toEqual(['2026-09-01', '2026-08-09', '2026-08-02', '2026-04-30']);
  expect(salaryBaselineValues('salary_index', sources)).toEqual([]);
});
