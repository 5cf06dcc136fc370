/*
 * Checks how facts about the connection become the state and text of the top bar, and how a
 * device's role is derived. The functions are pure, so no page is needed.
 */
import { describe, expect, test } from 'vitest';
import { type ConnectionFacts, surfaceOf, wireState, wireText } from './surface-status';

/**
 * A healthy connection on the store network. Each row overrides only the facts it is about, so the
 * expected result follows from those.
 */
const connected: ConnectionFacts = {
  pending: false,
  mode: 'lan',
  resourceId: '4',
  localFailure: false,
  catalogFailure: false,
  androidCatalog: false,
  phoneBackup: false,
};

describe('the wire in the top bar', () => {
  test.each<[string, Partial<ConnectionFacts>, string, string]>([
    ['on the store network', {}, 'connected', '局域网已连接'],
    ['through the server', { mode: 'remote' }, 'connected', '远程已连接'],
    ['before the first check', { pending: true, mode: undefined }, 'pending', '正在连接…'],
    ['while a failed connection is tried again', { pending: true, mode: 'unavailable' }, 'pending', '正在连接…'],
    ['without a way to the database', { mode: 'unavailable' }, 'failed', '连接失败'],
    ['after a refused catalogue read', { catalogFailure: true }, 'failed', '连接失败'],
    ['without any database', { mode: 'unavailable', resourceId: '' }, 'failed', '未连接数据库'],
  ])('%s', (_, facts, state, text) => {
    const now = { ...connected, ...facts };
    // State and text are compared together because some rows differ in the text alone: both
    // unavailable rows are `failed`, but an empty `resourceId` changes the wording.
    expect([wireState(now), wireText(now)]).toEqual([state, text]);
  });
});

test('a store host that is switched off shows itself as a client', () => {
  expect(surfaceOf({ mode: 'store_host', enabled: false })).toBe('client');
  expect(surfaceOf({ mode: 'store_host', enabled: true })).toBe('host');
  // A device of which nothing is known counts as a client.
  expect(surfaceOf(undefined)).toBe('client');
});
