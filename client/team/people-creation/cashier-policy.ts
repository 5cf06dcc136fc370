/*
 * Builds the part of a form that says at which registers, on which days and between which hours a
 * till device may be used. `createPolicyForm` returns the elements to place, the parts by field
 * name, and `policy`, which reads the controls at the moment it is called. `missingInPolicy` then
 * names what such a policy lacks.
 */
import type { CashierPolicy, TeamPeopleList } from '../../../contract/people';
import { createTeamCheck, createTeamField } from '../fields/field';
import { type CheckGroup, createCheckGroup, type FormPart } from './check-group';
import { createFold } from './fold';

/**
 * The position is the value that gets stored: 周一 is 0 and 周日 is 6.
 */
const days = ['周一', '周二', '周三', '周四', '周五', '周六', '周日'];

interface PolicyForm {
  readonly elements: readonly HTMLElement[];
  /**
   * The keys are the names that `missingInPolicy` answers, so a missing entry leads straight to
   * its part.
   */
  readonly parts: Readonly<Record<string, FormPart>>;
  policy(): CashierPolicy;
}

/** Where and when a device of the till may be used. */
export function createPolicyForm(registers: TeamPeopleList['cashier_registers']): PolicyForm {
  const places = registerGroup(registers);
  // All days start ticked. Box values are strings, so `policy` turns them back into numbers.
  const weekdays = createCheckGroup(
    'weekdays',
    '使用日期',
    days.map((day, number) => createTeamCheck(`weekday_${number}`, day, { checked: true, value: String(number) })),
  );
  const from = createTeamField('starts_at', '几点开始', { type: 'time', value: '08:00' });
  const until = createTeamField('ends_at', '几点结束（00:00 为午夜）', { type: 'time', value: '00:00' });
  const times = document.createElement('div');
  times.className = 'team-creator-fields';
  times.append(from.element, until.element);
  // The fold's one-line summary: '每天 08:00–00:00' as the form starts out, or the names of the
  // ticked days once one is taken out.
  const gist = (): string => {
    const ticked = weekdays.ticked().map((number) => days[Number(number)]);
    return `${ticked.length === days.length ? '每天' : ticked.join('、')} ${from.control.value}–${until.control.value}`;
  };
  return {
    elements: [places.element, createFold('收银时间安排', gist, weekdays.element, times)],
    parts: { register_ids: places, weekdays, starts_at: from, ends_at: until },
    policy: () => ({
      weekdays: weekdays.ticked().map(Number),
      starts_at: from.control.value,
      ends_at: until.control.value,
      register_ids: places.ticked(),
    }),
  };
}

function registerGroup(registers: TeamPeopleList['cashier_registers']): CheckGroup {
  const boxes = registers.map(({ id, display_name, number }) =>
    createTeamCheck(`register_${id}`, `${display_name || '收银台'} · ${number || '未编号'}`, { value: id }),
  );
  // With no register there is nothing to tick, so the note says what has to be done first.
  const note = registers.length ? '' : '还没有收银台，请先添加收银台。';
  return createCheckGroup('register_ids', '可以使用的收银台', boxes, note);
}

/** What is missing, by the names of the fields; a device without a place or a time could never sign in. */
export function missingInPolicy({ weekdays, starts_at, ends_at, register_ids }: CashierPolicy): string[] {
  // '00:00' is a text that isn't empty and so counts as given. With no register, one weekday,
  // '08:00' and an empty end, the answer is 'register_ids' and 'ends_at'.
  const isGiven = { register_ids: register_ids.length > 0, weekdays: weekdays.length > 0, starts_at, ends_at };
  return Object.entries(isGiven)
    .filter(([, given]) => !given)
    .map(([name]) => name);
}
