/*
 * Measures how late the page's timer fires, which long tasks it runs and whether it is hidden.
 * Watching begins with the creation; heartbeat and observer both write to one record, which
 * snapshot can copy at any time. finish ends the watch after a short delay and stop at once; left
 * alone, it ends at the first beat after 30 seconds.
 */
import { type Clock, isDuration, type PageMonitorRecord } from './records';

/** How busy the page itself was while it read: a late answer may have waited for the page and not for the network. */

const beatMs = 100;
const longestWatchMs = 30_000;
/** The last long task is told a little late. */
const lingerMs = 150;
const mostLongTasks = 20;
const shortestLongTask = 50;

export interface PageMonitor {
  finish(): void;
  stop(): void;
  snapshot(): PageMonitorRecord;
}

type MonitoredPage = Pick<Window, 'setInterval' | 'clearInterval' | 'setTimeout' | 'clearTimeout' | 'document'> & {
  PerformanceObserver?: typeof PerformanceObserver;
};

export function createPageMonitor(page: MonitoredPage, clock: Clock = () => performance.now()): PageMonitor {
  const start = clock();
  const record: PageMonitorRecord = {
    long_tasks: [],
    long_task_supported: false,
    max_timer_delay_ms: 0,
    hidden_observed: page.document.hidden,
  };
  let lastBeat = start;
  let isRunning = true;
  let ending: number | undefined;
  let observer: PerformanceObserver | undefined;

  const beat = (): void => {
    const now = clock();
    // Only the time beyond the planned 100 ms counts: 250 ms between two beats are a delay of 150.
    // An early beat gives a negative figure, which Math.max drops.
    record.max_timer_delay_ms = Math.max(record.max_timer_delay_ms, now - lastBeat - beatMs);
    record.hidden_observed ||= page.document.hidden;
    lastBeat = now;
    if (now - start >= longestWatchMs) stop();
  };
  const heartbeat = page.setInterval(beat, beatMs);
  const stop = (): void => {
    // Timer, finish and caller may all come here; only the first call counts.
    if (!isRunning) return;
    isRunning = false;
    // Catches a delay that no beat has told yet: last beat at 400, stop at 900, delay 400.
    record.max_timer_delay_ms = Math.max(record.max_timer_delay_ms, clock() - lastBeat - beatMs);
    page.clearInterval(heartbeat);
    page.clearTimeout(ending);
    observer?.disconnect();
  };
  const takeLongTasks = (entries: PerformanceEntryList): void => {
    // Starts are told from the beginning of the watch, and tasks begun before it are left out.
    const taken = entries
      .filter(({ startTime, duration }) => startTime >= start && duration >= shortestLongTask && isDuration(duration))
      .map(({ startTime, duration }) => ({ start: startTime - start, duration }));
    // Sorted by length and not by time, so that the cut drops the shortest.
    record.long_tasks = [...record.long_tasks, ...taken]
      .sort((one, other) => other.duration - one.duration)
      .slice(0, mostLongTasks);
  };
  try {
    // Not every browser reports long tasks; the flag tells an empty list from one that couldn't be
    // filled.
    if (page.PerformanceObserver?.supportedEntryTypes.includes('longtask')) {
      observer = new page.PerformanceObserver((list) => takeLongTasks(list.getEntries()));
      observer.observe({ type: 'longtask' });
      record.long_task_supported = true;
    }
  } catch {
    // Watching must not cost the reading.
    stop();
  }
  return {
    finish() {
      // A second call doesn't put off the end that the first has set.
      if (isRunning) ending ??= page.setTimeout(stop, lingerMs);
    },
    stop,
    // The list is copied, so a caller can't change the record through it.
    snapshot: () => ({ ...record, long_tasks: [...record.long_tasks] }),
  };
}
