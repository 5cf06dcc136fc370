/*
 * Feeds `readList` replies cut at fixed byte counts, regardless of letters and records, and
 * expects exactly the value that was serialised, or a rejection when the end is missing.
 */
import { expect, test } from 'vitest';
import { readList } from './long-list';

/** Names like these look like the end of a record, and some letters take several bytes. */
const names = ['},{"', '","}]', 'Ñandú 商品', '"},{"a":[{"b":1},{"', ''];
/**
 * Long enough to pass the reader's threshold of 100,000 characters several times over.
 */
const records = Array.from({ length: 9000 }, (_, index) => ({
  barcode: String(index),
  name: names[index % names.length],
  supplier_codes: [{ a: index }, { a: '},{"' }],
}));

/** Arrives in pieces that end anywhere. */
function reply(text: string, pieceLength: number): Response {
  const bytes = new TextEncoder().encode(text);
  let start = 0;
  return new Response(
    new ReadableStream({
      pull(stream) {
        if (start >= bytes.length) return stream.close();
        stream.enqueue(bytes.slice(start, start + pieceLength));
        start += pieceLength;
      },
    }),
  );
}

test.each([
  ['a long list', records],
  ['a short list', records.slice(0, 3)],
  ['an empty list', []],
  ['a list within a record', { store_id: '},{"', count: 9000, items: records, rules: records.slice(0, 3000) }],
  ['a list deep within a record', { shop: { items: records } }],
])('%s is what it was sent as', async (_name, value) => {
  // The first piece of 65,521 bytes stays below that threshold; the second brings about 131,000,
  // and records are taken over for the first time.
  expect(await readList(reply(JSON.stringify(value), 65_521))).toEqual(value);
});

test('a list that was cut off is refused, not shown in part', async () => {
  const text = JSON.stringify(records);
  // Earlier records have been parsed by then, but the rest lacks its closing bracket, so the last
  // `JSON.parse` throws.
  await expect(readList(reply(text.slice(0, -40_000), 65_536))).rejects.toThrow(SyntaxError);
});
