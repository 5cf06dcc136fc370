import { errorMessage } from '../../core/requests/error';
import { services } from '../../core/services';
import { page } from './page';
import { setStatus } from './status';

const notLoaded = '打印设置还没有加载好，请稍候，或点击“重新加载”。';

/** A field that a task found wrong: it gets the focus once the task has ended and the fields can be used again. */
let wrongField: HTMLElement | null = null;

export function focusAfterTask(field: HTMLElement | null): void {
  wrongField = field;
}

/**
 * Every action of the user runs in here: one at a time, so that a second press does nothing, and a failure stands in
 * the status line. What concerns only the phone and its printer needs nothing of the shop's.
 */
export async function runPageTask(task: () => unknown, { needsPage = true } = {}): Promise<void> {
  if (page.busy) return;
  if (needsPage && !page.initialised) {
    setStatus(notLoaded, true);
    return;
  }
  const { generation } = page;
  const isCurrent = () => generation === page.generation;
  page.busy = true;
  services.updateLabelControls();
  try {
    await task();
  } catch (error) {
    if (isCurrent()) setStatus(errorMessage(error), true);
  }
  if (!isCurrent()) return;
  page.busy = false;
  services.updateLabelControls();
  wrongField?.focus();
  wrongField = null;
}
