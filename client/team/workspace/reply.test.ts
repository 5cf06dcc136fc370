/*
 * Tests what counts as a store's own answer: ids that may be asked for, a list wrapped like a
 * found store, and people that came along. The refused lists and pages each change one property of
 * a valid one, so that property alone must cause the refusal.
 */
import { expect, test } from 'vitest';
import type { StaffWorkspaceReply, TeamPeopleList } from '../../../contract/people';
import { firstPeople, isStoreId, workspaceOfStore } from './reply';

const list = {
  enabled: true,
  can_create: true,
  can_enable: false,
  items: [],
  legacy_pending: [],
} as Partial<TeamPeopleList>;

// The number 7 fails on its type; the pattern alone would match it as '7'.
test.each([
  ['store_1-A', true],
  ['a'.repeat(160), true],
  ['a'.repeat(161), false],
  ['', false],
  ['../enable', false],
  ['tienda ñ', false],
  [7, false],
])('a remembered store %j is asked for by its id: %s', (id, isAsked) => {
  expect(isStoreId(id)).toBe(isAsked);
});

test('a remembered store answers as its database would, unless the answer is another’s', () => {
  expect(workspaceOfStore({ ...list, store_id: 's1' }, 's1', 'r1')).toMatchObject({
    state: 'ready',
    resource_id: 'r1',
    store_id: 's1',
    initial_people: { version: 1, data: { items: [] } },
  });
  expect(() => workspaceOfStore({ ...list, store_id: 's2' }, 's1', 'r1')).toThrow('不是本店');
  // No store_id is accepted by itself, so here the non-boolean enabled decides.
  expect(() => workspaceOfStore({ ...list, enabled: 'yes' }, 's1', 'r1')).toThrow('不是本店');
});

/**
 * The spread comes last, so a case's fields replace those that fit r1 and s1.
 */
const reply = (page: object): StaffWorkspaceReply =>
  ({
    state: 'ready',
    resource_id: 'r1',
    store_id: 's1',
    can_enable: false,
    initial_people: { version: 1, resource_id: 'r1', store_id: 's1', data: list, ...page },
  }) as StaffWorkspaceReply;

test.each([
  ['of this store', {}, true],
  ['of a later form', { version: 2 }, false],
  ['of another store', { store_id: 's2' }, false],
  ['of another database', { resource_id: 'r2' }, false],
  ['without a list', { data: { ...list, legacy_pending: null } }, false],
])('people %s that came with the answer are shown at once: %s', (_which, page, isUsed) => {
  expect(firstPeople(reply(page)) !== null).toBe(isUsed);
});
