/*
 * Sends again, one by one, the jobs that allow it, and tells how the run ended. `retryAll` sets
 * the busy flag and redraws, `retryEach` refreshes the engine and works through the ids, and the
 * result is written once the flag is down. The flag and the last drawn place live in the module,
 * so redraws during a run show the right button.
 */
import { $ } from '../../core/dom';
import { services } from '../../core/services';
import { setWorking } from '../../ui/working-button';
import type { ProductSaveJob } from '../queue/job';
import type { ProductSaveQueue } from '../queue/services';
import type { SaveQueueContext } from '../services';
import { isRetryable } from './job-stages';

/** One key sends everything again that can be sent, one after the other. */

interface Tally {
  done: number;
  left: number;
  /** The account or the connection changed before all had their turn. */
  isStopped: boolean;
}

/**
 * Being online is no part of it, so a lost connection alone doesn't clear the progress text.
 */
const placeOf = (context: SaveQueueContext | null): string => JSON.stringify([context?.identity, context?.scope]);
const placeNow = (): string => placeOf(services.productSaveQueueContext());
const key = (): HTMLButtonElement | null => $<HTMLButtonElement>('#productSaveQueueRetryAll');

let isBusy = false;
let lastPlace = '';

function say(text: string): void {
  $('#productSaveQueueProgress')?.replaceChildren(text);
}

export function drawRetryAll(jobs: readonly ProductSaveJob[], context: SaveQueueContext | null): void {
  // A result belongs to the account and connection it was reached under, so it goes when they
  // change.
  if (lastPlace !== placeOf(context)) say('');
  lastPlace = placeOf(context);
  const button = key();
  if (!button) return;
  setWorking(button, isBusy);
  button.textContent = isBusy ? '正在重试…' : '一键重试同步';
  if (!isBusy) button.disabled = !context?.online || !jobs.some((job) => isRetryable(job, context));
}

async function retryEach({ refresh, rows, retry }: ProductSaveQueue): Promise<Tally> {
  const tally: Tally = { done: 0, left: 0, isStopped: false };
  const place = placeNow();
  const mayGoOn = (): boolean => placeNow() === place && services.productSaveQueueContext()?.online === true;
  try {
    await refresh();
  } catch (error) {
    // A failed refresh counts as one left, and the run goes on with the rows the engine has.
    tally.left += 1;
    console.warn('原保存仍保留：', error);
  }
  // Fixed before the loop, so a job that fails again gets one try per run.
  const ids = rows().flatMap((job) => (isRetryable(job, services.productSaveQueueContext()) ? [job.id] : []));
  for (const [index, id] of ids.entries()) {
    if (!mayGoOn()) break;
    // Looked up anew, since earlier sends take time. A job that has gone or is confirmed by now
    // counts as done; one being sent or edited counts in neither number.
    const job = rows().find((row) => row.id === id);
    if (job?.state === 'sending' || job?.state === 'editing') continue;
    if (!job || job.state === 'confirmed') {
      tally.done += 1;
      continue;
    }
    say(`正在重试 ${index + 1} / ${ids.length}`);
    try {
      if ((await retry(id)).ok) tally.done += 1;
      else tally.left += 1;
    } catch (error) {
      tally.left += 1;
      console.warn('原保存仍保留：', error);
    }
  }
  return { ...tally, isStopped: !mayGoOn() };
}

/** `draw` shows the list anew. */
export async function retryAll(engine: ProductSaveQueue, draw: () => void): Promise<void> {
  if (isBusy || !services.productSaveQueueContext()?.online) return;
  isBusy = true;
  draw();
  const { done, left, isStopped } = await retryEach(engine);
  isBusy = false;
  // Each of them was told of by itself.
  window.VarnoSaveResultNotices?.dismiss();
  // Comes before the message, because `drawRetryAll` clears that line when the place has changed.
  draw();
  say(
    isStopped
      ? '账号或连接有变化，已停止重试，没提交的都还在手机上。'
      : `重试完成：已保存 ${done} 件，还剩 ${left} 件。`,
  );
}
