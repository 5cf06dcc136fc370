import type { PosProductSaveReply } from '../../../contract/saving';
import { type Services, services } from '../../core/services';
import type { ProductSaveJob } from '../queue/job';
import { isPresentIdentity } from './context';
import { confirmLabel, requestIdOf } from './printed-labels';

/** What follows once the database has a save whose page is gone by then: the lists, and the label that was asked for. */

function wantsLabel({ request: { body }, followups }: ProductSaveJob): boolean {
  const product = 'product' in body ? body.product : body;
  return (followups.deferredEdit?.printLabel ?? product.print_label) === true;
}

/** Asks whoever prints on the shop's computer for the label. */
function announceSave(job: ProductSaveJob, { product }: PosProductSaveReply): void {
  const detail = { barcode: job.barcode, product, saveRequestId: job.id, printTarget: 'computer' };
  window.dispatchEvent(new CustomEvent('posproductsaved', { detail }));
}

/** The phone prints the label of a change that it had kept, however long ago that was. */
function printStaged(job: ProductSaveJob, { product }: PosProductSaveReply, target: 'bluetooth'): unknown {
  const outbox = window.VarnoStagedPrintOutbox;
  // The save is listed until its label can be printed.
  if (!outbox) throw new Error('商品已保存，价签要等打印准备好后再打印');
  return outbox.enqueue({
    id: job.id,
    identity: job.identity,
    barcode: job.barcode,
    gid: Number(product.gid),
    savedProductVersion: product.updated_at,
    target,
  });
}

export const completeQueuedProductSave: Services['completeQueuedProductSave'] = (job, result) => {
  const { barcode, followups, identity } = job;
  const { product } = result;
  const isPresent = isPresentIdentity(identity);
  if (isPresent) {
    const scope = services.posProductMetadataCacheKey();
    void services.showSavedProduct({ barcode, requestId: job.id, product, scope });
  }
  const { editorAction: action } = followups;
  const saveRequestId = requestIdOf(job);
  void window.VarnoBluetoothSaveRoute?.saved({ ...job, id: saveRequestId, action }, result);
  if (action?.target === 'computer') {
    if (isPresent) announceSave(job, result);
  } else if (action?.immediate) {
    void confirmLabel(job, result);
  } else if (action?.target === 'bluetooth') {
    if (action.staged) return printStaged(job, result, action.target);
    services.notice(`已保存，但 ${product.name} 的价签没有打印，请到打印里补打`, true);
  } else if (wantsLabel(job)) announceSave(job, result);
  return undefined;
};

/** A new product whose barcode was taken has become changes of the existing one: it owes no label and nothing more. */
export function withoutFollowUps(job: ProductSaveJob): ProductSaveJob {
  const copy = structuredClone(job);
  const { body } = copy.request;
  Object.assign(body, { print_label: false });
  if ('product' in body) Object.assign(body.product, { print_label: false });
  return { ...copy, followups: {} };
}
