/*
 * Checks the detection on its own, with fake timers and three mocks that record what it reports.
 * The cases cover a shared run, the two time limits, the three ways to end a run from outside, and
 * a failing task. The mocks are shared by all tests and cleared before each, so call counts hold
 * for one test only, but add up within it.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { DetectionRun } from '../services';
import { createDatabaseDetection } from './detection';

const pending = vi.fn();
const failed = vi.fn();
const settled = vi.fn();
const start = () => createDatabaseDetection({ pending, failed, settled });
const never = () => new Promise<never>(() => {});

beforeEach(() => {
  vi.useFakeTimers();
  vi.clearAllMocks();
});
afterEach(() => vi.useRealTimers());

it('shares one check with everyone who asks while it runs', async () => {
  const detection = start();
  const second = vi.fn();
  const first = detection.run(async () => 'answer');
  expect(detection.run(second)).toBe(first);
  expect(detection.whenSettled()).toBe(first);
  await expect(first).resolves.toBe('answer');
  expect(second).not.toHaveBeenCalled();
  expect(pending).toHaveBeenCalledOnce();
  expect(settled).toHaveBeenCalledOnce();
  expect(detection.whenSettled()).toBeUndefined();
});

it('gives each step 12 seconds and the whole check 24', async () => {
  const detection = start();
  const stuck = detection.run(never);
  // The expectation is attached before the timers move, so that the rejection finds a handler when
  // it comes.
  const stuckFailure = expect(stuck).rejects.toMatchObject({ code: 'DB_DETECTION_TIMEOUT' });
  await vi.advanceTimersByTimeAsync(11_999);
  expect(failed).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(1);
  await stuckFailure;
  expect(failed).toHaveBeenCalledOnce();
  expect(settled).toHaveBeenCalledOnce();

  const slow = detection.run(async (run: DetectionRun) => {
    // The checkpoint at 10 s allows 12 s more, up to 22 s. The one at 20 s gets only the 4 s left
    // of 24, so the check ends at 24 s and not at 32.
    for (;;) {
      await new Promise((resolve) => setTimeout(resolve, 10_000));
      run.checkpoint();
    }
  });
  const slowFailure = expect(slow).rejects.toMatchObject({ code: 'DB_DETECTION_TIMEOUT' });
  await vi.advanceTimersByTimeAsync(23_999);
  expect(failed).toHaveBeenCalledOnce();
  await vi.advanceTimersByTimeAsync(1);
  await slowFailure;
  expect(failed).toHaveBeenCalledTimes(2);
});

it.each([
  ['invalidate', 'DB_DETECTION_CHANGED', pending],
  ['suspend', 'DB_DETECTION_BACKGROUND', settled],
  ['dispose', 'DB_DETECTION_STOPPED', settled],
] as const)('%s ends a running check, whose late result then changes nothing', async (end, code, report) => {
  const detection = start();
  const version = detection.version();
  let run: DetectionRun | undefined;
  let finish = (_error: Error) => {};
  const answer = detection.run((context) => {
    run = context;
    return new Promise((_resolve, reject) => {
      finish = reject;
    });
  });
  // The task starts in a microtask, so `run` and `finish` are filled only after this wait.
  // Clearing the mocks next leaves just the reports of the ending to count.
  await vi.advanceTimersByTimeAsync(0);
  vi.clearAllMocks();
  detection[end]();
  expect(run?.signal.reason).toMatchObject({ code });
  expect(run?.isCurrent()).toBe(false);
  await expect(answer).resolves.toBeUndefined();
  finish(new Error('too late'));
  await vi.advanceTimersByTimeAsync(60_000);
  expect(report).toHaveBeenCalledOnce();
  expect(failed).not.toHaveBeenCalled();
  expect(pending.mock.calls.length + settled.mock.calls.length).toBe(1);
  // Starting adds one and ending adds another, so the version is two higher.
  expect(detection.version()).toBeGreaterThan(version + 1);
});

it('reports a failure of the task, and can run again', async () => {
  const detection = start();
  const error = new Error('refused');
  await expect(detection.run(() => Promise.reject(error))).rejects.toBe(error);
  expect(failed).toHaveBeenCalledWith(error);
  await expect(detection.run(async () => 'answer')).resolves.toBe('answer');
});
