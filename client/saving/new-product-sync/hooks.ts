import { editorPaths, type PosProduct } from '../../../contract/editor';
import { type BarcodeResolution, inquiryPaths } from '../../../contract/inquiry';
import type { PosProductSaveReply, PosProductSaveRequest } from '../../../contract/saving';
import { areaReady } from '../../core/later-areas';
import { withinAnswerLimit } from '../../core/requests/answer-limit';
import { errorStatus } from '../../core/requests/error';
import type { ApiOptions } from '../../core/requests/options';
import { services } from '../../core/services';
import { keyOnPresentWay } from '../../core/sessions/product-place';
import type { StagedPrint } from '../../label-print/services';
import { saveDetails } from '../new-product-fields/save-details';
import { resolveSupplier } from '../new-product-fields/supplier';
import type {
  NewProductFields,
  OfflineCreateDetails,
  OfflineCreateHooks,
  OfflineNewProductDraft,
} from '../new-products/services';
import type { ProductSaveJob, SaveProgress } from '../queue/job';

/** The journal's way to the database, for one product at a time. */

const messages = {
  outdated: '账号、数据库或列表已变化，同步已停止；商品仍保留',
  notReady: '现在连不上商品数据库，请先点“重新连接”；商品仍保留',
  unclearBarcode: '电脑没有说清这个条码有没有商品，请稍后再试；商品仍保留',
  unavailable: (status: number) => `商品数据库暂时没回应（HTTP ${status}），请稍后再试；商品仍保留`,
  noLegacyNote: '这个数据库不能给新商品存备注，请打开商品删掉备注；商品仍保留',
  noSupplierList: '供应商列表还没有载入，请稍后再试；商品仍保留',
  noPhotoUpload: '照片还不能上传，请稍后再试；照片仍保留',
  noPrinting: '打印还没有准备好，请稍后再试；价签仍会打印',
};

/** Who sends: somebody with the list of new products before him. */
interface SyncPlace {
  /** The list is still his, of the same database. */
  isCurrent(): boolean;
  /** He may create products there now. */
  isReady(): boolean;
}

type Api = <Reply>(path: string, options?: ApiOptions) => Promise<Reply>;

/**
 * A request that had to wait never goes to the database of another user. To the same one it goes on the way that there is
 * by then: a phone may just be coming back into the shop's own network.
 */
function apiOnPresentWay(): Api {
  const begun = services.posProductMetadataCacheKey();
  const sendOn = <Reply>(way: string, path: string, options: ApiOptions = {}): Promise<Reply> => {
    const marked = { ...options, productSaveScopeKey: way, preserveDatabaseSessionOnForbidden: true };
    if (options.signal) return services.api(path, marked);
    return withinAnswerLimit((signal) => services.api(path, { ...marked, signal }));
  };
  return async (path, options) => {
    const way = keyOnPresentWay(begun);
    try {
      return await sendOn(way, path, options);
    } catch (error) {
      if (errorStatus(error) !== 0 || keyOnPresentWay(begun) === way) throw error;
      return sendOn(keyOnPresentWay(begun), path, options);
    }
  };
}

export function localNewProductHooks(draft: OfflineNewProductDraft, place: SyncPlace): OfflineCreateHooks {
  const mayWrite = (): boolean => place.isCurrent() && place.isReady();
  const check = (): void => {
    if (!place.isCurrent()) throw new Error(messages.outdated);
  };
  const send = apiOnPresentWay();
  const api: Api = async (path, options) => {
    check();
    return send(path, options);
  };
  const target = draft.editorAction?.target ?? 'none';
  return {
    canWrite: mayWrite,
    read: (barcode) => productWith(barcode, api),
    prepare: async (product, details) => {
      check();
      return withSupplier(await withLegacyNote(product), details);
    },
    create: (product, request_id) => {
      if (!mayWrite()) throw new Error(messages.notReady);
      const body: PosProductSaveRequest = { ...product, print_label: target === 'computer', request_id };
      return api<PosProductSaveReply>(editorPaths.products, {
        method: 'POST',
        headers: { 'Idempotency-Key': request_id },
        json: body,
      });
    },
    afterDetails: (details, created, checkpoint, progress) => {
      // A name that was typed beside a chosen supplier went with the product.
      const own = details.supplierIntent ? { ...details, supplier_name: '' } : details;
      const scope = services.posProductMetadataCacheKey();
      return saveDetails({ details: own, created, checkpoint, progress, api, isCurrent: mayWrite, scope });
    },
    afterCreate: async (image, base_result, checkpoint, progress) => {
      // The photo goes up as it does for every new product that waited for its database.
      if (!window.VarnoProductSaveQueueRuntime) await areaReady('phone-saves');
      const executor = window.VarnoProductSaveQueueRuntime?.createExecutor({
        api,
        context: () => contextOf(draft, mayWrite),
      });
      if (!executor) throw new Error(messages.noPhotoUpload);
      const created = { ...progress, base_confirmed: true, base_result } satisfies SaveProgress;
      return executor(photoJob(draft, image), { progress: created, checkpoint, retry: false });
    },
    ...(target === 'none' ? {} : { finish: (reply) => noteLabel(draft, reply) }),
  };
}

