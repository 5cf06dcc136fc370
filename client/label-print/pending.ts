import { $ } from '../core/dom';
import { isAndroidApp } from '../core/host/mode';
import { areaReady } from '../core/later-areas';
import type { LabelPrinting } from './services';

/** The phone can't print labels yet: to the editor there is never a printer. */
async function refuse(): Promise<never> {
  throw new Error('手机打印价签还没有开放');
}

const pending: LabelPrinting = {
  editorConnection: async () => ({ connected: false }),
  prepareEditorPrint: refuse,
  printEditorProduct: refuse,
  hasPendingOutput: () => false,
  async open() {
    await areaReady('labels');
    if (window.VarnoLabelPrinting !== pending) await window.VarnoLabelPrinting?.open();
  },
  leave: () => {},
};

export function publishLabelPrintPending(): void {
  window.VarnoLabelPrinting = pending;
  // Open everywhere but in the phone's app.
  if (!isAndroidApp()) $('#labels .not-built')?.remove();
}
