/*
 * Stores the planned crawls of a shop and keeps their rules: no active duplicates, a limited
 * number of active ones for each supplier, and no time that is already past when one is added or
 * switched on. Rows hold instants in milliseconds and weekdays as JSON text; scheduleOf turns them
 * into what the client gets. Changes by id go through requireSchedule first, which ties the id to
 * the shop, and times come from nextTime, as they do in the scheduler.
 */
import { randomUUID } from 'node:crypto';
import type { Database } from 'better-sqlite3';
import { type CrawlerSchedule, type CrawlerScheduleRequest, mostSchedules } from '../../../contract/purchase';
import type { Id } from '../../../contract/values';
import { conflict, notFound } from '../../requests/errors';
import { storeInstant } from '../../store/store-time';
import { nextTime } from './times';

/**
 * A row as SQLite returns it: no booleans, no arrays, and the time as a number that can be
 * compared with now.
 */
export interface ScheduleRow extends Omit<CrawlerSchedule, 'scheduled_for' | 'weekdays' | 'enabled'> {
  resource_id: Id;
  scheduled_for: number;
  weekdays: string;
  enabled: 0 | 1;
}

export interface NewSchedule extends Omit<CrawlerScheduleRequest, 'scheduled_for'> {
  scheduledFor: number;
}

/**
 * A one-time schedule is over once it was completed, missed or has failed, though it is still
 * enabled; a repeating one is active as long as it is enabled. The condition yields 1 or 0, so it
 * serves for sorting as well as for filtering.
 */
const isActive = `enabled AND (repeat_mode <> 'once' OR status IN ('pending', 'queued', 'running'))`;

/** In the shop's own time. */
export const scheduleOf = ({ resource_id: _resource, ...row }: ScheduleRow): CrawlerSchedule => ({
  ...row,
  scheduled_for: storeInstant(row.scheduled_for),
  weekdays: JSON.parse(row.weekdays),
  enabled: row.enabled === 1,
});

/** The next one first; what is over comes last. */
export const schedulesOf = (db: Database, resourceId: Id): CrawlerSchedule[] =>
  db
    .prepare<[Id], ScheduleRow>(
      `SELECT * FROM crawl_schedules WHERE resource_id = ? ORDER BY ${isActive} DESC, scheduled_for, id`,
    )
    .all(resourceId)
    .map(scheduleOf);

/** One that there is already isn't added again: the same request may arrive twice. */
export function addSchedule(db: Database, resourceId: Id, schedule: NewSchedule, now: number): CrawlerSchedule {
  const { supplier, branch, repeat_mode, weekdays } = schedule;
  // The time asked for needn't be the first one: from a Monday with weekdays [2, 6] it moves on to
  // Wednesday. The moved time is what is stored and compared with known schedules.
  const first = nextTime(schedule.scheduledFor, schedule, now);
  if (first === null) throw conflict('预约时间已经过去，请选择以后的时间。', 'TIME_PASSED');
  const columns = [resourceId, supplier, branch, first, repeat_mode, JSON.stringify(weekdays)];
  // The search, the count and the insert belong together; in between, another connection could
  // otherwise add the same schedule or take the last place.
  const id = db.transaction((): Id => {
    // branch is compared with IS because it may be null, and = never matches null. A schedule that
    // is switched off doesn't count as known, so a new one is added beside it.
    const known = db
      .prepare<unknown[], Id>(
        `SELECT id FROM crawl_schedules WHERE resource_id = ? AND supplier = ? AND branch IS ? AND scheduled_for = ?
         AND repeat_mode = ? AND weekdays = ? AND ${isActive}`,
      )
      .pluck()
      .get(columns);
    // Comes before the check for room: a repeated request must succeed even when the supplier's
    // places are all taken.
    if (known) return known;
    requireRoom(db, resourceId, supplier);
    const added = randomUUID();
    db.prepare(
      `INSERT INTO crawl_schedules (id, resource_id, supplier, branch, scheduled_for, repeat_mode, weekdays)
       VALUES (?, ?, ?, ?, ?, ?, ?)`,
    ).run(added, ...columns);
    return added;
  })();
  return scheduleOf(requireSchedule(db, resourceId, id));
}

function requireRoom(db: Database, resourceId: Id, supplier: string): void {
  const active = db
    .prepare<[Id, string], number>(
      `SELECT count(*) FROM crawl_schedules WHERE resource_id = ? AND supplier = ? AND ${isActive}`,
    )
    .pluck()
    .get(resourceId, supplier);
  if ((active ?? 0) >= mostSchedules)
    throw conflict(`每个供应商最多 ${mostSchedules} 个定时，请先删除不用的。`, 'TOO_MANY_SCHEDULES');
}

/** `enabled` is what the user saw himself choose; without it the schedule is switched to the other. */
export function toggleSchedule(
  db: Database,
  resourceId: Id,
  id: Id,
  { enabled, now }: { enabled?: boolean; now: number },
): CrawlerSchedule {
  const schedule = requireSchedule(db, resourceId, id);
  // An undefined enabled equals neither true nor false, so it passes on to the switch below.
  if (enabled === (schedule.enabled === 1)) return scheduleOf(schedule);
  if (schedule.enabled) db.prepare('UPDATE crawl_schedules SET enabled = 0 WHERE id = ?').run(id);
  else switchOn(db, schedule, now);
  return scheduleOf(requireSchedule(db, resourceId, id));
}

function switchOn(db: Database, schedule: ScheduleRow, now: number): void {
  // The stored time may have gone by while the schedule was off. Moved past now, it isn't reported
  // as missed at the next tick; a one-time schedule whose time is over can't be switched on.
  const next = nextTime(schedule.scheduled_for, scheduleOf(schedule), now);
  if (next === null) throw conflict('预约时间已经过去，请重新添加定时。', 'TIME_PASSED');
  // The schedule is still off here and so isn't in the count itself.
  requireRoom(db, schedule.resource_id, schedule.supplier);
  db.prepare(
    `UPDATE crawl_schedules SET enabled = 1, status = 'pending', error = NULL, scheduled_for = ? WHERE id = ?`,
  ).run(next, schedule.id);
}

export function removeSchedule(db: Database, resourceId: Id, id: Id): void {
  const { status } = requireSchedule(db, resourceId, id);
  // The scheduler still has to write the outcome of a running crawl to this row.
  if (status === 'running' || status === 'queued') throw conflict('正在采集，请等采集结束后再删除定时。', 'RUNNING');
  db.prepare('DELETE FROM crawl_schedules WHERE id = ?').run(id);
}

/** Of a source that is no more. */
export function removeSchedulesOf(db: Database, resourceId: Id, supplier: string): void {
  db.prepare('DELETE FROM crawl_schedules WHERE resource_id = ? AND supplier = ?').run(resourceId, supplier);
}

function requireSchedule(db: Database, resourceId: Id, id: Id): ScheduleRow {
  // An id that belongs to another shop gives the same answer as one that doesn't exist.
  const schedule = db
    .prepare<[Id, Id], ScheduleRow>('SELECT * FROM crawl_schedules WHERE id = ? AND resource_id = ?')
    .get(id, resourceId);
  if (!schedule) throw notFound('没有找到这个定时，可能已被删除。');
  return schedule;
}
