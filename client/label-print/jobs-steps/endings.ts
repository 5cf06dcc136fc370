import { services } from '../../core/services';
import { page } from '../workbench-state/page';
import { setStatus } from '../workbench-state/status';
import { dropJob, requireJob } from './job';
import { dropReprint } from './reprints';
import { refreshJob } from './sending';
import { canAbandon, isFinished } from './statuses';
import { canGiveUpRequest } from './submission';

const maybeSent = '这批任务可能已经发送，请先核对打印状态。';

function chooseNothing(): void {
  const { products } = page;
  for (const choice of [products.selected, products.excluded, products.overrides]) choice.clear();
  products.allSelected = false;
  services.renderLabelProducts();
  services.renderLabelBatch();
}

const question = {
  icon: '印',
  title: '放弃本次打印？',
  message: '这批价签还没有发送。放弃后会清空当前任务；商品仍留在待打印列表，以后可以重新打印。',
  confirmText: '放弃本次打印',
};

async function giveUpRequest(): Promise<void> {
  const isSure = await services.showVarnoConfirm(question);
  // Another account may have signed in meanwhile, with a request of its own.
  if (!isSure || !canGiveUpRequest()) return;
  if (page.pendingReprint) dropReprint();
  else dropJob();
  setStatus('已放弃上次的提交，商品仍在待打印列表。');
}

/** Only what no printer has had. The server needn't know: the products still wait for their labels. */
export async function abandonJob(): Promise<void> {
  const { job } = page;
  if (canGiveUpRequest()) return giveUpRequest();
  if (!canAbandon(job) || page.pendingReprint) throw new Error(maybeSent);
  if (!(await services.showVarnoConfirm(question))) return;
  if (page.job?.id !== job.id) throw new Error('打印任务已变化，请重新核对。');
  await refreshJob();
  if (!canAbandon(requireJob())) throw new Error(maybeSent);
  dropJob();
  setStatus('已放弃本次打印，商品仍在待打印列表。');
}

/** Who chooses other products has begun with the next batch, once there is nothing left to do for this one. */
export function beginWithChoice(): void {
  const { job, products, pendingReprint } = page;
  if (!job || pendingReprint || !isFinished(page)) return;
  const jobs = [job, ...(page.batch?.groups.flatMap((group) => group.job ?? []) ?? [])];
  const printed = new Set(jobs.flatMap(({ items }) => items.map(({ barcode }) => barcode)));
  if (!products.allSelected && [...products.selected].every((barcode) => printed.has(barcode))) return;
  for (const barcode of printed) products.selected.delete(barcode);
  dropJob();
  services.renderLabelProducts();
}

/** The page is free for the next products. */
export function startNewBatch(): void {
  dropJob();
  chooseNothing();
  services.showWaitingLabels();
  setStatus('可以选择下一批商品。');
}
