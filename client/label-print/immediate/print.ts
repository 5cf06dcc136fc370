import type { Id } from '../../../contract/values';
import { toHex, utf8 } from '../../core/bytes';
import { errorMessage } from '../../core/requests/error';
import { services } from '../../core/services';
import { isPresentPlace } from '../../core/sessions/product-place';
import { state } from '../../core/state';
import type { PrintOutcome } from '../phone-port/actions';
import { immediateCall, UnansweredCall } from '../phone-port/calls';
import { pageSeen } from '../phone-port/printing';
import type { ImmediateProductPrint, ImmediateSave } from '../services';
import { drawLabel, type PrintedLabel } from './label';
import { isValid, type LocalPreparation, localPreparation, preparationError } from './prepared';
import { changeRecord, findRecord, keepRecord, readRecord, recordKey } from './records';
import { noteFailedSave, noteStoredSave } from './save-marks';

/** Prints a product's label while the product is still being saved, and never twice for one save. */

const texts = {
  notReady: '本机打印尚未准备好',
  badId: '这次保存的编号不正确，价签没有打印。',
  changed: '打印前页面已离开，或商品、打印设置有变化，价签没有打印。请到打印里补打。',
  otherLabel: '这次保存已经打印过另一张价签，请核对纸张。',
  printedBefore: '这次保存已有本机打印记录，请核对纸张，不会自动重打',
  notKept: '手机存储空间不足，没有记下这次打印，价签没有打印。请清理后到打印里补打。',
  notSent: '打印机没有收到价签，没有打印。请到打印里补打。',
  uncertain: '打印机没有确认这张价签，请核对纸张。',
};

/** By the save; what was begun stays, so that whoever asks later hears how it went. */
const runs = new Map<Id, Promise<PrintOutcome>>();

/** Everything that a label is printed from, taken at the press. */
interface Order {
  readonly save: ImmediateSave;
  readonly preparation: LocalPreparation;
  readonly scopeKey: string;
  /** Fails once the label isn't wanted any more. */
  check(): void;
}

const editorGeneration = (): number => state.posEditorOpenGeneration ?? 0;

/** The save closes the editor, which counts once. */
function orderOf(save: ImmediateSave, preparation: LocalPreparation): Order {
  const scopeKey = services.posProductMetadataCacheKey();
  const generation = editorGeneration();
  const check = () => {
    const isWatched = document.visibilityState === 'visible' && editorGeneration() <= generation + 1;
    if (!isWatched || !isPresentPlace(scopeKey) || !isValid(preparation)) throw new Error(texts.changed);
  };
  return { save, preparation, scopeKey, check };
}

async function fingerprintOf({ save: { barcode, body }, preparation: { template } }: Order): Promise<string> {
  return toHex(await crypto.subtle.digest('SHA-256', utf8(JSON.stringify({ barcode, body, template }))));
}

export const start: ImmediateProductPrint['start'] = (save, accepted) => {
  const { saveRequestId: id } = save;
  const known = runs.get(id);
  if (known) return known;
  if (!/^[\w-]{1,160}$/.test(id)) return Promise.reject(new Error(texts.badId));
  const preparation = localPreparation(save.barcode);
  if (!preparation) return Promise.reject(new Error(preparationError() || texts.notReady));
  const run = print(orderOf(save, preparation), accepted);
  runs.set(id, run);
  // Of what it hasn't noted the phone has begun nothing: that label may come out once the product is stored.
  const forget = (): void => {
    const isBegun = readRecord(recordKey(preparation.context.scope, id)) !== null;
    if (!isBegun && runs.get(id) === run) runs.delete(id);
  };
  accepted.catch(forget);
  run.catch(forget);
  return run;
};

