/*
 * Imitates a power cut by putting `localStorage` back to an earlier state while the database keeps
 * the later changes, then recovers from there. Cleared storage, by contrast, must bring nothing
 * back.
 */
import { expect, test } from 'vitest';
import { recoverRecords } from './disk';
import { readRecord, recordNames, removeRecord, writeRecord } from './records';

test('what a device has answered is there after a power cut that brings back what the browser had written', async () => {
  writeRecord('sale:1', 'paid');
  const aMinuteAgo = Object.entries(localStorage);
  writeRecord('sale:2', 'paid');
  removeRecord('sale:1');
  writeRecord('sale:3', 'paid');
  localStorage.clear();
  for (const [key, text] of aMinuteAgo) localStorage.setItem(key, text);

  // As another page, which has written nothing yet.
  const { recoverRecords: recoverAtStart } = await import('./disk?anew' as './disk');
  // The module imported anew has an empty `written` set. In this page's own set stand all three
  // sales, so `recoverRecords` would pass over them.
  expect(await recoverAtStart()).toBe(true);
  expect(recordNames('sale:')).toEqual(['sale:2', 'sale:3']);
  expect(readRecord('sale:3', '')).toBe('paid');
  expect(await recoverRecords()).toBe(false);
});

test('a device whose storage was cleared is a new one', async () => {
  writeRecord('sale:4', 'paid');
  localStorage.clear();
  expect([await recoverRecords(), await recoverRecords()]).toEqual([false, false]);
  expect(recordNames('')).toEqual([]);
});
