/*
 * Draws the paper of a job as a folding list, one entry for each page, with a tick for each label
 * on it. The whole job goes down with each page, because product names and the user's ticks are
 * looked up there. What openSlots still returns for a page decides its fold, its ticks and its
 * keys. No clicks are handled here: the markup only carries the page and slot ids for whoever
 * listens.
 */
import type { LabelPrintJob, LabelPrintPage } from '../../../contract/label-print';
import { html, type Markup } from '../../core/dom';
import { awaitingPaper, statusLabel } from '../jobs-steps/statuses';
import { isOut, openSlots } from './paper-choice';
import { foldArrow, missingFromKey, paperTick } from './paper-tick';

function slots(page: LabelPrintPage, job: LabelPrintJob): Markup {
  const open = new Set(openSlots(page));
  const lines = page.slots.map(({ slot_id, gid, barcode, copies }) => {
    // Both gid and barcode must match; without a match, or with an empty name, the barcode is
    // shown instead.
    const name = job.products.find((product) => product.gid === gid && product.barcode === barcode)?.name || barcode;
    const tick = { id: slot_id, name, isOpen: open.has(slot_id), isOut: isOut(job, slot_id) };
    return html`<li>${paperTick(tick, html`<span class="one-line">${name}</span><small>${copies} 份</small>`)}</li>`;
  });
  return html`<ul class="lp-slots">${lines}</ul>`;
}

function keys({ page_id, status }: LabelPrintPage, isConfirmed: boolean): Markup {
  // Once nothing is open, the confirm key stays but is disabled, while the keys for reprinting and
  // for missing paper go away.
  const isOnPaper = awaitingPaper.has(status) || status === 'CONFIRMED_PRINTED';
  return html`<div class="lp-sheet-keys">
    ${
      isOnPaper &&
      html`<button class="key dense" type="button" data-lp-confirm-page="${page_id}"${isConfirmed && html` disabled`}>确认本页勾选的</button>`
    }
    ${!isConfirmed && html`<button class="key dense" type="button" data-lp-reprint-page="${page_id}">补打本页勾选的</button>`}
    ${!isConfirmed && awaitingPaper.has(status) && missingFromKey(page_id, '从这张起都没有出纸')}
  </div>`;
}

function sheet(page: LabelPrintPage, place: number, job: LabelPrintJob): Markup {
  const { status, confirmed_slots, error } = page;
  const isConfirmed = openSlots(page).length === 0;
  // A page that failed before it was submitted lists its labels only while some are open. Any
  // other status shows just the heading and the error, if there is one.
  const isListed =
    awaitingPaper.has(status) || status === 'CONFIRMED_PRINTED' || (status === 'FAILED_BEFORE_SUBMIT' && !isConfirmed);
  return html`<li class="lp-sheet" data-lp-sheet="${page.page_id}">
    <details${!isConfirmed && html` open`}>
      <summary class="lp-item-head"><b>第 ${place + 1} 张纸</b><span>已确认 ${confirmed_slots.length} / ${page.slots.length}</span>
        <small>${statusLabel(status)}</small>${foldArrow}</summary>
      ${error && html`<p class="lp-problem">${error}</p>`}
      ${isListed && html`${slots(page, job)}${keys(page, isConfirmed)}`}
    </details>
  </li>`;
}

/** Paper with several labels on it: each is confirmed or printed again by its place. */
export const sheets = (pages: readonly LabelPrintPage[], job: LabelPrintJob): Markup =>
  html`<ul class="lp-sheets">${pages.map((page, place) => sheet(page, place, job))}</ul>`;
