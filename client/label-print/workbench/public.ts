import { $ } from '../../core/dom';
import { page } from '../workbench-state/page';
import { switchLabelPage } from '../workbench-state/sub-pages';
import { syncLabelPageContext } from './context-watch';
import { leaveLabelPage } from './showing';

const hasPendingOutput = (): boolean =>
  page.busy || page.job !== null || page.recovery !== null || page.pendingReprint !== null;

async function open(): Promise<void> {
  switchLabelPage('print');
  $('[data-tab="labels"]')?.click();
  await syncLabelPageContext({ force: true });
  const panel = $('#labels');
  panel?.classList.add('active');
  panel?.removeAttribute('hidden');
  panel?.scrollIntoView();
}

/** The editor's members stay as they are: they belong to the phone's printer. */
export function publishLabelPrinting(): void {
  const { VarnoLabelPrinting: before } = window;
  if (before) window.VarnoLabelPrinting = { ...before, open, leave: leaveLabelPage, hasPendingOutput };
}
