/*
 * Prints one label for a product right after it is saved: the product is looked up anew, put into
 * the label list, selected there and printed with the defaults. A running task, or a job that
 * still needs checking, ends the attempt with a notice before anything is loaded.
 */
import { showFailure } from '../../core/requests/show-failure';
import { services } from '../../core/services';
import { findSavedProduct, savedProductQuery } from '../from-editor/saved-product';
import { isDirectPrintMode } from '../jobs-preview/direct-mode';
import { takeProducts } from '../picker/list-rows';
import { page } from '../workbench-state/page';
import { runPageTask } from '../workbench-state/tasks';
import { holdDefaults } from './defaults';
import { printWithDefaults } from './direct-print';

const waiting = '商品已保存；已有打印任务待核对，本次商品保留待打印。';
const notFound = '商品已保存，尚未读取到最新价签；商品保留待打印，请稍后重试。';

async function printLabel(barcode: string): Promise<void> {
  const query = savedProductQuery(barcode, { pendingOnly: true });
  const found = await findSavedProduct(query, holdDefaults());
  if (!found) throw new Error(notFound);
  takeProducts(query, [found]);
  page.products.selected.add(barcode);
  services.renderLabelProducts();
  await printWithDefaults();
}

/** The label of a product that was just saved, where printer and template are settled; it waits for the user elsewhere. */
export async function printSavedProduct(barcode: string): Promise<void> {
  if (page.busy || page.job || page.recovery || page.pendingReprint) {
    services.notice(waiting, true);
    return;
  }
  // A count rather than a flag, so overlapping calls take back only their own share, on the early
  // return below as well.
  page.directPrints += 1;
  try {
    await services.loadLabelPage();
    if (!page.initialised || !isDirectPrintMode()) return;
    await runPageTask(async () => {
      try {
        await printLabel(barcode);
      } catch (error) {
        // Shown here and thrown on, so that runPageTask learns of the failure too.
        showFailure(error);
        throw error;
      }
    });
  } finally {
    page.directPrints -= 1;
  }
}