async function print(order: Order, accepted: Promise<unknown>): Promise<PrintOutcome> {
  const { saveRequestId } = order.save;
  // While the phone keeps the save. From then on nothing is waited for: the label is on its way before the editor closes.
  const fingerprint = fingerprintOf(order);
  const [label] = await Promise.allSettled([drawLabel(order.save, order.preparation, order.check), fingerprint]);
  const mark = await fingerprint;
  await accepted;
  order.check();
  const earlier = findRecord(saveRequestId)?.record;
  if (!earlier) return printNew(order, mark, label);
  if (earlier.fingerprint !== mark) throw new Error(texts.otherLabel);
  if (earlier.state !== 'accepted' || !earlier.result) throw new Error(texts.printedBefore);
  return earlier.result;
}

/** Returns where the record stands. */
function beginRecord({ save, preparation, scopeKey }: Order, fingerprint: string): string {
  const { saveRequestId, barcode, body } = save;
  const key = recordKey(preparation.context.scope, saveRequestId);
  const isKept = keepRecord({
    key,
    record: {
      ...{ version: 1, saveRequestId, barcode, name: String(body.name ?? ''), scopeKey, fingerprint },
      ...{ state: 'printing', saveState: 'saving', createdAt: Date.now(), savedVersion: null, markPending: false },
    },
  });
  if (!isKept) throw new Error(texts.notKept);
  return key;
}

async function printNew(
  order: Order,
  fingerprint: string,
  label: PromiseSettledResult<PrintedLabel>,
): Promise<PrintOutcome> {
  const key = beginRecord(order, fingerprint);
  return noteOutcome(key, async () => {
    if (label.status === 'rejected') throw label.reason;
    order.save.trace?.('print-sent');
    return send(label.value, order.scopeKey);
  });
}

async function noteOutcome(key: string, print: () => Promise<PrintOutcome>): Promise<PrintOutcome> {
  try {
    const result = await print();
    const isAccepted = result.status === 'SUBMITTED_TO_OS';
    changeRecord(key, { result, ...(isAccepted && { state: 'accepted' }) });
    if (isAccepted) return result;
    const isUnsent = result.status === 'FAILED_BEFORE_SUBMIT';
    throw new Error(result.problem || (isUnsent ? texts.notSent : texts.uncertain));
  } catch (error) {
    changeRecord(key, { state: 'attention', error: errorMessage(error) });
    throw error;
  }
}

/** A screen that grows dark ends the wait, not the print. */
async function send(label: PrintedLabel, scopeKey: string): Promise<PrintOutcome> {
  try {
    return await immediateCall('label_print_immediate', { label });
  } catch (error) {
    if (!(error instanceof UnansweredCall)) throw error;
    await pageSeen();
    if (!isPresentPlace(scopeKey)) throw error;
    return askOutcome(label.save_request_id);
  }
}

/** The phone's app knows its labels by their saves. Without its dots none can come out a second time. */
const askOutcome = (save_request_id: Id): Promise<PrintOutcome> =>
  immediateCall('label_print_immediate', { label: { save_request_id } });

/** The page ended before it heard of its label. */
function settleEarlierPrint(saveRequestId: Id): void {
  const kept = findRecord(saveRequestId);
  if (runs.has(saveRequestId) || kept?.record.state !== 'printing') return;
  runs.set(
    saveRequestId,
    noteOutcome(kept.key, () => askOutcome(saveRequestId)),
  );
}

export const has: ImmediateProductPrint['has'] = (id) => runs.has(id) || findRecord(id) !== null;

export const status: ImmediateProductPrint['status'] = (id) => findRecord(id)?.record ?? null;

export const saved: ImmediateProductPrint['saved'] = async ({ saveRequestId, savedProductVersion }) => {
  const note = () => noteStoredSave(saveRequestId, savedProductVersion ?? null);
  // Of a print that began before the screen grew dark nobody may hear until tomorrow.
  note();
  settleEarlierPrint(saveRequestId);
  const [run] = await Promise.allSettled([runs.get(saveRequestId)]);
  const isPrinted = note();
  if (run.status === 'rejected' && runs.has(saveRequestId)) throw run.reason;
  return isPrinted;
};

export const failed: ImmediateProductPrint['failed'] = async (saveRequestId) => {
  settleEarlierPrint(saveRequestId);
  await runs.get(saveRequestId)?.catch(() => {});
  noteFailedSave(saveRequestId);
};
