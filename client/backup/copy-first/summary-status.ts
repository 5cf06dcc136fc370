/*
 * Shows how a check stands beside the sales figures in the product editor, and marks the editor's
 * head while the prices come from the phone's copy. showSummaryStatus leaves the phase on the
 * dialog as a data attribute, then builds, refills or removes the status box, and its answer tells
 * whether the figures are visible. No element is held in a variable: the box and the mark are
 * found again by their ids, so repeated calls change what is there. hideSummaryStatus takes all
 * three traces away.
 */
import { $, html, rawHtml, setHtml } from '../../core/dom';
import { editorDialog } from '../../core/navigation/product-editor';
import { icon } from '../../ui/look/icons';
import type { BackupFirstPhase } from './services';
import { summaryOf } from './texts';

/** On the phone the check is told where the sales figures stand, which can't be read without the database either. */

const id = 'backupFirstProductSummaryStatus';

/**
 * The listener is attached only when the box is built; later calls get the known box back with its
 * first retry, so one click never starts two.
 */
function statusIn(summary: Element, retry: () => void): HTMLElement {
  const known = document.getElementById(id);
  if (known) return known;
  const status = document.createElement('div');
  Object.assign(status, { id, className: 'copy-check', role: 'status', ariaLive: 'polite' });
  setHtml(status, html`<p><b></b><span></span></p><button class="key" type="button">重试</button>`);
  status.querySelector('button')?.addEventListener('click', retry);
  summary.append(status);
  return status;
}

/** The figures may be scrolled away: that the prices are the copy's must be seen all the same. */
function markCopy(isCopy: boolean): void {
  const spring = $('#posProductEditor .pos-editor-head > .spring');
  const known = $('#backupFirstProductMark');
  if (!isCopy) known?.remove();
  else if (!known) {
    const mark = Object.assign(document.createElement('span'), {
      id: 'backupFirstProductMark',
      className: 'state wait',
    });
    setHtml(mark, html`${rawHtml(icon('phone', 'small'))}手机备份`);
    spring?.after(mark);
  }
}

/** False where the figures don't show. */
export function showSummaryStatus(phase: BackupFirstPhase, error: string, retry: () => void): boolean {
  const dialog = editorDialog();
  if (dialog) dialog.dataset.backupFirstOverview = phase;
  markCopy(phase === 'failed');
  const summary = $('#posSalesPanel .pos-sales-summary');
  // The mark in the head is already settled at this point, so it appears even where the page has
  // no figures. A phase such as 'ready' takes the box away.
  if (!summary || (phase !== 'checking' && phase !== 'failed')) {
    document.getElementById(id)?.remove();
    return false;
  }
  const status = statusIn(summary, retry);
  status.dataset.phase = phase;
  const { title, detail } = summaryOf(phase, error);
  status.querySelector('b')?.replaceChildren(title);
  status.querySelector('span')?.replaceChildren(detail);
  status.querySelector('button')?.toggleAttribute('hidden', phase !== 'failed');
  // The box can be filled inside a panel that isn't displayed, for which checkVisibility gives
  // false.
  return summary.checkVisibility();
}

export function hideSummaryStatus(): void {
  document.getElementById(id)?.remove();
  markCopy(false);
  delete editorDialog()?.dataset.backupFirstOverview;
}
