import type { PosProductSaveReply } from '../../../contract/saving';
import { isRecord } from '../../core/json-record';
import { withinAnswerLimit } from '../../core/requests/answer-limit';
import { errorStatus } from '../../core/requests/error';
import type { ApiOptions } from '../../core/requests/options';
import { productPath } from '../editor-requests';
import type { ProductSaveJob, SaveProgress } from '../queue/job';
import { isOfPlace } from '../queue/routes';
import type { ProductSaveExecutorOptions, SendControls } from '../queue/services';

/** One send of one job, as its steps see it. */
export interface Send {
  job: ProductSaveJob;
  /** The product's own address. */
  path: string;
  /** Kept up to date with what is written down. */
  progress: Readonly<SaveProgress>;
  /** The database may have had this save before. */
  retry: boolean;
  /** Writes a step down before the next one begins, so that no later attempt does it in another way. */
  record(step: SaveProgress): Promise<void>;
  request<Reply>(path: string, options?: ApiOptions, limitMs?: number): Promise<Reply>;
  prepareDeferred: ProductSaveExecutorOptions['prepareDeferred'];
}

const placeChanged = '账号、数据库或连接已切换，原保存已暂停';

export function beginSend(options: ProductSaveExecutorOptions, job: ProductSaveJob, controls: SendControls): Send {
  const { progress, retry = false } = controls;
  return {
    job,
    path: productPath(job.barcode),
    progress,
    retry,
    async record(step) {
      await controls.checkpoint({ ...progress, ...step });
      Object.assign(progress, step);
    },
    request: (path, request, limitMs) => requestInPlace(options, job, path, request, limitMs),
    prepareDeferred: options.prepareDeferred,
  };
}

/** Refuses what would reach another account's products, or another database. */
async function requestInPlace<Reply>(
  { api, context }: ProductSaveExecutorOptions,
  job: ProductSaveJob,
  path: string,
  options: ApiOptions = {},
  limitMs?: number,
): Promise<Reply> {
  const place = context();
  if (!place || !isOfPlace(job, place)) throw new Error(placeChanged);
  const marks = { productSaveScopeKey: place.editorScope, preserveDatabaseSessionOnForbidden: true };
  try {
    return await withinAnswerLimit((signal) => api<Reply>(path, { signal, ...marks, ...options }), limitMs);
  } catch (error) {
    // The way to the same products changed under the request, which the page then refuses: the next one may take it.
    const isOnOtherWay = context()?.identity === place.identity && context()?.editorScope !== place.editorScope;
    throw isOnOtherWay && errorStatus(error) === 0 ? withMarks(error, { retryable: true }) : error;
  }
}

/** What the queue decides by. */
interface ErrorMarks {
  status?: number;
  saveState?: string;
  retryable?: boolean;
  beforeMutation?: true;
}

export function withMarks(error: unknown, marks: ErrorMarks): unknown {
  return Object.assign(isRecord(error) ? error : new Error(String(error)), marks);
}

export const isOfBarcode = (reply: PosProductSaveReply | null, { barcode }: ProductSaveJob): boolean =>
  String(reply?.product?.barcode) === String(barcode);
