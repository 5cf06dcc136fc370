import { $ } from '../../core/dom';
import { runPageTask } from '../workbench-state/tasks';

/** Runs what a key stands for. */
export async function press(key: HTMLButtonElement, task: () => unknown): Promise<void> {
  await runPageTask(task);
  if (document.activeElement !== document.body) return;
  // No key could be pressed meanwhile, and this one may be gone: who works by keyboard goes on from what is next.
  const isThere = key.isConnected && !key.hidden && !key.disabled;
  (isThere ? key : $('#lpFlowHint'))?.focus({ preventScroll: true });
}
