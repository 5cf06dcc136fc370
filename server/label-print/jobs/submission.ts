import {
  type LabelPreview,
  type LabelPrintJob,
  mostPrintedProducts,
  type PrinterProfile,
} from '../../../contract/label-print';
import type { Hash, Id } from '../../../contract/values';
import { conflict, invalidInput } from '../../requests/errors';
import { prepareAndWriteOnce } from '../../requests/idempotency';
import type { Fields } from '../../requests/input';
import type { StoreAccess } from '../../rights/store-access';
import { layoutOf } from '../printers/layout-input';
import { requireProfile } from '../printers/profiles';
import { refuseOutdated } from '../products/labelled-products';
import { addJob, changePaper, findJob, type JobPlace, readPaper } from './job-records';
import { copiesOf, drawOrder, itemsOf, type Order, orderItems, orderPresent, previewOf, whyImpossible } from './orders';

export const requestId = (fields: Fields): Id => fields.text('request_id', { max: 100 });
const profileIn = (place: JobPlace, fields: Fields): PrinterProfile =>
  requireProfile(place, fields.text('profile_id'), fields.text('profile_version'));

export async function previewLabels(access: StoreAccess, place: JobPlace, fields: Fields): Promise<LabelPreview> {
  return previewOf(await orderItems(access, profileIn(place, fields), itemsOf(fields)));
}

/** Of a layout that is still being drawn, on the paper that it is meant for. */
export async function previewDesign(access: StoreAccess, place: JobPlace, fields: Fields): Promise<LabelPreview> {
  const { target_kind, paper, fonts } = profileIn(place, fields);
  const design_layout = layoutOf(fields.record('design_layout'));
  const { orientation, margin_mm, width_mm, height_mm } = design_layout.paper;
  const isTurned = orientation === 'landscape';
  const sides = isTurned ? { width_mm: height_mm, height_mm: width_mm } : { width_mm, height_mm };
  const look = { target_kind, paper: { ...paper, ...sides, orientation, margin_mm }, fonts, design_layout };
  return { ...previewOf(await orderItems(access, look, itemsOf(fields))), can_print: false, is_reference: true };
}

/** One job for each request, however often it is sent; it prints what its preview showed, or there is none. */
export const submitLabels = (access: StoreAccess, place: JobPlace, fields: Fields): Promise<LabelPrintJob> =>
  submit(access, place, fields, fields.text('preview_sha256'));

/** Who has just saved a product has seen what its label says, and wants it at once. */
export async function submitEditorLabel(access: StoreAccess, place: JobPlace, fields: Fields): Promise<LabelPrintJob> {
  if (itemsOf(fields).length > 1) throw invalidInput('一次只能打印一件刚保存的商品。', 'items');
  return submit(access, place, fields, null);
}

/** `seen` is the preview; null without one. */
async function submit(access: StoreAccess, place: JobPlace, fields: Fields, seen: Hash | null): Promise<LabelPrintJob> {
  const { db, accountId } = place;
  const items = itemsOf(fields);
  // The page repeats a request with what it has noted beside it.
  const request = ['labels', fields.text('profile_id'), fields.text('profile_version'), seen, items];
  const { id } = await prepareAndWriteOnce(
    db,
    { id: requestId(fields), accountId, request },
    async () => {
      const profile = profileIn(place, fields);
      const order = await orderItems(access, profile, items);
      if (seen !== null && order.drawn.sha256 !== seen)
        throw conflict('价签在预览后有变化，还没有打印。请重新预览。', 'PREVIEW_CHANGED');
      return { profile, order };
    },
    ({ profile, order }) => ({ id: addPossibleJob(place, profile, order) }),
  );
  return findJob(place, id).job;
}

/** Another job for what hasn't come out. It is previewed before it is sent, with the products as they are now. */
export async function reprintLabels(
  access: StoreAccess,
  place: JobPlace,
  jobId: Id,
  fields: Fields,
): Promise<LabelPrintJob> {
  const { job } = findJob(place, jobId);
  const wanted = missingLabels(job, fields.records('items', mostPrintedProducts));
  const { id } = await prepareAndWriteOnce(
    place.db,
    { id: requestId(fields), accountId: place.accountId, request: ['reprint', jobId, fields.values.items] },
    () => orderPresent(access, job.profile, wanted),
    (order) => ({ id: addPossibleJob(place, job.profile, order, jobId) }),
  );
  return findJob(place, id).job;
}

/** Refuses what can't be printed, or shows what no longer holds. */
export function addPossibleJob(place: JobPlace, profile: PrinterProfile, order: Order, reprintOf?: Id): Id {
  const problem = whyImpossible(order);
  if (problem) throw invalidInput(problem);
  refuseOutdated(place.db, order.labels);
  return addJob(place, profile, order, reprintOf);
}

/** Copies of products, or places on sheets. */
function missingLabels({ items, pages = [] }: LabelPrintJob, wanted: readonly Fields[]): Counted[] {
  const copies = new Map<string, number>();
  const add = (barcode: string | undefined, count: number): void => {
    if (barcode === undefined) throw invalidInput('请重新选择需要补打的价签。', 'items');
    copies.set(barcode, (copies.get(barcode) ?? 0) + count);
  };
  for (const entry of wanted) {
    if (entry.has('item_id'))
      add(items.find(({ item_id }) => item_id === entry.text('item_id'))?.barcode, copiesOf(entry));
    else {
      const page = pages.find(({ page_id }) => page_id === entry.text('page_id'));
      for (const slot of new Set(entry.texts('slots')))
        add(page?.slots.find(({ slot_id }) => slot_id === slot)?.barcode, 1);
    }
  }
  if (copies.size === 0) throw invalidInput('请选择需要补打的价签。', 'items');
  return [...copies].map(([barcode, count]) => ({ barcode, copies: count }));
}

interface Counted {
  barcode: string;
  copies: number;
}

/**
 * Of a job that waits to be sent, the products as they are now, and these it will print: after an interruption that may be
 * hours later.
 */
export async function previewJob(access: StoreAccess, place: JobPlace, id: Id): Promise<LabelPreview> {
  const { profile, status } = findJob(place, id).job;
  const paper = readPaper(place.db, id);
  if (status !== 'RENDERED') return previewOf(await drawOrder(place, profile, paper.labels));
  const wanted = paper.labels.map(({ product: { barcode }, copies }) => ({ barcode, copies }));
  const order = await orderPresent(access, profile, wanted);
  place.db
    .transaction(() => {
      if (findJob(place, id).job.status === 'RENDERED') changePaper(place.db, id, order);
    })
    .immediate();
  return previewOf(order);
}
