/*
 * Draws the open list from the jobs, the kept drafts and the present context. Each job or draft
 * becomes a `ListRow`, and `drawRows` puts the rows on the page; the summary, the drafts' title
 * and the empty notice follow from the same two arrays. Nothing is remembered between calls, so it
 * can be called after any change.
 */
import { $, setHtml } from '../../core/dom';
import { blank } from '../../ui/look/blank';
import type { ProductSaveJob } from '../queue/job';
import { isSendable } from '../queue/standing';
import type { PendingProductDraft, SaveQueueContext } from '../services';
import { actionsOf, stageOf, stageOfDraft } from './job-stages';
import { drawRows, type ListRow } from './rows';
import { draftNotesOf, jobNotes, keyTextOf } from './texts';

/** The open list: the queue's jobs, and below them the changes that the phone keeps beside it. */

function isLabelPrinted({ id, request }: ProductSaveJob): boolean {
  // The request's own id comes first, the job's id only where the body has none.
  return window.VarnoImmediateProductPrint?.status(request.body.request_id || id)?.state === 'accepted';
}

function rowOfJob(job: ProductSaveJob, context: SaveQueueContext | null): ListRow {
  const mayDiscard = window.VarnoAndroid?.discardEditingProductSaveJob !== undefined;
  // Without that method on the phone's bridge, giving up isn't offered. The filter goes by the
  // name, so a new action of this kind needs the prefix `discard`.
  const actions = actionsOf(job).filter((action) => mayDiscard || !action.startsWith('discard'));
  return {
    key: job.id,
    title: job.name,
    barcode: job.barcode,
    stage: stageOf(job, context),
    notes: jobNotes(job, context, isLabelPrinted(job)),
    keys: actions.map((action) => ({ action, text: keyTextOf(action, job) })),
  };
}

function rowOfDraft(draft: PendingProductDraft): ListRow[] {
  const stage = stageOfDraft(draft);
  const { request_id, barcode, name } = draft;
  return stage ? [{ key: request_id, title: name, barcode, stage, notes: draftNotesOf(draft), keys: [] }] : [];
}

function outlookOf(
  jobs: readonly ProductSaveJob[],
  drafts: readonly PendingProductDraft[],
  context: SaveQueueContext | null,
): string {
  // No context at all counts as offline.
  if (!context?.online) return '修改已保留在手机，等待恢复连接';
  // These wait for the user.
  if (jobs.length === 0 && drafts.length > 0) return '请点最下面的“查看”，逐个同步。';
  // A confirmed job with its cleanup still pending won't vanish by itself, so it counts as
  // stopped.
  const isOnItsWay = (job: ProductSaveJob): boolean =>
    isSendable(job) || job.state === 'sending' || (job.state === 'confirmed' && !job.cleanupPending);
  // With 1 of 3 jobs stopped the sentence names that 1; with 3 of 3 it asks for each to be
  // handled.
  const stopped = jobs.filter((job) => !isOnItsWay(job)).length;
  if (stopped === 0) return '电脑确认后会自动从这里消失。';
  return stopped === jobs.length ? '请逐件处理。' : `其中 ${stopped} 件请您处理，其余会自动消失。`;
}

export function drawList(
  jobs: ProductSaveJob[],
  drafts: PendingProductDraft[],
  context: SaveQueueContext | null,
): void {
  const number = jobs.length + drafts.length;
  const summary = number > 0 ? `共 ${number} 件 · ${outlookOf(jobs, drafts, context)}` : '';
  $('#productSaveQueueSummary')?.replaceChildren(summary);
  const jobRows = jobs.map((job) => rowOfJob(job, context));
  drawRows($('#productSaveQueueJobs'), jobRows);
  drawRows($('#productSaveQueueDrafts'), drafts.flatMap(rowOfDraft));
  $('#productSaveQueueDraftsTitle')?.toggleAttribute('hidden', jobs.length === 0 || drafts.length === 0);
  $('#productSaveQueueFoot')?.toggleAttribute('hidden', drafts.length === 0);
  const empty = $('#productSaveQueueEmpty');
  // The notice is built once and left alone while the list stays empty; rows clear it, so that it
  // can be built again later.
  if (number > 0) empty?.replaceChildren();
  else if (!empty?.hasChildNodes()) setHtml(empty, blank('blank', '没有待同步的商品'));
}
