import { editorForm, isEditorOpen, modeOf } from '../../core/navigation/product-editor';
import { services } from '../../core/services';
import { messageOf } from '../queue/failures';
import type { ProductSaveJob } from '../queue/job';
import { fillChanges, fillNewProduct } from './saved-input';
import type { WaitingSaves } from './start';

/** Leads from a refused save back into the editor, until it is saved anew. */

const notOpened = '商品现在打不开，手机上填的内容还在，请稍后再试';
const refilled = '已填回上次的内容，请核对后重新保存。';

/** The saves that the phone held when the editor came back. */
let earlier = new Set<string>();

export async function reopenEditor({ engine, drafts }: WaitingSaves, job: ProductSaveJob): Promise<void> {
  earlier = new Set(engine.rows().map(({ id }) => id));
  const draft = drafts.get(job.id);
  if (draft) {
    const reason = (job.state === 'failed' && job.error.trim()) || '这次保存没有被接受';
    await window.VarnoProductBackgroundSave?.restoreQueuedDraft(draft, new Error(reason));
  } else await openAndFill(job);
  const form = editorForm();
  if (form && isEditorOpen()) form.dataset.correctedSave = job.id;
}

/** The page was loaded anew since the save: what the phone wrote down is left. */
async function openAndFill(job: ProductSaveJob): Promise<void> {
  if (job.mode === 'create') await services.openNewPosProduct(job.barcode);
  // Over an older copy the changes would be refused for the same reason again.
  else await services.openPosProductEditor(job.barcode, { fromDatabase: true });
  const form = editorForm();
  if (!form || !isEditorOpen() || modeOf(form) !== job.mode) throw new Error(notOpened);
  const fill = job.mode === 'create' ? fillNewProduct : fillChanges;
  fill(form, job, services.cachedPosProductMetadata());
  // A new product begins with its category, whose list would lie over what the user wants to check.
  if (job.mode === 'create' && document.activeElement instanceof HTMLElement) document.activeElement.blur();
  services.notice(refilled, true);
}

/** Once the phone keeps the corrected save, nobody needs the one that was refused. */
export function dropCorrected({ engine, drafts }: WaitingSaves, jobs: readonly ProductSaveJob[]): void {
  const form = editorForm();
  const corrected = jobs.find(({ id, state }) => state === 'editing' && id === form?.dataset.correctedSave);
  if (!corrected || jobs.every(({ id }) => earlier.has(id))) return;
  delete form?.dataset.correctedSave;
  engine
    .discardEditing(corrected.id, (job) => services.discardQueuedProductDraftMirror(job))
    .then(
      () => drafts.delete(corrected.id),
      (error: unknown) => console.warn('改好的商品已重新保存，旧的待办没有移除：', messageOf(error)),
    );
}
