/*
 * Checks that markOfSave hands back the earlier id for equal content, and takes a fresh one from
 * newId as soon as a part of the content differs.
 */
import { expect, test } from 'vitest';
import { markOfSave, type SaveContent } from './id';

const content: SaveContent = {
  place: 'shop|1',
  mode: 'edit',
  barcode: '779',
  body: { retail_price: 10 },
  details: null,
};
let count = 0;
const newId = (): string => `single-${++count}`;

test('the same input is the same save; any change makes another', () => {
  const first = markOfSave(content, {}, newId);
  expect(markOfSave(structuredClone(content), first, newId)).toEqual(first);
  const changes: Partial<SaveContent>[] = [
    { body: { retail_price: 11 } },
    { details: { net_unit: 'g' } },
    { barcode: '780' },
    { place: 'shop|2' },
  ];
  const ids = changes.map((change) => markOfSave({ ...content, ...change }, first, newId).requestId);
  // The first mark took single-1 and the four changes take single-2 to single-5; a reused id would
  // shrink the set.
  expect(new Set([first.requestId, ...ids]).size).toBe(5);
});