async function productWith(barcode: string, api: Api): Promise<PosProduct | null> {
  const path = inquiryPaths.barcodeResolution + encodeURIComponent(barcode);
  const reply = await api<BarcodeResolution | null>(path, { cache: 'no-store' }).catch((cause: unknown) => {
    const status = errorStatus(cause);
    throw [502, 503, 504].includes(status) ? new Error(messages.unavailable(status), { cause }) : cause;
  });
  if (reply?.found === false && reply.product === null) return null;
  if (reply?.found && reply.product?.barcode) return reply.product;
  throw new Error(messages.unclearBarcode);
}

async function withLegacyNote(product: NewProductFields): Promise<NewProductFields> {
  const { legacy_note, ...others } = product;
  if (!legacy_note) return others;
  const { legacy_note_supported, legacy_note_on_create } = await services.loadPosProductMetadata({ force: true });
  if (!legacy_note_supported || !legacy_note_on_create) throw new Error(messages.noLegacyNote);
  return product;
}

/** Which supplier was meant is decided by the shop's own list, as it is now. */
async function withSupplier(
  product: NewProductFields,
  details: OfflineCreateDetails | null,
): Promise<NewProductFields> {
  if (!details?.supplierIntent) return product;
  const list = await window.VarnoCatalogReference?.suppliers();
  if (!list) throw new Error(messages.noSupplierList);
  const supplier = resolveSupplier(details.supplierIntent, list);
  if (!supplier) return product;
  const item_name = details.supplier_name;
  if (!item_name) return { ...product, supplier_selection: supplier };
  const link = { ...supplier, item_name, item_name_expected: '', linked_expected: false };
  return { ...product, supplier_changes: { upsert: [link], remove: [] } };
}

const contextOf = ({ scope }: OfflineNewProductDraft, mayWrite: () => boolean) =>
  mayWrite() ? { identity: scope, scope, editorScope: services.posProductMetadataCacheKey(), online: true } : null;

/** A creation that is done but for its photo. */
const photoJob = (
  { scope, barcode, request_id, product }: OfflineNewProductDraft,
  image: NonNullable<OfflineNewProductDraft['image']>,
): ProductSaveJob => ({
  ...{ id: request_id, identity: scope, scope, barcode, name: product.name, mode: 'create' },
  request: { url: editorPaths.products, method: 'POST', body: { ...product, request_id } },
  followups: { image },
  ...{ snapshot: [], base: null, state: 'sending', error: '', progress: {} },
});

/** The label of a product that was created here, as the phone keeps it until it is out. */
export function labelOf(
  { request_id, barcode, editorAction }: OfflineNewProductDraft,
  gid: number,
  savedProductVersion?: string,
): StagedPrint {
  return {
    ...{ id: `new-product-${request_id}`, identity: services.productSaveQueueContext()?.identity ?? '' },
    ...{ barcode, gid, target: editorAction?.target ?? 'none' },
    ...(savedProductVersion ? { savedProductVersion } : {}),
  };
}

/** It is printed once everything else of the product is done. */
async function noteLabel(draft: OfflineNewProductDraft, reply: PosProductSaveReply): Promise<void> {
  const { request_id: id, barcode, editorAction: action } = draft;
  const { gid, updated_at } = reply.product;
  const label = labelOf(draft, gid, updated_at);
  void window.VarnoBluetoothSaveRoute?.saved({ id, identity: label.identity, barcode, action }, reply);
  if (label.target !== 'bluetooth') return;
  if (!window.VarnoStagedPrintOutbox) throw new Error(messages.noPrinting);
  await window.VarnoStagedPrintOutbox.register(label);
}
