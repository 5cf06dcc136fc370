/*
 * Feeds prepared replies, page by page, to the reader of whole answers and records each request
 * and the number of rows handed over. The cases cover plain lists, pages with a snapshot, broken
 * answers and an answer nobody waits for any more.
 */
import { expect, test } from 'vitest';
import type { InquiryRow, ProductMatches } from '../../../contract/inquiry';
import { freshMatches } from './whole-answer';

/**
 * Barcodes count on from first: rows(37, 200) gives 201 to 237, so pages do not overlap unless a
 * test wants it.
 */
const rows = (count: number, first = 0): InquiryRow[] =>
  Array.from({ length: count }, (_, place) => ({ barcode: String(first + place + 1) }));
const page = (items: InquiryRow[], has_more: boolean, snapshot_id = 'a') => ({ items, has_more, snapshot_id });

type Reply = InquiryRow[] | Partial<ProductMatches> | null;

/** How many products were handed over, and what was asked for. */
async function read(replies: Reply[], current = () => true) {
  const asked: [number, string][] = [];
  // Stays -1 when nothing is handed over, which an empty answer with its 0 must not be mistaken
  // for.
  let found = -1;
  const isWhole = await freshMatches({
    request: async (offset, snapshotId) => {
      asked.push([offset, snapshotId]);
      // A request beyond the prepared replies gets null, which makes the reading fail.
      return replies.shift() ?? null;
    },
    current,
    onResult: ({ length }) => {
      found = length;
    },
  });
  return { isWhole, found, asked };
}

// The offset is the number of products found so far. Two lists of 100 call for another page, and
// the 37 rows after them end the answer at 237.
test.each<[string, Reply[], number, [number, string][]]>([
  [
    'lists end with a short one',
    [rows(100), rows(100, 100), rows(37, 200)],
    237,
    [
      [0, ''],
      [100, ''],
      [200, ''],
    ],
  ],
  ['an empty list', [[]], 0, [[0, '']]],
  [
    'pages say whether more follow',
    [page(rows(2), true), page(rows(1, 2), false)],
    3,
    [
      [0, ''],
      [2, 'a'],
    ],
  ],
])('%s', async (_name, replies, found, asked) => {
  expect(await read(replies)).toEqual({ isWhole: true, found, asked });
});

// The repeated product is barcode 1, which both pages contain. An empty page that promises more
// would leave the offset where it is, so it has to fail.
test.each<[string, Reply[]]>([
  ['has no products', [null]],
  ['belongs to no state of the shop', [{ items: rows(1), has_more: false }]],
  ['belongs to another state than the first page', [page(rows(1), true), page(rows(1, 1), false, 'b')]],
  ['repeats a product', [page(rows(2), true), page(rows(1), false)]],
  ['has a product without a barcode', [[{ barcode: '' }]]],
  ['is empty though more were promised', [page(rows(1), true), page([], true)]],
])('an answer that %s counts for nothing', async (_name, replies) => {
  await expect(read(replies)).rejects.toThrow();
});

test('nobody is handed an answer that he no longer waits for', async () => {
  let isWanted = true;
  const answer = read([page(rows(1), true), page(rows(1, 1), false)], () => isWanted);
  // One turn lets the first page be read and the second be asked for; the second reply then comes
  // when nobody wants it.
  await Promise.resolve();
  isWanted = false;
  expect(await answer).toMatchObject({ isWhole: false, found: -1 });
});
