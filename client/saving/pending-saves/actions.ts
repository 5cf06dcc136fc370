/*
 * Builds the handlers behind the keys of a waiting save. Viewing reads the job anew and leads
 * either to the editor or to the review page; the other handlers hand the job to the queue's
 * engine, to the correction or to a refresh. Those that ask for confirmation check the identity
 * afterwards, because the account or database may have changed meanwhile. Failures are thrown to
 * the caller, and nothing is shown here except the confirmations.
 */
import { isEditorOpen } from '../../core/navigation/product-editor';
import { services } from '../../core/services';
import { openReview } from '../pending-saves-review/open';
import type { ProductSaveJob } from '../queue/job';
import type { SaveOutcome } from '../queue/services';
import { contentLines } from './job-content';
import { isCorrectable, type JobAction } from './job-stages';
import { correctSave } from './reopening';
import type { WaitingSaves } from './start';

/** What the keys of a waiting save do. Each throws with a message for the user. */

const texts = {
  saveKept: '账号或数据库已切换，原保存仍保留',
  changeKept: '账号或数据库已切换，原修改仍保留',
  productKept: '账号或数据库已切换，原商品仍保留',
  editorOpen: '请先关闭正在编辑的商品',
  notTaken: '修改尚未确认，原输入与已核对请求仍保留',
};

type Act = (job: ProductSaveJob) => Promise<void>;

/**
 * Also false while there is no context at all, since undefined equals no identity.
 */
const isOfPresentIdentity = ({ identity }: ProductSaveJob): boolean =>
  services.productSaveQueueContext()?.identity === identity;

/** Nothing of it has reached the database as far as anybody knows: the editor shows what was typed. */
function isShownInEditor(job: ProductSaveJob): boolean {
  // Any one of these marks is enough to send the job to the review page instead of the editor.
  const { base_confirmed, existing_product_review, existing_review } = job.progress;
  const isOpen = !base_confirmed && !existing_product_review && !existing_review;
  return job.mode === 'create' && job.state !== 'confirmed' && isOpen;
}

/**
 * Decides whether the review page opens for saving or read-only. A failed creation can be
 * reviewed, but once base_confirmed is set the same job is only shown.
 */
function isReviewable({ mode, state, progress }: ProductSaveJob): boolean {
  const isStopped = state === 'failed' || state === 'unknown';
  return mode === 'create' && isStopped && !progress.base_confirmed && !progress.existing_review;
}

/**
 * The outcome's own error comes before `otherwise`. An outcome that is not ok and has no error
 * passes silently when no `otherwise` is given.
 */
function failWith({ ok, error }: SaveOutcome, otherwise?: string): void {
  if (!ok && (error || otherwise)) throw error ?? new Error(otherwise);
}

export function createActions(saves: WaitingSaves, list: HTMLDialogElement): Record<JobAction, Act> {
  const { engine, drafts } = saves;

  async function view({ identity, id }: ProductSaveJob): Promise<void> {
    // What follows uses this answer, not the job that was handed in, so the choice between editor
    // and review rests on its present state.
    const job = await saves.read(identity, id);
    if (!job || !isOfPresentIdentity(job)) throw new Error(texts.saveKept);
    if (isShownInEditor(job)) await viewInEditor(job);
    else await review(job);
  }

  const viewInEditor: Act = (job) => inPlaceOfList(job, () => services.openQueuedProductCreate(job));

  // Closes the list before opening and brings it back if that fails, so the user isn't left
  // without either. It stays closed if the identity has changed, and showModal is skipped when the
  // list is already open. The error goes on to the caller in both cases.
  async function inPlaceOfList(job: ProductSaveJob, open: () => Promise<unknown>): Promise<void> {
    list.close();
    try {
      await open();
    } catch (error) {
      if (!list.open && isOfPresentIdentity(job)) list.showModal();
      throw error;
    }
  }

  async function review(job: ProductSaveJob): Promise<void> {
    await openReview(job, {
      api: (...details) => services.api(...details),
      context: services.productSaveQueueContext,
      readOnly: !isReviewable(job),
      draftLines: contentLines(job),
      allowDraftFallback: true,
      onEdit: isCorrectable(job) ? () => correct(job) : null,
      async onPrepare(prepared) {
        // Throws before the next line when the engine refuses, so the entry in `drafts` is deleted
        // only after the request was taken.
        failWith(await engine.prepareExistingReview(job.id, prepared), texts.notTaken);
        drafts.delete(job.id);
      },
    });
  }

  /** Back into the editor, as it stood. */
  async function correct(job: ProductSaveJob): Promise<void> {
    // Checked before the list is closed, so the list stays as it is when another product is being
    // edited.
    if (isEditorOpen()) throw new Error(texts.editorOpen);
    await inPlaceOfList(job, () => correctSave(saves, job));
  }

  async function discardChange(job: ProductSaveJob): Promise<void> {
    const isCreation = job.mode === 'create';
    const isConfirmed = await services.showVarnoConfirm({
      icon: '删',
      title: isCreation ? '放弃手机上的这件新商品？' : '放弃手机上的这次修改？',
      message:
        job.state === 'unknown'
          ? '手机上填的内容会删除。电脑可能已经存上，放弃后请再查一下这件商品。'
          : '手机上填的内容会删除，电脑上的商品不变。',
      confirmText: '放弃手机修改',
      cancelText: '继续保留',
      focusCancel: true,
    });
    if (!isConfirmed) return;
    // The dialog may have stood open for long; the identity is compared only after the answer,
    // right before anything is discarded.
    if (!isOfPresentIdentity(job)) throw new Error(texts.changeKept);
    await engine.discardEditing(job.id, (stored) => services.discardQueuedProductDraftMirror(stored));
    drafts.delete(job.id);
  }

  async function discardCreation(job: ProductSaveJob): Promise<void> {
    const isConfirmed = await services.showVarnoConfirm({
      icon: '删',
      title: '放弃新建这件商品？',
      message: '将移除手机上的新建待办。若电脑已收到这笔保存，电脑上的商品会保留。',
      confirmText: '放弃新建',
      cancelText: '继续保留',
      focusCancel: true,
    });
    if (!isConfirmed) return;
    if (!isOfPresentIdentity(job)) throw new Error(texts.productKept);
    // There is no draft mirror to drop here, unlike in discardChange, so the callback does
    // nothing.
    await engine.discardEditing(job.id, () => {});
    drafts.delete(job.id);
  }

  // Makes one handler for each part that can be left out: with '照片' the title reads 不存照片了？ and the
  // confirming key 不存照片.
  const giveUp =
    (what: string): Act =>
    async (job) => {
      const isConfirmed = await services.showVarnoConfirm({
        icon: '删',
        title: `不存${what}了？`,
        message: `商品已经保存在电脑上。只放弃手机上的${what}，以后可以在商品里再补。`,
        confirmText: `不存${what}`,
        cancelText: '继续保留',
        focusCancel: true,
      });
      if (!isConfirmed) return;
      if (!isOfPresentIdentity(job)) throw new Error(texts.saveKept);
      failWith(await engine.giveUpRest(job.id));
    };

  return {
    view,
    correct,
    retry: async ({ id }) => failWith(await engine.retry(id)),
    skipNetContent: giveUp('净含量'),
    skipImage: giveUp('照片'),
    discardChange,
    discardCreation,
    finish: () => saves.refresh(),
  };
}
