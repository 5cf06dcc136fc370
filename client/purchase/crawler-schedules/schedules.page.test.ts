/*
 * Tests the schedule editor together with the code that reads it, on a page holding one wholesaler
 * with two branches. A stub in place of the server answers reads from `known` and collects what is
 * to be created in `created`. Before each test both are emptied, the clock is put back and the
 * editor is drawn anew, so tests set up only what differs.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { CrawlerSchedule, CrawlerScheduleRequest } from '../../../contract/purchase';
import { setHtml } from '../../core/dom';
import type { ApiOptions } from '../../core/requests/options';
import { received } from '../../core/requests/received-under-test';
import { provide } from '../../core/services';
import { element } from '../../ui/page-under-test';
import { initializeScheduleEditors, scheduleArea, switchScheduleMode } from './editor';
import { addSchedulesFromEditor } from './schedules';

let known: Partial<CrawlerSchedule>[];
let created: CrawlerScheduleRequest[];

/**
 * A request with a body is a creation and is recorded; one without is a read of the existing
 * schedules.
 */
const api = async (_: string, { json }: ApiOptions = {}): Promise<unknown> =>
  json ? created.push(received(json)) : known;

const add = (): Promise<void> => addSchedulesFromEditor(element<HTMLButtonElement>('[data-add-schedule]'));
const shownModes = (): (string | undefined)[] =>
  [...document.querySelectorAll<HTMLElement>('[data-schedule-mode-panel]:not(.hidden)')].map(
    ({ dataset }) => dataset.scheduleModePanel,
  );

function repeat(mode: string, ...days: number[]): void {
  // Assigning a value fires no event, so the change is dispatched by hand for the panels to
  // switch. The days are ticked afterwards.
  const list = element<HTMLSelectElement>('[data-schedule-repeat]');
  list.value = mode;
  list.dispatchEvent(new Event('change', { bubbles: true }));
  for (const day of days) element<HTMLInputElement>(`[type="checkbox"][value="${day}"]`).checked = true;
}

// Registered once for the whole file: the document outlives the body that is redrawn before each
// test.
document.addEventListener('change', switchScheduleMode, true);

beforeEach(() => {
  // Only Date is faked, so promises and timers go on as usual. The shop's clock stands at noon on
  // a Monday.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-01-05T12:00:00-03:00') });
  provide({ api: api as never, notice: () => {}, loadSchedules: async () => {} });
  known = [];
  created = [];
  setHtml(document.body, scheduleArea('luvik', { label: '配送区域', names: ['AMBA', 'Interior'] }));
  initializeScheduleEditors();
});

test('every chosen day becomes a schedule of its own, and only the fields of that way to repeat are there', async () => {
  expect(shownModes()).toEqual(['once']);
  repeat('weekly', 0, 6);
  expect(shownModes()).toEqual(['weekly']);
  element<HTMLSelectElement>('[data-schedule-branch]').value = 'Interior';
  await add();
  const common = { supplier: 'luvik', branch: 'Interior', repeat_mode: 'weekly' };
  // At noon Monday's 09:30 has passed, so day 0 moves a week on to the 12th, while Sunday, day 6,
  // is the 11th. The order is that of the weekday rows, not of the dates.
  expect(created).toEqual([
    { ...common, scheduled_for: '2026-01-12T09:30:00-03:00', weekdays: [0] },
    { ...common, scheduled_for: '2026-01-11T09:30:00-03:00', weekdays: [6] },
  ]);
});

test('once means the time on the clock of the shop, at first in an hour', async () => {
  await add();
  // Without seconds, as such inputs give it; the expected time ends in ":00" all the same. The
  // first add used the preset, noon plus an hour.
  element<HTMLInputElement>('[data-schedule-once]').value = '2026-01-06T07:05';
  await add();
  const times = created.map(({ scheduled_for }) => scheduled_for);
  expect(times).toEqual(['2026-01-05T13:00:00-03:00', '2026-01-06T07:05:00-03:00']);
});

test('a wholesaler has eight schedules that still have something to do', async () => {
  const daily: Partial<CrawlerSchedule> = { supplier: 'luvik', repeat_mode: 'daily', enabled: true };
  const once: Partial<CrawlerSchedule> = { ...daily, repeat_mode: 'once' };
  // Six daily ones and the pending one make 7. The completed, the disabled and the other
  // supplier's don't count, which leaves room for one: two weekdays are refused, a single daily
  // schedule goes through.
  known = [
    ...Array.from({ length: 6 }, () => daily),
    { ...once, status: 'pending' },
    { ...once, status: 'completed' },
    { ...daily, enabled: false },
    { ...daily, supplier: 'vital' },
  ];
  repeat('weekly', 1, 2);
  await expect(add()).rejects.toThrow('还可以添加 1 个');
  repeat('daily');
  await add();
  expect(created).toHaveLength(1);
});

test('without a day nothing is asked', async () => {
  repeat('weekly');
  await expect(add()).rejects.toThrow('至少选择一天');
});
