import type { PosProductSaveReply } from '../../../contract/saving';
import { areaReady } from '../../core/later-areas';
import { errorMessage } from '../../core/requests/error';
import { services } from '../../core/services';
import type { ImmediateProductPrint } from '../../label-print/services';
import type { ProductSaveJob } from '../queue/job';
import { isPresentIdentity } from './context';

/** Labels that the phone printed while their products were being saved: what has become of the save, perhaps days later. */

export const requestIdOf = ({ id, request }: ProductSaveJob): string => request.body.request_id || id;

async function loadPrinting(): Promise<ImmediateProductPrint | undefined> {
  // Without printing there is nobody to tell.
  await areaReady('labels').catch(() => {});
  return window.VarnoImmediateProductPrint;
}

export async function confirmLabel(job: ProductSaveJob, { product }: PosProductSaveReply): Promise<void> {
  const printing = window.VarnoImmediateProductPrint ?? (await loadPrinting());
  const tell = (message: string) => services.notice(`已保存，但 ${product.name} 的价签${message}`, true);
  try {
    const save = { saveRequestId: requestIdOf(job), savedProductVersion: product.updated_at };
    const isPrinted = await printing?.saved(save);
    if (!isPrinted && isPresentIdentity(job.identity)) tell('没有打印，请到打印里补打');
  } catch (error) {
    // The page that printed it ended too soon to tell.
    tell(`可能没有打印：${errorMessage(error)}`);
  }
}

/** The product stays as it was: the label that came out is wrong. */
export async function takeBackLabel(job: ProductSaveJob): Promise<void> {
  if (!job.followups.editorAction?.immediate) return;
  const printing = window.VarnoImmediateProductPrint ?? (await loadPrinting());
  await printing?.failed(requestIdOf(job), job.error);
}
