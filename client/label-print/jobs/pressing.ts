import { $ } from '../../core/dom';
import { setWorking } from '../../ui/working-button';
import { runPageTask } from '../workbench-state/tasks';
import { updateControls } from './controls';

/** Runs what a key stands for; the key says so while it takes a while. */
export async function press(key: HTMLButtonElement, task: () => unknown): Promise<void> {
  setWorking(key, true);
  await runPageTask(task);
  setWorking(key, false);
  updateControls();
  if (document.activeElement !== document.body) return;
  // No key could be pressed meanwhile, and this one may be gone: who works by keyboard goes on from what is next.
  const isThere = key.isConnected && !key.hidden && !key.disabled;
  (isThere ? key : $('#lpFlowHint'))?.focus({ preventScroll: true });
}
