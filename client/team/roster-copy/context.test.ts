/*
 * Checks which places of the scope, a JSON list, make up the key of the copies, and when there is
 * no context at all.
 */
import { expect, test } from 'vitest';
import { contextOf } from './context';

/**
 * The changes go by place: `{ 6: '' }` empties 'p9' and leaves the other ten parts as they are.
 */
const scope = (changes: Record<number, string> = {}): string => {
  const parts = ['ana', 'cookie', 'shop', 'f1', 'grant', '3', 'p9', 'lan', 'http://10.0.0.2', 'shop', 'shop'];
  return JSON.stringify(Object.assign(parts, changes));
};
const keyOf = (changes?: Record<number, string>) => contextOf({ scope: scope(changes), offline: false })?.key;

test.each([
  ['account', 0],
  ['database', 2],
  ['state of the database', 3],
  ['grant', 4],
  ['version of the grant', 5],
  ['set of rights', 6],
])('another %s has copies of its own', (_what, place) => {
  expect(keyOf({ [place]: 'other' })).not.toBe(keyOf());
});

test('a new sign-in and another way to the shop find the same copies', () => {
  // Places 1, 7 and 8 aren't part of the key, so changing them must not lose the copies.
  expect(keyOf({ 1: 'newer', 7: 'unavailable', 8: '' })).toBe(keyOf());
});

test.each([
  ['nobody has signed in', scope({ 0: '' })],
  ['no database is chosen', scope({ 2: '' })],
  ['nothing gives this device the right', null],
])('there are none when %s', (_why, none) => {
  expect(contextOf({ scope: none, offline: true })).toBeNull();
});

test('the name before the lease is known too', () => {
  // The earlier scope differs only in place 6, so its key must equal one built with that part
  // empty.
  const named = contextOf({ scope: scope(), offline: true, previousScope: scope({ 6: '' }) });
  expect(named).toMatchObject({ legacyKey: keyOf({ 6: '' }), resource: 'shop', online: false });
  expect(contextOf({ scope: scope(), offline: true, previousScope: null })?.legacyKey).toBe('');
});
