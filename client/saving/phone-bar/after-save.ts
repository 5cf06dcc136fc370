import { errorMessage } from '../../core/requests/error';
import { services } from '../../core/services';
import type { StagedPrint } from '../../label-print/services';
import type { AndroidProductActions } from '../services';

const notLoaded = '打印没有加载成功，请刷新页面后重试';

/** It comes out as soon as its printer is there, whatever the user has opened by then. */
export async function printLater(label: StagedPrint): Promise<void> {
  const { VarnoStagedPrintOutbox: outbox } = window;
  if (!outbox) throw new Error(notLoaded);
  await outbox.enqueue(label);
}

/** Whether the phone began to print it while the product was being saved. Fails when somebody must look at the paper. */
export async function isLabelBegun({ id: saveRequestId, savedProductVersion = '' }: StagedPrint): Promise<boolean> {
  const { VarnoImmediateProductPrint: immediate } = window;
  if (!immediate) throw new Error(notLoaded);
  await immediate.saved({ saveRequestId, savedProductVersion });
  return immediate.has(saveRequestId);
}

/** Whoever presses the printer's key has seen to the printer. */
function printNow(label: StagedPrint): Promise<void> {
  window.VarnoStagedPrintOutbox?.resume();
  return printLater(label);
}

async function printUnlessBegun(label: StagedPrint): Promise<void> {
  // What went wrong with a label that was begun its user has heard already.
  if (await isLabelBegun(label).catch(() => true)) return;
  await printNow(label).catch((error: unknown) => {
    services.notice(`商品已保存，价签没有打印：${errorMessage(error)}`, true);
  });
}

export const complete: AndroidProductActions['complete'] = async ({ target, immediate }, label) => {
  if (target !== 'bluetooth') return;
  // The next save doesn't wait for a printer.
  if (immediate) void printUnlessBegun(label);
  else await printNow(label);
};
