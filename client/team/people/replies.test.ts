/*
 * Checks how one reply of the server is turned into what the list shows and decides: which people
 * and older entries pass the filters, whether rights differ between two replies, and whether a
 * list is complete enough to use. The functions under test take plain lists and filters and keep
 * nothing between calls, so no case depends on an earlier one.
 */
import { expect, test } from 'vitest';
import type { LegacyPendingEntry, TeamPeopleList } from '../../../contract/people';
import { listOf, person } from '../people-under-test';
import { isWholeList, legacyToShow, type PeopleFilters, peopleToShow, rightsChanged } from './replies';

const none: PeopleFilters = { search: '', job: '', status: '' };
const wang = person('王建国', { device_name: '肉柜手机', staff_number: '6001' });
const lucia = person('Lucía', {
  device_name: 'Handheld 2',
  staff_number: '2004',
  job_key: 'stocker',
  status: 'disabled',
});

test('shows each person once, however often and under whichever of the two ids she comes', () => {
  // The second has the first one's publicid, which goes before its own id, so the first to come
  // wins. An empty publicid falls back to the id, and whoever has neither is dropped, since the
  // empty identity counts as known from the start.
  const people = [
    wang,
    person('older name', { publicid: '王建国' }),
    person('only an id', { publicid: '' }),
    person('', { display_name: 'nobody' }),
  ];
  expect(peopleToShow(listOf(people), none).map(({ id }) => id)).toEqual(['王建国', 'only an id']);
});

test.each<[string, Partial<PeopleFilters>, string[]]>([
  ['a part of the device, in any case', { search: 'HANDHELD' }, ['Lucía']],
  ['the name', { search: '建国' }, ['王建国']],
  ['a name without its accent, and what a phone’s keyboard adds', { search: 'lucia ' }, ['Lucía']],
  ['the staff number', { search: '600' }, ['王建国']],
  ['the job', { job: 'stocker' }, ['Lucía']],
  ['whether still there', { status: 'active' }, ['王建国']],
  ['all of them together', { search: '600', job: 'stocker' }, []],
])('finds people by %s', (_, filters, found) => {
  const shown = peopleToShow(listOf([wang, lucia]), { ...none, ...filters });
  expect(shown.map(({ id }) => id)).toEqual(found);
});

test('names those of the older program whom nobody has taken over', () => {
  const entry = (id: string, changes: Partial<LegacyPendingEntry>): LegacyPendingEntry => ({
    id,
    operator_id: null,
    display_name: '',
    legacy_name: '',
    number: '12',
    job_key: '',
    status: 'active',
    ...changes,
  });
  // Without filters an operator counts as having taken over only when listed here: 'b' stays
  // because its operator isn't among the items. The names fall back from display_name to
  // legacy_name and then to the placeholder.
  const list = listOf([wang], {
    legacy_pending: [
      entry('taken over', { operator_id: '王建国' }),
      entry('a', { display_name: '王秀英', legacy_name: 'REP 1' }),
      entry('b', { legacy_name: 'REP 2', operator_id: 'somebody who is gone' }),
      entry('c', { number: '17' }),
    ],
  });
  expect(legacyToShow(list, none).map((row) => row.display_name)).toEqual(['王秀英', 'REP 2', '待核对姓名']);
  // The one who took over is left out of this list, not gone.
  const found = legacyToShow({ ...list, items: [] }, { ...none, search: '12' });
  // With a search any operator_id counts as taken over, listed or not, which leaves out 'b' too;
  // 'c' has number 17, so only 'a' matches 12.
  expect(found.map(({ id }) => id)).toEqual(['a']);
});

test.each<[string, Partial<TeamPeopleList>, boolean]>([
  ['a new name', { items: [{ ...wang, display_name: '王大国' }, lucia] }, false],
  ['somebody new', { items: [wang, lucia, person('new')] }, false],
  ['another whom nobody looks at is gone', { items: [wang] }, false],
  ['the one whose card is open is gone', { items: [lucia] }, true],
  ['her card may no longer be edited', { items: [{ ...wang, can_edit: false }, lucia] }, true],
  ['nobody may be added any more', { can_create: false }, true],
  ['a field may no longer be written', { access: { contact: { write: false } } }, true],
])('tells whether rights have changed: %s', (_, change, isChanged) => {
  const before = listOf([wang, lucia]);
  expect(rightsChanged(before, { ...before, ...change }, ['王建国'])).toBe(isChanged);
});

test('takes the card of somebody just added for no change of rights', () => {
  const before = listOf([wang]);
  // Lucía's can_edit is undefined in the list before, so her card is left out of the comparison.
  expect(rightsChanged(before, { ...before, items: [wang, lucia] }, ['王建国', 'Lucía'])).toBe(false);
});

test('takes a list from its caller only when it is whole', () => {
  const list = listOf([]);
  expect(isWholeList(list)).toBe(true);
  expect(isWholeList(null)).toBe(false);
  expect(isWholeList({ ...list, enabled: undefined } as unknown as TeamPeopleList)).toBe(false);
  expect(isWholeList({ ...list, legacy_pending: undefined } as unknown as TeamPeopleList)).toBe(false);
});
