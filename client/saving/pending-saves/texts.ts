/*
 * Turns a job or a draft into the sentences and key labels that the user reads. jobNotes gathers
 * up to four notes in a fixed order, label, staging, reason and next step, and drops the empty
 * ones, so a helper answers '' when it has nothing to say. The notes quote keys by their label, so
 * a changed label in keyTexts or keyTextOf has to be changed in the sentences as well.
 */
import type { ProductSaveJob } from '../queue/job';
import { isOfPlace, isStagedEdit, waitsForOtherWay } from '../queue/routes';
import { awaitsReview, failingStep, waitsForAutomaticRetry } from '../queue/standing';
import type { PendingProductDraft, SaveQueueContext } from '../services';
import { actionsOf, type JobAction } from './job-stages';

/** What the list says of a waiting save: what happened to it, and what the user can press. */

function labelNote({ followups }: ProductSaveJob, isLabelPrinted: boolean): string {
  // A job without an editor action counts as 'none' and gets no label note.
  const { target = 'none', immediate } = followups.editorAction ?? {};
  if (target === 'none') return '';
  if (immediate) return isLabelPrinted ? '价签已经交给打印机，重试不会再打一张' : '价签可能没有打印，请看一下打印机';
  return `价签：${target === 'bluetooth' ? '蓝牙打印' : '电脑打印'}；保存确认前尚未打印`;
}

const steps = { netContent: '净含量', image: '照片' };

function reviewNote(job: ProductSaveJob, context: SaveQueueContext | null): string {
  if (context?.online && !isOfPlace(job, context)) return '连回保存时用的连接，才能和已有的商品核对。';
  return '请点“查看”，和已有的商品核对。';
}

/**
 * The first case that fits wins: automatic retry, review, a failing step, then the general advice.
 * If failingStep gives 'image', the note says that only 照片 is missing and names the key “不存照片”,
 * which is the text of skipImage.
 */
function unknownNote(job: ProductSaveJob, context: SaveQueueContext | null): string {
  if (waitsForAutomaticRetry(job)) {
    return `${context?.online ? '过一会儿' : '连上商品数据库后'}会自动再试，不用重新填写。`;
  }
  if (awaitsReview(job)) return reviewNote(job, context);
  const step = failingStep(job);
  if (step) return `商品已经保存，只差${steps[step]}。点“重试”再存一次，不需要就点“不存${steps[step]}”。`;
  const told = '点“重试”再确认，不会重复保存。';
  // Giving up is mentioned only where actionsOf offers it, so the note doesn't point to a key that
  // isn't there.
  if (!actionsOf(job).includes('discardChange')) return told;
  const what = job.mode === 'create' ? '新建' : '修改';
  return `${told}还是不行就点“放弃${what}”，再重新${what}。`;
}

function nextStep(job: ProductSaveJob, context: SaveQueueContext | null): string {
  // Asked before the state, so a job that waits for another connection gets this note whatever its
  // state is.
  if (context && waitsForOtherWay(job, context)) return '保存时用的是另一种连接，连回去后会自动提交。';
  const isCorrectedHere = actionsOf(job).includes('correct');
  switch (job.state) {
    case 'queued':
      return context?.online ? '' : '连上商品数据库后会自动提交。';
    case 'unknown':
      return unknownNote(job, context);
    case 'confirmed':
      return '电脑已经保存，只差手机上的收尾。点“完成”再试一次。';
    case 'failed':
      if (awaitsReview(job)) return reviewNote(job, context);
      return isCorrectedHere ? '请点“修改原输入”，改好再保存。' : '请点“查看”核对，改好再保存。';
    case 'editing':
      return `改到一半还没有保存。点“${isCorrectedHere ? '修改原输入' : '查看'}”继续。`;
    default:
      return '';
  }
}

export function jobNotes(job: ProductSaveJob, context: SaveQueueContext | null, isLabelPrinted: boolean): string[] {
  const isStaged = isStagedEdit(job) && job.state !== 'confirmed';
  // The job's own error goes first; the text about the barcode fills in only when that error is
  // blank and a review is due.
  const reason = job.error.trim() || (awaitsReview(job) ? '原条码已对应一件商品。' : '');
  return [
    labelNote(job, isLabelPrinted),
    isStaged ? '没有网络时改的，存在这台手机。提交前会先核对电脑上的最新资料。' : '',
    reason,
    nextStep(job, context),
  ].filter(Boolean);
}

/**
 * A status without an entry adds no sentence; draftNotesOf then shows the draft's reason alone, or
 * nothing.
 */
const draftNotes: Partial<Record<PendingProductDraft['status'], string>> = {
  pending: '存在这台手机，还没有提交。点最下面的“查看”提交。',
  conflict: '电脑上的资料也改过。点最下面的“查看”，选择保留哪一个。',
  unknown: '还不知道电脑有没有存上。点最下面的“查看”核对。',
};

export const draftNotesOf = ({ status, reason }: PendingProductDraft): string[] =>
  [draftNotes[status] ?? '', reason ?? ''].filter(Boolean);

/**
 * The two excluded actions have no fixed text: keyTextOf words them by the job's mode, progress
 * and state.
 */
const keyTexts: Record<Exclude<JobAction, 'retry' | 'discardChange'>, string> = {
  view: '查看',
  correct: '修改原输入',
  skipNetContent: '不存净含量',
  skipImage: '不存照片',
  discardCreation: '放弃新建',
  finish: '完成',
};

export function keyTextOf(action: JobAction, job: ProductSaveJob): string {
  if (action === 'discardChange') return job.mode === 'create' ? '放弃新建' : '放弃修改';
  if (action !== 'retry') return keyTexts[action];
  // Asked before the retry texts: once a review is recorded and no longer awaited, the same
  // 'retry' action is labelled as submitting its result.
  if (job.progress.existing_review && !awaitsReview(job)) return '提交核对结果';
  return job.state === 'unknown' && job.progress.auto_retry_at ? '现在重试' : '重试';
}
