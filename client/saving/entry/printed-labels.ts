import type { PosProductSaveReply } from '../../../contract/saving';
import { areaReady } from '../../core/later-areas';
import { errorMessage } from '../../core/requests/error';
import { services } from '../../core/services';
import type { StagedPrint } from '../../label-print/services';
import { isLabelBegun, printLater } from '../phone-bar/after-save';
import type { ProductSaveJob } from '../queue/job';
import { isPresentIdentity } from './context';

/** The labels that saves asked for on the phone's printer, some of them printed before the database had the product. */

type Save = Pick<ProductSaveJob, 'id' | 'identity' | 'barcode' | 'request' | 'followups'>;

const requestIdOf = ({ id, request }: Save): string => request.body.request_id || id;

async function printingLoaded(): Promise<void> {
  // Without printing there is nobody to tell.
  if (!window.VarnoImmediateProductPrint) await areaReady('labels').catch(() => {});
}

export const labelOf = (job: Save, { product }: PosProductSaveReply): StagedPrint => ({
  id: requestIdOf(job),
  identity: job.identity,
  barcode: job.barcode,
  gid: Number(product.gid),
  savedProductVersion: product.updated_at,
  target: job.followups.editorAction?.target ?? 'none',
});

export function tellSaveRoute(job: Save, result: PosProductSaveReply): void {
  const save = { ...job, id: requestIdOf(job), action: job.followups.editorAction };
  void window.VarnoBluetoothSaveRoute?.saved(save, result);
}

/** For the page where it was asked for. The save is listed until the phone has noted its label. */
export function completeAction(job: Save, result: PosProductSaveReply): Promise<void> | undefined {
  tellSaveRoute(job, result);
  const { editorAction: action } = job.followups;
  return action && window.VarnoAndroidProductActions?.complete(action, labelOf(job, result));
}

/** The page may have ended before its label was begun: then it comes out now. */
export async function confirmLabel(job: ProductSaveJob, result: PosProductSaveReply): Promise<void> {
  await printingLoaded();
  const label = labelOf(job, result);
  try {
    if (!(await isLabelBegun(label)) && isPresentIdentity(job.identity)) await printLater(label);
  } catch (error) {
    // The page that printed it ended too soon to tell.
    services.notice(`已保存，但 ${result.product.name} 的价签可能没有打印：${errorMessage(error)}`, true);
  }
}

/** The product stays as it was: the label that came out is wrong. */
export async function takeBackLabel(job: ProductSaveJob): Promise<void> {
  if (!job.followups.editorAction?.immediate) return;
  await printingLoaded();
  await window.VarnoImmediateProductPrint?.failed(requestIdOf(job), job.error);
}
