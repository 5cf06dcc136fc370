/*
 * Looks every five seconds for planned crawls that are due, starts them and writes their outcome
 * back to crawl_schedules. The table is the only state, so plans outlast a restart. For each due
 * row the next time is stored first; then the crawl is either started or, if its time is too long
 * past, noted as missed. A started crawl goes on in the background while the loop takes the next
 * row.
 */
import type { CrawlerSchedule } from '../../../contract/purchase';
import type { Id } from '../../../contract/values';
import { findResource } from '../../database/grants';
import { refusalFor } from '../../requests/errors';
import type { Shop } from '../../shop';
import { storeTime } from '../../store/store-time';
import { startCrawl } from '../price-sources';
import { findRun } from '../runs/run-records';
import { interrupted } from '../runs/runs';
import { type ScheduleRow, scheduleOf } from './schedules';
import { nextTime } from './times';

/** A server that was just started anew still keeps its word; later the prices would surprise somebody. */
const graceMs = 10 * 60_000;

/** "24/12 09:30" on the shop's clock. */
const shownTime = (at: number): string => storeTime(at).replace(/^\d+-(\d+)-(\d+) (\d+:\d+).*/, '$2/$1 $3');

/** A full disk, for instance: the others still have their time. */
const report = (error: unknown): void => console.error('Planned crawls:', error);

/** Starts the crawls whose time has come. */
export class CrawlScheduler {
  /**
   * Kept only so that close can clear it; being unref'd, it doesn't keep the process alive.
   */
  private readonly timer: NodeJS.Timeout;

  constructor(private readonly shop: Shop) {
    // What an earlier start of the server was reading has ended with it.
    shop.db
      .prepare(`UPDATE crawl_schedules SET status = 'failed', error = ? WHERE status = 'running'`)
      .run('服务器重新启动，采集中断了。');
    this.timer = setInterval(() => {
      try {
        this.startDue();
      } catch (error) {
        report(error);
      }
    }, 5000).unref();
  }

  close(): void {
    clearInterval(this.timer);
  }

  private startDue(): void {
    const now = this.shop.now();
    // A one-time schedule must still be pending, because its scheduled_for stays in the past after
    // it has run; any other status keeps it from starting again.
    const due = this.shop.db
      .prepare<[number], ScheduleRow>(
        `SELECT * FROM crawl_schedules
         WHERE enabled AND scheduled_for <= ? AND status <> 'running' AND (repeat_mode <> 'once' OR status = 'pending')`,
      )
      .all(now);
    for (const schedule of due) {
      // The row in hand keeps its old scheduled_for, which the lines below compare and show.
      // Storing the next time first means that a crawl that fails at once isn't due again at the
      // next tick.
      this.planNext(schedule, now);
      if (now - schedule.scheduled_for <= graceMs) this.run(schedule).catch(report);
      else this.note(schedule.id, 'missed', `${shownTime(schedule.scheduled_for)} 系统当时没有运行，错过了这次采集。`);
    }
  }

  private planNext(schedule: ScheduleRow, now: number): void {
    // Passes over all the times that went by: a daily schedule after three days of standstill is
    // noted as missed once, not three times. A one-time schedule gets null and keeps its time.
    const next = nextTime(schedule.scheduled_for, scheduleOf(schedule), now);
    if (next !== null)
      this.shop.db.prepare('UPDATE crawl_schedules SET scheduled_for = ? WHERE id = ?').run(next, schedule.id);
  }

  private async run({ id, resource_id, supplier, branch }: ScheduleRow): Promise<void> {
    const { shop } = this;
    try {
      const resource = findResource(shop.db, resource_id);
      if (!resource || !shop.host.reaches(resource)) return this.note(id, 'failed', '门店电脑当时没有响应。');
      const runId = startCrawl(shop, resource_id, supplier, branch);
      // Up to here nothing is awaited, so the row is marked as running before startDue turns to
      // the next one.
      this.note(id, 'running', null);
      await shop.crawls.ended(runId);
      const run = findRun(shop.stores.of(resource_id), shop.now(), runId);
      // A run that can't be found, or that ended without a finishing time, counts as interrupted.
      const { status, error = null } = run?.finished_at ? run : interrupted;
      this.note(id, status === 'completed' || status === 'partial' ? status : 'failed', error);
    } catch (error) {
      // A refusal has a message meant for the user and isn't logged; other errors go to the log,
      // and the user reads a general sentence.
      if (!refusalFor(error)) report(error);
      this.note(id, 'failed', refusalFor(error)?.message ?? '采集没有开始，请稍后重试。');
    }
  }

  private note(id: Id, status: CrawlerSchedule['status'], error: string | null): void {
    this.shop.db.prepare('UPDATE crawl_schedules SET status = ?, error = ? WHERE id = ?').run(status, error, id);
  }
}
