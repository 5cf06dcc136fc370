/*
 * Tests the three steps of a sales inquiry without a page: listing the products, reading their
 * figures in batches, and ordering them for the table. The readers are small stubs that record
 * what was asked, so the tests can check the requests as well as the rows that come out.
 */
import { describe, expect, it } from 'vitest';
import type { InquiryRow } from '../../../contract/inquiry';
import { ApiError } from '../../core/requests/error';
import type { SoldRow } from '../services';
import { readFigures } from './figures';
import { listMatches } from './list';
import { inquirySalesRank, inquirySalesValue, salesInquiryRows } from './rows';

const row = (barcode: string, changes: Partial<SoldRow> = {}): SoldRow => ({
  barcode,
  sales_30_days: null,
  sales_30_days_state: 'pending',
  ...changes,
});
/**
 * Barcode and gid are the same number, so pages overlap exactly when their ranges do.
 */
const page = (count: number, first = 0): InquiryRow[] =>
  Array.from({ length: count }, (_, index) => ({ barcode: String(first + index), gid: first + index }));
const refusal = (status: number): ApiError => new ApiError(status, { message: 'no' });

/**
 * Hands out the replies in order and throws those that are errors. The requests are noted as
 * offset+limit, so `100+100` is the second page of a host limited to 100.
 */
async function list(...replies: unknown[]) {
  const asked: string[] = [];
  const rows: SoldRow[] = [];
  const read = async (limit: number, offset: number): Promise<unknown> => {
    asked.push(`${offset}+${limit}`);
    const reply = replies.shift();
    if (reply instanceof Error) throw reply;
    return reply;
  };
  await listMatches(rows, { read, goesOn: () => true, onRows: () => {} });
  return { asked, codes: rows.map(({ barcode }) => barcode) };
}

describe('the products of a sales inquiry', () => {
  // In the second case 100 products answer a request for 300, which lowers the size to 100; the 30
  // that follow are fewer than that and end the list. In the third the refused request is repeated
  // at the same offset.
  it.each<[string, unknown[], string[], number]>([
    ['pages of 300', [page(300), page(20, 300)], ['0+300', '300+300'], 320],
    ['a host that gives 100 at a time', [page(100), page(30, 100)], ['0+300', '100+100'], 130],
    ['a host that refuses 300', [refusal(422), page(40)], ['0+300', '0+100'], 40],
    ['a host that says whether more follow', [{ items: page(5), has_more: false }], ['0+300'], 5],
  ])('come from %s', async (_, replies, asked, count) => {
    const found = await list(...replies);
    expect(found.asked).toEqual(asked);
    expect(found.codes).toHaveLength(count);
  });

  // The second product shares gid 7 with the first and is dropped. The last one has no number, and
  // its barcode equals the one before it once trimmed.
  it('are listed once each, told apart by their number, else by their barcode', async () => {
    const found = await list([
      { barcode: '1', gid: 7 },
      { barcode: '2', gid: 7 },
      { barcode: '3', source_row: 9 },
      { barcode: '4' },
      { barcode: ' 4 ' },
    ]);
    expect(found.codes).toEqual(['1', '3', '4']);
  });

  // In the first case all 300 keys are already known, which would otherwise go on without end. The
  // second lacks `has_more`, so nobody can tell whether the list is complete.
  it.each<[string, unknown[]]>([
    ['the same page again', [page(300), page(300)]],
    ['a page without its end', [{ items: page(3) }]],
    ['an empty page with more to come', [{ items: [], has_more: true }]],
    ['a second refusal', [refusal(422), refusal(422)]],
  ])('fail on %s', async (_, replies) => {
    await expect(list(...replies)).rejects.toThrow();
  });
});

describe('the figures of a sales inquiry', () => {
  const reads = (read: (codes: string[]) => Promise<unknown>, isStopped = () => false) => ({
    read,
    isCurrent: () => true,
    isStopped,
    onBatch: () => {},
    onFigures: () => {},
  });

  // The 102 rows make batches of 100 and 2. The second asks for one code only, as `KG-1` is
  // filtered out, yet that row still counts as completed and failed.
  it('are read for a hundred products at a time, and only for real barcodes', async () => {
    const rows = [...page(101, 1).map(({ barcode }) => row(barcode)), row('KG-1')];
    const asked: string[][] = [];
    const totals = await readFigures(
      rows,
      reads(async (codes) => {
        asked.push(codes);
        return { items: Object.fromEntries(codes.map((code) => [code, { sales_30_days: Number(code) }])) };
      }),
    );
    expect(asked.map(({ length }) => length)).toEqual([100, 1]);
    expect(totals).toEqual({ completed: 102, failed: 1, error: '' });
    expect(rows.at(-1)?.sales_30_days_state).toBe('failed');
  });

  // The first 100 rows count as completed although they failed. The other 50 are never asked for
  // and stay pending.
  it('end with the first batch that an old database host refuses', async () => {
    const rows = page(150).map(({ barcode }) => row(barcode));
    const totals = await readFigures(
      rows,
      reads(() => Promise.reject(refusal(404))),
    );
    expect(totals).toEqual({ completed: 100, failed: 100, error: '数据库主机需更新后才能批量查询' });
    expect(rows[149]?.sales_30_days_state).toBe('pending');
  });

  // The stop comes while the reply is on its way, so this covers the check between receiving
  // figures and applying them.
  it('of the batch under way are not used after a stop', async () => {
    const rows = [row('1')];
    let isStopped = false;
    const read = async (): Promise<unknown> => {
      isStopped = true;
      return { items: { 1: { sales_30_days: 5 } } };
    };
    const totals = await readFigures(
      rows,
      reads(read, () => isStopped),
    );
    expect(totals.completed).toBe(0);
    expect(rows[0]?.sales_30_days).toBeNull();
  });
});

it('puts the best sellers first and says what was sold of each', () => {
  const rows = [
    row('a'),
    row('b', { sales_30_days: 3, sales_30_days_state: 'complete' }),
    row('c', { sales_30_days_state: 'failed' }),
    row('d', { sales_30_days: 1234.5, sales_30_days_state: 'complete' }),
  ];
  const ordered = salesInquiryRows(rows);
  expect(ordered.map(({ barcode }) => barcode)).toEqual(['d', 'b', 'a', 'c']);
  // Products without a figure are ranked too, after the others, as soon as one figure is known.
  expect(ordered.map(inquirySalesRank)).toEqual([1, 2, 3, 4]);
  expect(ordered.map(inquirySalesValue)).toEqual(['售出 1.234,5', '售出 3', '待读取', '读取失败']);
  // With no figure at all nobody gets a rank, and the ranks of the earlier list are gone.
  expect(salesInquiryRows([row('a')]).map(inquirySalesRank)).toEqual([undefined]);
});
