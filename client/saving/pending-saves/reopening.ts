import { editorForm, isEditorOpen, modeOf, setEditorStatus } from '../../core/navigation/product-editor';
import { type Services, services } from '../../core/services';
import { notTypedText } from '../../core/values/linked-suppliers';
import type { ProductSaveJob } from '../queue/job';
import { mayBeCorrected } from '../queue/routes';
import { isUnsent } from '../queue/standing';
import type { BackgroundSaveDraft } from '../services';
import { isCorrectable } from './job-stages';
import { changedByOthers, fillChanges, fillNewProduct, knownLists, supplierNotTyped } from './saved-input';
import type { WaitingSaves } from './start';

/** Leads from a save that was refused, or hasn't left the phone, back into the editor, until it is saved anew. */

const texts = {
  saveKept: '账号或数据库已切换，原保存仍保留',
  changed: '原保存状态已变化，请返回待同步列表核对',
  otherWay: '请先连回保存时用的数据库连接，原保存仍保留',
  notOpened: '商品现在打不开，手机上填的内容还在，请稍后再试',
  refilled: '已填回上次的内容，请核对后重新保存。',
  waiting: '这里有还没同步的修改，可以接着改',
  waitingProduct: '这件新商品还没同步，可以接着改',
};

type Named = Pick<ProductSaveJob, 'identity' | 'id'>;

/** The save whose editor is being opened. */
let opening = '';

/** From the press that opens it until the editor closes. */
export const isInEditor = ({ id }: Pick<ProductSaveJob, 'id'>): boolean =>
  id === opening || (isEditorOpen() && editorForm()?.dataset.correctedSave === id);

export async function correctSave(saves: WaitingSaves, { identity, id }: Named): Promise<void> {
  opening = id;
  try {
    const job = await saves.read(identity, id);
    if (!job || !isCorrectable(job)) throw new Error(texts.changed);
    const context = services.productSaveQueueContext();
    if (context?.identity !== identity) throw new Error(texts.saveKept);
    // One that waits goes on waiting when the editor is closed again without a save.
    if (!isUnsent(job)) {
      if (!mayBeCorrected(job, context)) throw new Error(texts.otherWay);
      await saves.engine.beginEdit(id);
    }
    await reopenEditor(saves, job);
  } finally {
    opening = '';
    void saves.engine.pump();
  }
}

/** Whoever opens a product that he has just changed wants to go on from there. */
export const openWaitingSave =
  (saves: WaitingSaves): Services['openWaitingSave'] =>
  async (barcode) => {
    const job = saves.engine.rows().find((row) => row.barcode === barcode && isUnsent(row));
    if (!job || opening) return false;
    try {
      await correctSave(saves, job);
      return true;
    } catch (error) {
      const isWaiting = saves.engine.rows().some((row) => row.id === job.id && isUnsent(row));
      if (isWaiting) throw error;
      // It has just left: the database knows the product best.
      return false;
    }
  };

/** Whoever asks for a new product that he has typed before finds it, however far it has come. */
export const openWaitingCreation =
  (saves: WaitingSaves): Services['openWaitingCreation'] =>
  async (barcode) => {
    if (await openWaitingSave(saves)(barcode)) return true;
    const job = saves.engine.rows().find((row) => row.barcode === barcode && row.mode === 'create');
    if (!job || opening) return false;
    if (isCorrectable(job) && mayBeCorrected(job, services.productSaveQueueContext())) await correctSave(saves, job);
    else await services.openQueuedProductCreate(job);
    return true;
  };

async function reopenEditor({ drafts }: WaitingSaves, job: ProductSaveJob): Promise<void> {
  const draft = drafts.get(job.id);
  await (draft ? restore(draft, job) : openAndFill(job));
  const form = editorForm();
  if (!form || !isEditorOpen()) throw new Error(texts.notOpened);
  form.dataset.correctedSave = job.id;
  const isFilled = !draft && job.mode === 'edit';
  const taken = isFilled ? changedByOthers(job) : '';
  const supplier = isFilled ? supplierNotTyped(job) : '';
  if (taken) services.notice(`别人也改了${taken}。这里是您填的，请核对后再保存。`, true);
  else if (supplier) services.notice(`${notTypedText(supplier)}。请核对后再保存。`, true);
  else if (isUnsent(job)) setEditorStatus(job.mode === 'create' ? texts.waitingProduct : texts.waiting);
  else if (!draft) services.notice(texts.refilled, true);
}

async function restore(draft: BackgroundSaveDraft, job: ProductSaveJob): Promise<void> {
  const reason = (job.state === 'failed' && job.error.trim()) || '这次保存没有被接受';
  const error = isUnsent(job) ? undefined : new Error(reason);
  await window.VarnoProductBackgroundSave?.restoreQueuedDraft(draft, error);
}

/** The page was loaded anew since the save: what the phone wrote down is left. */
async function openAndFill(job: ProductSaveJob): Promise<void> {
  const isCreate = job.mode === 'create';
  await (isCreate ? openNew(job.barcode) : openExisting(job.barcode));
  const form = editorForm();
  if (!form || !isEditorOpen() || modeOf(form) !== job.mode) throw new Error(texts.notOpened);
  (isCreate ? fillNewProduct : fillChanges)(form, job, knownLists());
  // A new product begins with its category, whose list would lie over what the user wants to check.
  if (isCreate && document.activeElement instanceof HTMLElement) document.activeElement.blur();
}

async function openNew(barcode: string): Promise<void> {
  if (!services.usingChosenDatabaseBackup()) return services.openNewPosProduct(barcode);
  const lists = services.offlineNewProductMetadata();
  if (!lists) return;
  services.clearForNewProduct(barcode);
  services.showNewProduct(barcode);
  services.fillNewProduct(lists);
}

async function openExisting(barcode: string): Promise<void> {
  if (services.usingChosenDatabaseBackup()) await services.tryOpenOfflinePosProductDraft(barcode);
  // Over an older copy the changes would be refused for the same reason again.
  else await services.openPosProductEditor(barcode, { fromDatabase: true });
}
