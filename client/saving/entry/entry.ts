import type { Id } from '../../../contract/values';
import { errorStatus } from '../../core/requests/error';
import { isPresentPlace } from '../../core/sessions/product-place';
import { newSaveId } from '../../core/values/new-save-id';
import { isInEditor } from '../pending-saves/reopening';
import type { ProductSaveJob, StagedProductEdit } from '../queue/job';
import { stagedScopeOf } from '../queue/routes';
import type { ProductSaveQueue, SaveResult, SubmitHooks, SubmittedSave } from '../queue/services';
import { waitsForAutomaticRetry } from '../queue/standing';
import type { BackgroundSaveDraft, EditorSaveQueueItem, ProductSaveQueueUI, SaveQueueContext } from '../services';
import { productSaveQueueContext } from './context';
import { completeAction } from './printed-labels';
import { tellFailed } from './told-failures';

/** How saves come into the phone's queue: from the editor, and as changes that are sent later. */

type NewJob = Omit<ProductSaveJob, 'state' | 'error' | 'progress'>;

export interface SaveEntry extends Pick<ProductSaveQueueUI, 'run' | 'enqueueDeferred'> {
  /** The jobs of the present account and database have been read from the phone. */
  jobsRead(): Promise<void>;
  /** Editors as they stood, by the id of their save, until it has succeeded or was given up. */
  drafts: Map<Id, BackgroundSaveDraft>;
}

/** What the editor does once the database has answered. */
interface Follow {
  onSuccess(result: SaveResult): unknown;
  onFailure(error: unknown): unknown;
}

const placeChanged = '账号或数据库已变化，原输入尚未提交';
const stagedPlaceChanged = '账号或数据库已切换，原输入尚未提交';
const alreadyWaiting = '这件商品已有待处理保存，请先点“待处理”核对原保存。';

/** The product lies in the same place as when the user pressed the key; the way there may be another one by now. */
function contextOf(identity: string | undefined, editorScope: string, otherwise: string): SaveQueueContext {
  const context = productSaveQueueContext();
  if (!context || context.identity !== identity || !isPresentPlace(editorScope)) throw new Error(otherwise);
  return context;
}

function stagedJob(
  { barcode, name, snapshot, base, intent, editorAction }: StagedProductEdit,
  identity: string,
): NewJob {
  const id = newSaveId();
  return {
    id,
    identity,
    scope: stagedScopeOf(identity),
    barcode,
    name,
    mode: 'edit',
    // Stands in for the request that is made when the change is checked against the database.
    request: {
      url: `/api/pos-products/${encodeURIComponent(barcode)}`,
      method: 'PATCH',
      body: { request_id: id, expected_updated_at: null },
    },
    followups: { deferredEdit: intent, ...(editorAction ? { editorAction } : {}) },
    snapshot,
    base,
  };
}

/** The save itself stands as it is, whatever becomes of this. */
async function logged(follow: () => Promise<unknown>): Promise<void> {
  try {
    await follow();
  } catch (error) {
    console.warn('保存后的步骤没有做完：', error);
  }
}

export function createEntry(engine: ProductSaveQueue): SaveEntry {
  const drafts: SaveEntry['drafts'] = new Map();
  let reading: { identity: string | undefined; jobs: Promise<void> } | null = null;

  function jobsRead(): Promise<void> {
    const identity = productSaveQueueContext()?.identity;
    if (reading && reading.identity === identity) return reading.jobs;
    const own = { identity, jobs: engine.refresh() };
    reading = own;
    own.jobs.catch(() => {
      if (reading === own) reading = null;
    });
    return own.jobs;
  }

  function refuseSecond(barcode: string): void {
    if (engine.blocked('edit', barcode)) throw new Error(alreadyWaiting);
  }

  function tellFailure(id: Id, barcode: string, markFailed: () => void): void {
    const job = engine.rows().find((row) => row.id === id);
    if (job?.state === 'failed') markFailed();
    if (job && waitsForAutomaticRetry(job)) return;
    tellFailed({ id }, `商品 ${barcode} 还没确认保存成功。你填的内容还在，请点“待处理”查看并重试。`);
  }

  /** Without a connection there is no way to be bound to: what is corrected waits for the same one as before. */
  function scopeOf({ online, scope }: SaveQueueContext): string {
    return (online ? undefined : engine.rows().find(isInEditor)?.scope) ?? scope;
  }

  /** What the queue tells of this save as long as the page lives. */
  function hooksOf(job: NewJob, markFailed: () => void, follow: Follow): SubmitHooks {
    const { id, barcode } = job;
    return {
      success(result) {
        drafts.delete(id);
        // What follows may ask the user something: the next save doesn't wait for his answer.
        void logged(async () => follow.onSuccess(result));
        return completeAction(job, result);
      },
      async failure(error) {
        // The product has changed since: over what the editor showed of it the same would be refused again.
        if (errorStatus(error) === 409) drafts.delete(id);
        await logged(async () => follow.onFailure(error));
        tellFailure(id, barcode, markFailed);
      },
    };
  }

  async function submit(draft: BackgroundSaveDraft, item: EditorSaveQueueItem, follow: Follow): Promise<SubmittedSave> {
    const identity = productSaveQueueContext()?.identity;
    await jobsRead();
    const context = contextOf(identity, draft.scope, placeChanged);
    const { barcode, mode } = draft;
    refuseSecond(barcode);
    const { release: _, markFailed, ...content } = item;
    const id = content.request.body.request_id;
    const job = { ...content, id, identity: context.identity, scope: scopeOf(context), barcode, mode };
    // Saved again after a correction that changed nothing, it has one already.
    const earlier = drafts.get(id);
    drafts.set(id, draft);
    const submitted = engine.submit(job, hooksOf(job, markFailed, follow));
    try {
      await submitted.accepted;
    } catch (error) {
      if (earlier) drafts.set(id, earlier);
      else drafts.delete(id);
      throw error;
    }
    return submitted;
  }

  const run: SaveEntry['run'] = (draft, _execute, onSuccess, onFailure, item) => {
    const accepted = item ? submit(draft, item, { onSuccess, onFailure }) : Promise.reject(new Error(placeChanged));
    const completion = accepted.then((submitted) => submitted.completion).finally(() => item?.release());
    // Whoever doesn't wait for the end has been told by the queue.
    completion.catch(() => {});
    return Object.assign(completion, { accepted });
  };

  const enqueueDeferred: SaveEntry['enqueueDeferred'] = async (edit) => {
    const identity = productSaveQueueContext()?.identity;
    await jobsRead();
    const context = contextOf(identity, edit.scope, stagedPlaceChanged);
    refuseSecond(edit.barcode);
    const { id, accepted } = engine.submit(stagedJob(edit, context.identity));
    await accepted;
    return id;
  };

  return { jobsRead, drafts, run, enqueueDeferred };
}
