import type { PosProductSaveReply } from '../../../contract/saving';
import { type Services, services } from '../../core/services';
import { printLater } from '../phone-bar/after-save';
import type { ProductSaveJob } from '../queue/job';
import { isPresentIdentity } from './context';
import { confirmLabel, labelOf, tellSaveRoute } from './printed-labels';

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

export const completeQueuedProductSave: Services['completeQueuedProductSave'] = (job, result) => {
  const { barcode, followups, identity } = job;
  const { product } = result;
  const isPresent = isPresentIdentity(identity);
  if (isPresent) {
    const scope = services.posProductMetadataCacheKey();
    void services.showSavedProduct({ barcode, requestId: job.id, product, scope });
  }
  const { editorAction: action } = followups;
  tellSaveRoute(job, result);
  if (action?.target === 'computer') {
    if (isPresent) announceSave(job, result);
  } else if (action?.immediate) {
    void confirmLabel(job, result);
  } else if (action?.target === 'bluetooth') {
    return printLater(labelOf(job, result));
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
