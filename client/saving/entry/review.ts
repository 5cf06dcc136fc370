/*
 * Fetches a queued save's product from the database and shows it read-only. The account and
 * database are checked before the request and again after it, because either may change while the
 * answer is on its way. The barcode, and the gid where one is known, must match the job before
 * anything is shown.
 */
import { editorPaths, type PosProduct } from '../../../contract/editor';
import { holdCurrent } from '../../core/current';
import { type Services, services } from '../../core/services';
import type { ProductSaveJob } from '../queue/job';
import { isOfPlace } from '../queue/routes';
import { productSaveQueueContext } from './context';

/** Shows the product as the database has it, beside a save that isn't settled. */

const otherProduct = '数据库里的商品和这项保存对不上，请重新打开商品核对';

function expectedGid({ request: { body }, base }: ProductSaveJob): number | undefined {
  // A gid key in the body wins even if its value is undefined; the base is asked only when the key
  // is absent.
  return 'gid' in body ? body.gid : base?.gid;
}

export const reviewQueuedProductSave: Services['reviewQueuedProductSave'] = async (job) => {
  const context = productSaveQueueContext();
  if (!context?.online) throw new Error('连接商品数据库后才能核对');
  if (!isOfPlace(job, context)) throw new Error('账号或数据库已切换，原保存仍保留');
  // Taken before the request, so that the answer can be held against the identity and scope it was
  // asked for.
  const isCurrent = holdCurrent(
    () => productSaveQueueContext()?.identity,
    () => productSaveQueueContext()?.scope,
  );
  const product = await services.api<PosProduct>(editorPaths.product + encodeURIComponent(job.barcode), {
    cache: 'no-store',
    preserveDatabaseSessionOnForbidden: true,
  });
  const gid = expectedGid(job);
  // Without an expected gid the barcode alone decides. Both are compared as text, so 7 and '7' are
  // the same product.
  const isSame = String(product.barcode) === job.barcode && (!gid || String(product.gid) === String(gid));
  if (!isCurrent() || !isSame) throw new Error(otherProduct);
  return services.showOfflineProductBackup(
    { ...product, specification: String(product.specification ?? '') },
    {
      title: '数据库里的商品',
      note: '这是商品数据库现在的资料，只能查看。手机里的修改还在待处理列表里。',
    },
  );
};
