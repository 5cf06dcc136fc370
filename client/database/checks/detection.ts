/*
 * Runs a task as a race between its result, a time limit and a cancellation, and hands the same
 * promise to later callers. `current` holds the running check; `version` rises when a check starts
 * and when one is ended from outside, so callers can tell an outdated answer. A check that ends by
 * itself reports `failed` before `settled`. One ended from outside is removed from `current`
 * first, so its own last steps stay silent and `end` reports instead.
 */
import type { DatabaseDetection, DetectionRun } from '../services';
import { type DetectionCode, DetectionError, detectionCodes } from '../trace/detection-codes';

interface DetectionOptions {
  /** A check begins, or a new one must follow. */
  pending(): void;
  failed(error: unknown): void;
  settled?(): void;
  /** For each step. */
  timeoutMs?: number;
  /** For the whole check. */
  maxDurationMs?: number;
}

interface Run {
  controller: AbortController;
  promise: Promise<unknown>;
  timer: ReturnType<typeof setTimeout> | undefined;
  cancel(): void;
}

/**
 * At most one connection check runs at a time, within limits, and everyone who asks meanwhile shares its outcome. A
 * check that was overtaken by events answers nothing and changes nothing.
 */
export function createDatabaseDetection(options: DetectionOptions): DatabaseDetection {
  const { pending, failed, settled = () => {}, timeoutMs = 12_000, maxDurationMs = 24_000 } = options;
  let version = 0;
  let current: Run | null = null;

  function start(task: (run: DetectionRun) => Promise<unknown>): Run {
    version += 1;
    const own = version;
    const startedAt = performance.now();
    const controller = new AbortController();
    let endReason: DetectionError | null = null;
    let cancel = () => {};
    let expire = (_reason: DetectionError) => {};
    const cancelled = new Promise<undefined>((resolve) => {
      cancel = () => resolve(undefined);
    });
    const limit = new Promise<never>((_resolve, reject) => {
      expire = reject;
    });
    const isCurrent = () => current === run && version === own && !controller.signal.aborted;

    const armTimer = () => {
      // After a checkpoint at 20 s, 4 s of the 24 are left, so the timer gets 4 s and not the
      // usual 12.
      const left = Math.max(timeoutMs, maxDurationMs) - (performance.now() - startedAt);
      clearTimeout(run.timer);
      run.timer = setTimeout(
        () => {
          endReason = new DetectionError(detectionCodes.timeout);
          expire(endReason);
        },
        Math.max(0, Math.min(timeoutMs, left)),
      );
    };

    // The task starts once the caller holds the promise that it may share.
    const work = Promise.resolve().then(() => {
      // If `invalidate` follows `run` at once, the check is over before this microtask, and the
      // task is never called.
      if (!isCurrent()) return undefined;
      const checkpoint = () => {
        if (isCurrent()) armTimer();
      };
      return task({ isCurrent, signal: controller.signal, checkpoint });
    });
    const promise = Promise.race([work, limit, cancelled])
      .then(
        (value) => (isCurrent() ? value : undefined),
        (error: unknown) => {
          if (!isCurrent()) return undefined;
          failed(error);
          throw error;
        },
      )
      .finally(() => {
        clearTimeout(run.timer);
        if (current !== run) return;
        current = null;
        // The signal is aborted after a success too, so work the task left running under it stops.
        controller.abort(endReason ?? new DetectionError(detectionCodes.finished));
        settled();
      });

    const run: Run = { controller, promise, timer: undefined, cancel };
    armTimer();
    return run;
  }

  function end(code: DetectionCode, report: () => void): void {
    // Rises and reports even when no check is running, so an answer already handed out becomes
    // outdated as well.
    version += 1;
    const run = current;
    current = null;
    if (run) {
      clearTimeout(run.timer);
      run.controller.abort(new DetectionError(code));
      run.cancel();
    }
    report();
  }

  return {
    run(task) {
      if (current) return current.promise;
      const run = start(task);
      // Must be set before `pending` is called and the task starts, since both may ask for the
      // current check.
      current = run;
      pending();
      return run.promise;
    },
    invalidate: () => end(detectionCodes.changed, pending),
    suspend: () => end(detectionCodes.background, settled),
    dispose: () => end(detectionCodes.stopped, settled),
    whenSettled: () => current?.promise,
    version: () => version,
  };
}
