import type { ProductSaveJob } from './job';
import { keyOf, type QueueMemory } from './memory';
import { dueTimeOf } from './retries';
import { mayTakePresentRoute } from './routes';
import { sendJob } from './sending';
import { isSendable } from './standing';

/** Sends what is due, one job at a time, and wakes up for what is due later. Safe to call at any time. */
export async function pump(queue: QueueMemory): Promise<void> {
  leaveChosenRoutes(queue);
  takePresentRoute(queue);
  giveUpRequestsOffRoute(queue);
  if (queue.sending) return;
  const waiting = [...queue.rows.values()].filter(
    (job) => isSendable(job) && queue.isOnRoute(job) && !queue.busy.has(keyOf(job)) && !queue.isHeld(job),
  );
  const now = queue.options.now();
  const dueTime = (job: ProductSaveJob): number => (queue.requested.has(keyOf(job)) ? 0 : dueTimeOf(job, now));
  const next = waiting.find((job) => dueTime(job) <= now);
  if (next) await send(queue, next);
  else wakeAt(queue, waiting.length > 0 ? Math.min(...waiting.map(dueTime)) : null);
}

/** Whoever waits for these hears that they stay on the phone. */
function giveUpRequestsOffRoute(queue: QueueMemory): void {
  for (const key of queue.requested) {
    const row = queue.rows.get(key);
    if (key === queue.sending || (row && queue.isOnRoute(row))) continue;
    queue.requested.delete(key);
    queue.chosenRoutes.delete(key);
    queue.answerNotSent(key);
  }
}

/** Another way is in use by now. */
function leaveChosenRoutes(queue: QueueMemory): void {
  const context = queue.context();
  if (!context?.online) return;
  for (const [key, route] of queue.chosenRoutes) {
    if (route !== context.scope && key !== queue.sending) queue.chosenRoutes.delete(key);
  }
}

/** A save that was begun on the street must not wait for the street again, nor for the user. */
function takePresentRoute(queue: QueueMemory): void {
  const context = queue.context();
  if (!context?.online) return;
  for (const [key, job] of queue.rows) {
    const isAway = isSendable(job) && !queue.isOnRoute(job) && !queue.isTaken(key);
    if (isAway && mayTakePresentRoute(job, context)) queue.chosenRoutes.set(key, context.scope);
  }
}

async function send(queue: QueueMemory, job: ProductSaveJob): Promise<void> {
  const key = keyOf(job);
  queue.sending = key;
  queue.requested.delete(key);
  const claimed = await queue.whileClaimed(key, async () => ({ outcome: await sendJob(queue, job) }));
  // Until the phone is asked again, it counts as sent from there.
  if (!claimed) queue.keep({ ...job, state: 'sending' });
  const outcome = claimed?.outcome;
  queue.sending = null;
  if (outcome) queue.answer(key, outcome);
  else queue.answerNotSent(key);
  queue.notify();
  queueMicrotask(() => void pump(queue));
}

function wakeAt(queue: QueueMemory, at: number | null): void {
  if (queue.timer?.at === at) return;
  if (queue.timer) queue.options.cancelSchedule(queue.timer.handle);
  queue.timer = null;
  if (at === null) return;
  const timer: NonNullable<QueueMemory['timer']> = { at };
  queue.timer = timer;
  timer.handle = queue.options.schedule(
    () => {
      if (queue.timer !== timer) return;
      queue.timer = null;
      void pump(queue);
    },
    Math.max(1, at - queue.options.now()),
  );
}
