/*
 * Hands out places for reads in three lanes. `acquire` queues a read and resolves with a function
 * that gives its place back; `pump` drops waiting reads that are no longer wanted, then starts
 * what the limits allow. It runs when a read is queued, a place comes back or a signal aborts, and
 * again after a pause while reads wait. A place that isn't given back stays taken.
 */
import type { AndroidReadBudget, ReadLane, ReadPlaceOptions } from '../services';

/** Gives the phone's reads their turn: what the user waits for comes first, and the database is asked little at a time. */

const lanes: readonly ReadLane[] = ['foreground', 'normal', 'background'];
const mostAtOnce = 4;
const mostOfLane: Readonly<Record<ReadLane, number>> = { foreground: 2, normal: 2, background: 1 };
/** Only the foreground goes beyond this. */
const mostUnhurried = 2;
const mostWaiting = 128;
/** Nobody tells the budget when editing has ended or a waiting read is no longer wanted. */
const lookAgainMs = 100;

interface WaitingRead {
  readonly lane: ReadLane;
  readonly signal?: AbortSignal | null;
  readonly isCurrent?: () => boolean;
  grant(giveBack: () => void): void;
  refuse(failure: Error): void;
  stopListening(): void;
}

type CancellationReason = 'request' | 'scope' | 'aborted-before';

function cancellation(reason: CancellationReason): Error {
  const message = reason === 'scope' ? '账号或商品数据库已切换，这次读取已取消' : '读取已取消';
  return Object.assign(new DOMException(message, 'AbortError'), { readCancellationReason: reason });
}

function queueFull(): Error {
  const failure = new Error('当前读取任务较多，请稍后重试');
  return Object.assign(failure, { name: 'ReadQueueFullError', code: 'ANDROID_READ_QUEUE_FULL', status: 429 });
}

export function createAndroidReadBudget({
  editing = () => false,
}: {
  editing?: () => boolean;
} = {}): AndroidReadBudget {
  const running: Record<ReadLane, number> = { foreground: 0, normal: 0, background: 0 };
  const waiting: WaitingRead[] = [];
  let timer: ReturnType<typeof setTimeout> | undefined;
  let isPumping = false;

  const total = (): number => running.foreground + running.normal + running.background;

  // With two normal reads running, a background read has to wait although its own lane is empty,
  // while a foreground read still gets in as the third.
  function mayStart(lane: ReadLane): boolean {
    if (total() >= mostAtOnce || running[lane] >= mostOfLane[lane]) return false;
    if (lane === 'foreground') return true;
    return running.normal + running.background < mostUnhurried && (lane !== 'background' || !editing());
  }

  function leave(read: WaitingRead): void {
    waiting.splice(waiting.indexOf(read), 1);
    read.stopListening();
  }

  function start(read: WaitingRead): void {
    const { lane } = read;
    leave(read);
    running[lane] += 1;
    // Only the first call gives the place back; a second would push the count too low and let too
    // many reads in.
    let isHeld = true;
    read.grant(() => {
      if (!isHeld) return;
      isHeld = false;
      running[lane] -= 1;
      pump();
    });
  }

  function refuseUnwanted(): void {
    // A copy, because `leave` takes reads out of `waiting` on the way.
    for (const read of [...waiting]) {
      const isAborted = read.signal?.aborted === true;
      if (!isAborted && read.isCurrent?.() !== false) continue;
      leave(read);
      read.refuse(cancellation(isAborted ? 'request' : 'scope'));
    }
  }

  function pump(): void {
    // A callback asked during a pass, such as `isCurrent`, may lead back here, and a nested pass
    // would change the queue under the outer one.
    if (isPumping) return;
    isPumping = true;
    clearTimeout(timer);
    try {
      refuseUnwanted();
      for (const lane of lanes) {
        for (const read of waiting.filter((other) => other.lane === lane)) {
          // `mayStart` depends on the lane alone, so the first read that can't start ends the turn
          // of its lane.
          if (!mayStart(lane)) break;
          start(read);
        }
      }
      if (waiting.length > 0) timer = setTimeout(pump, lookAgainMs);
    } finally {
      isPumping = false;
    }
  }

  function acquire({ lane: wanted = 'normal', signal, isCurrent }: ReadPlaceOptions = {}): Promise<() => void> {
    // An unknown lane counts as normal.
    const lane = lanes.find((known) => known === wanted) ?? 'normal';
    if (signal?.aborted) return Promise.reject(cancellation('aborted-before'));
    if (isCurrent?.() === false) return Promise.reject(cancellation('scope'));
    if (waiting.length >= mostWaiting) return Promise.reject(queueFull());
    return new Promise((grant, refuse) => {
      // One listener for each: several reads may share a signal.
      const noticeAbort = (): void => pump();
      const stopListening = (): void => signal?.removeEventListener('abort', noticeAbort);
      waiting.push({ lane, signal, isCurrent, grant, refuse, stopListening });
      signal?.addEventListener('abort', noticeAbort);
      pump();
    });
  }

  return {
    acquire,
    // Resolves once a background read could start, and gives the place straight back: the caller
    // learns of a quiet moment but holds nothing.
    async idle(options = {}) {
      const giveBack = await acquire({ ...options, lane: 'background' });
      giveBack();
    },
    pump,
    isEditing: editing,
    snapshot: () => ({ running: total(), queued: waiting.length }),
  };
}
