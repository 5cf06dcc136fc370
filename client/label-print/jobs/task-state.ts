import type { LabelPrintBatch, LabelPrintJob } from '../../../contract/label-print';
import { labelName } from '../jobs-preview/template-kinds';
import { type BatchGroup, nextGroup } from '../jobs-steps/batches';
import { isPhoneJob } from '../jobs-steps/phone';
import {
  awaitingPaper,
  done,
  hasLine,
  hasOnly,
  inFlight,
  isFinished,
  isUnsynchronised,
  readyToSend,
  unsent,
} from '../jobs-steps/statuses';
import type { LabelPage } from '../workbench-state/page';
import { countOf, missingCount, paperToConfirm, undecidedCount } from './paper-choice';

/** What the job on the page needs next: one key, and why. */
export interface TaskState {
  text: string;
  hint: string;
  /** The id of the key to press; null when there is nothing to press. */
  control: string | null;
  /** What the key for another print says, where it is offered beside the next step. */
  reprint?: string;
}

export type JobOnPage = Pick<LabelPage, 'job' | 'batch' | 'recovery' | 'pendingReprint' | 'continuedJob'>;

/** Null while nothing is being printed. */
export function taskState({ job, batch, recovery, pendingReprint, continuedJob }: JobOnPage): TaskState | null {
  if (pendingReprint || (recovery && !job))
    return {
      text: '核对上次结果',
      hint: '上次提交没有收到结果。先核对一下，不会重复打印。',
      control: 'lpRecover',
    };
  if (!job) return null;
  return stateOfBatch(job, batch) ?? stateOfJob(job, continuedJob === job.id);
}

/** The groups of a batch wait for one another. */
function stateOfBatch(job: LabelPrintJob, batch: LabelPrintBatch | null): TaskState | null {
  // The shop lets none begin before it has heard of the paper of the one before.
  if (isUnsynchronised(job)) return null;
  const group = nextGroup(batch);
  const isDone = hasOnly(job, done);
  // Labels that are printed again go first.
  if (group && (isDone || group.job_id === job.id)) return stateOfGroup(group, group === batch?.groups[0]);
  if (!isDone || isFinished({ job, batch })) return null;
  return { text: '刷新状态', hint: '这一组还有价签没有确认，请刷新后核对。', control: 'lpRefresh' };
}

function stateOfGroup({ job, template_kind, status }: BatchGroup, isFirst: boolean): TaskState {
  const labels = `${labelName(template_kind)} ${job?.items.length ?? ''} 件`;
  return isFirst || status === 'FAILED_BEFORE_SUBMIT'
    ? { text: `打印这一组：${labels}`, hint: '这一组还没有打印出来。检查打印机后再打印。', control: 'lpNextGroup' }
    : { text: '发送下一组价签', hint: `上一组已出纸。接着打印${labels}。`, control: 'lpNextGroup' };
}

function stateOfJob(job: LabelPrintJob, isPreviewed: boolean): TaskState {
  if (isUnsynchronised(job))
    return {
      text: '同步出纸确认',
      hint: isPhoneJob(job) ? '结果已记在手机上，有网络后会自动同步。' : '出纸确认还没有同步到门店电脑。',
      control: 'lpRefresh',
    };
  if (job.dispatch_status === 'WAITING_FOR_HOST' || hasLine(job, inFlight))
    return { text: '刷新状态', hint: hintWhileSent(job), control: 'lpRefresh' };
  if (hasLine(job, awaitingPaper)) return stateOfPaper(job);
  if (hasLine(job, readyToSend) && isPhoneJob(job))
    return { text: '继续打印这批', hint: '这批价签还没有打印出来。检查打印机后继续。', control: 'lpContinue' };
  if (hasLine(job, readyToSend))
    return isPreviewed
      ? { text: '继续打印这批', hint: '请核对下面的价签，没有问题就继续打印。', control: 'lpContinue' }
      : { text: '预览未打印的价签', hint: '这批价签还没有打印。先看一下现在的样子，再继续。', control: 'lpSend' };
  if (hasOnly(job, done))
    return { text: '开始下一批', hint: '这批任务已处理完，可开始下一批商品。', control: 'lpNewBatch' };
  if (hasLine(job, unsent) && !hasOnly(job, unsent)) return stateOfPaper(job);
  if (hasLine(job, unsent))
    return {
      text: `重新打印 ${missingCount(job)} ${unitOf(job)}`,
      hint: '这批价签没有打印出来。检查打印机后重新打印；要换一台打印机，先放弃打印。',
      control: 'lpReprintMissing',
    };
  return { text: '查看任务详情', hint: '请查看每件商品的打印状态。', control: null };
}

function hintWhileSent({ dispatch_status, problem }: LabelPrintJob): string {
  if (dispatch_status) return '正在等待门店电脑打印。两分钟内没有接收，就不会再打印。';
  return problem ? '可能已经出纸。先刷新状态，再核对纸张。' : '正在打印，请稍候再刷新。';
}

const lookAtPaper = '请看打印出来的纸：没有印好的取消勾选，其余的一起确认。';
const unitOf = ({ pages }: LabelPrintJob): string => (pages ? '张价签' : '件');

function stateOfPaper(job: LabelPrintJob): TaskState {
  const out = countOf(paperToConfirm(job));
  if (out > 0) return { text: `确认 ${out} ${unitOf(job)}已出纸`, hint: lookAtPaper, control: 'lpConfirmPaper' };
  const missing = `${missingCount(job)} ${unitOf(job)}`;
  if (undecidedCount(job) > 0) return { ...stateInDoubt(job), reprint: `补打未确认的 ${missing}` };
  return {
    text: `补打没出纸的 ${missing}`,
    hint: isPhoneJob(job) ? '没有印好的价签再印一次。' : '没有印好的价签可以补打；先预览，再打印。',
    control: 'lpReprintMissing',
  };
}

/** A computer’s print system keeps what hasn’t come out yet. Of all other paper only who looks at it will know more. */
function stateInDoubt(job: LabelPrintJob): TaskState {
  if (job.status === 'SUBMITTED_TO_OS' && job.profile.target_kind === 'WINDOWS_QUEUE')
    return {
      text: '刷新状态',
      hint: '价签还没有全部出纸，请稍后刷新状态；已出纸的可以先勾选。',
      control: 'lpRefresh',
    };
  // Labels come out one after the other: one press says where the printer stopped.
  const one = job.pages ? '张' : '件';
  const hint =
    undecidedCount(job) > 1
      ? `请看纸：全部印好就点“全部勾选”；不然点开第一${one}没印好的，选“从这${one}起都没有出纸”。`
      : '请看打印出来的纸：已出纸的打勾，没有出纸的补打。';
  return { text: '核对出纸', hint, control: null };
}
