/*
 * Records which labels somebody has seen come out, as copies of a product or as places on a sheet.
 * Each kind of confirmation becomes a function from the old job to the new one, which runs inside
 * writeOnce under the confirmation's id. The result is stored, products that are now complete are
 * taken from the waiting ones, and the gain is passed on to the job that this one reprints. On
 * jobs with pages the confirmed places are what counts, and the items' numbers are derived from
 * them.
 */
import {
  type LabelPrintItem,
  type LabelPrintJob,
  mostPrintedProducts,
  type PrintStatus,
} from '../../../contract/label-print';
import type { Id } from '../../../contract/values';
import { conflict, invalidInput, notFound } from '../../requests/errors';
import { writeOnce } from '../../requests/idempotency';
import type { Fields } from '../../requests/input';
import { findJob, type JobPlace, reprintedJob, type StoredJob, takeFromWaiting, writeJob } from './job-records';

/** Somebody has looked at the paper: so many labels of a product have come out, in all. */
export function confirmCopies(place: JobPlace, jobId: Id, fields: Fields): StoredJob {
  const itemId = fields.text('item_id');
  const copies = fields.whole('confirmed_copies');
  return confirmOnce(place, jobId, fields, ['copies', itemId, copies], (job) => withCopies(job, itemId, copies));
}

/** … or these places of a sheet. */
export function confirmPage(place: JobPlace, jobId: Id, pageId: Id, fields: Fields): StoredJob {
  const slots = fields.texts('slots');
  return confirmOnce(place, jobId, fields, ['page', pageId, ...slots], (job) =>
    withCountedPlaces(withPlaces(job, pageId, slots)),
  );
}

/** … or all of this, of several products or sheets. */
export function confirmPaper(place: JobPlace, jobId: Id, fields: Fields): StoredJob {
  const entries = fields.records('items', mostPrintedProducts);
  // Entries are applied in turn, each to the result of the one before. Nothing is written until
  // all have passed, so one bad entry refuses the whole confirmation.
  return confirmOnce(place, jobId, fields, ['paper', fields.values.items], (job) => {
    if (entries.length === 0) throw invalidInput('请选择实际打印出的价签', 'items');
    const confirmed = entries.reduce(
      (before, entry) =>
        entry.has('page_id')
          ? withPlaces(before, entry.text('page_id'), entry.texts('slots'))
          : withCopies(before, entry.text('item_id'), entry.whole('confirmed_copies')),
      job,
    );
    return withCountedPlaces(confirmed);
  });
}

function withCopies(job: LabelPrintJob, itemId: Id, copies: number): LabelPrintJob {
  if (job.pages) throw invalidInput('这批价签按整张纸确认，请勾选每张纸上实际打印出的价签。');
  const item = job.items.find(({ item_id }) => item_id === itemId);
  if (!item) throw notFound('没有找到这件商品的打印记录。');
  // The number is a total and not an addition. With 3 of 5 confirmed, 3 to 5 are accepted; with
  // none confirmed, it has to be at least 1.
  if (copies < Math.max(1, item.confirmed_copies) || copies > item.copies)
    throw invalidInput('累计已出纸张数不能减少或超过本任务张数', 'confirmed_copies');
  return { ...job, items: job.items.map((other) => (other === item ? withConfirmed(item, copies) : other)) };
}

function withPlaces(job: LabelPrintJob, pageId: Id, slots: readonly Id[]): LabelPrintJob {
  const page = job.pages?.find(({ page_id }) => page_id === pageId);
  if (!page) throw notFound('没有找到这张纸的打印记录。');
  const known = new Set(page.slots.map(({ slot_id }) => slot_id));
  if (slots.length === 0 || slots.some((slot) => !known.has(slot)))
    throw invalidInput('请选择本页实际打印出的价签', 'slots');
  // Joined with the earlier places, so naming one again changes nothing and none is lost. The page
  // is confirmed once the list is as long as its slots.
  const confirmed_slots = [...new Set([...page.confirmed_slots, ...slots])];
  const status: PrintStatus = confirmed_slots.length === page.slots.length ? 'CONFIRMED_PRINTED' : page.status;
  return { ...job, pages: job.pages?.map((other) => (other === page ? { ...page, confirmed_slots, status } : other)) };
}

/** On sheets a product has come out as often as its places have. */
function withCountedPlaces(job: LabelPrintJob): LabelPrintJob {
  if (!job.pages) return job;
  const counts = new Map<string, number>();
  for (const { slots, confirmed_slots } of job.pages) {
    const confirmed = new Set(confirmed_slots);
    for (const { barcode, slot_id } of slots)
      if (confirmed.has(slot_id)) counts.set(barcode, (counts.get(barcode) ?? 0) + 1);
  }
  return { ...job, items: job.items.map((item) => withConfirmed(item, counts.get(item.barcode) ?? 0)) };
}

const withConfirmed = (item: LabelPrintItem, confirmed_copies: number): LabelPrintItem => ({
  ...item,
  confirmed_copies,
  status: confirmed_copies === item.copies ? 'CONFIRMED_PRINTED' : item.status,
});

/**
 * Uncertain delivery is included, as paper may have come out all the same; with any other status a
 * confirmation is refused.
 */
const onPaper: ReadonlySet<PrintStatus> = new Set(['SUBMITTED_TO_OS', 'DELIVERY_UNCERTAIN', 'CONFIRMED_PRINTED']);

function confirmOnce(
  place: JobPlace,
  jobId: Id,
  fields: Fields,
  what: readonly unknown[],
  confirm: (job: LabelPrintJob) => LabelPrintJob,
): StoredJob {
  const { db, accountId } = place;
  writeOnce(db, { id: fields.text('confirmation_id', { max: 100 }), accountId, request: [jobId, ...what] }, () => {
    // Read inside the callback, so the new state builds on the job as it is stored at that moment.
    const stored = findJob(place, jobId);
    if (!onPaper.has(stored.job.status)) throw conflict('这批价签还没有送到打印机，不能确认出纸。', 'NOT_PRINTED');
    keepConfirmed(place, stored, confirm(stored.job));
  });
  return findJob(place, jobId);
}

function keepConfirmed(place: JobPlace, stored: StoredJob, job: LabelPrintJob): void {
  const { db } = place;
  // The job is done only when each item is; until then it keeps its status and its problem text.
  const isDone = job.items.every(({ status }) => status === 'CONFIRMED_PRINTED');
  writeJob(db, { ...stored, job: isDone ? { ...job, status: 'CONFIRMED_PRINTED', problem: '' } : job });
  const before = new Map(stored.job.items.map((item) => [item.item_id, item]));
  // Only items that became complete with this change, so those finished earlier aren't taken from
  // the waiting ones again.
  const shelved = job.items.filter(
    ({ item_id, status }) => status === 'CONFIRMED_PRINTED' && before.get(item_id)?.status !== status,
  );
  takeFromWaiting(
    db,
    job,
    shelved.map(({ barcode }) => barcode),
  );

  // What is printed again is what another job lacks, and that one would else never be done.
  const lacking = reprintedJob(db, job.id);
  if (lacking === undefined) return;
  // Only the gain is passed on: when an item goes from 2 confirmed copies to 5, the other job is
  // told of 3.
  const further = job.items.map(({ item_id, barcode, confirmed_copies }): [string, number] => [
    barcode,
    confirmed_copies - (before.get(item_id)?.confirmed_copies ?? 0),
  ]);
  const other = findJob(place, lacking);
  // Calls itself along the chain until a job reprints no other. Each step passes on what that job
  // itself has gained, which may be less than it was told of.
  keepConfirmed(place, other, withFurther(other.job, new Map(further)));
}

/** So many labels of each product have come out elsewhere. On sheets they stand for any places of that product. */
function withFurther(job: LabelPrintJob, copies: ReadonlyMap<string, number>): LabelPrintJob {
  if (!job.pages) {
    // Capped at what was ordered: 4 of 5 confirmed and 3 further ones make 5.
    const confirmed = (item: LabelPrintItem): number =>
      Math.min(item.copies, item.confirmed_copies + (copies.get(item.barcode) ?? 0));
    return { ...job, items: job.items.map((item) => withConfirmed(item, confirmed(item))) };
  }
  const missing = job.pages.flatMap(({ page_id, slots, confirmed_slots }) =>
    slots.filter(({ slot_id }) => !confirmed_slots.includes(slot_id)).map((slot) => ({ ...slot, page_id })),
  );
  // Takes the first unconfirmed places of each product, in the order of the pages; if more came
  // out than are missing, all of them are taken.
  const printed = [...copies].flatMap(([barcode, count]) =>
    missing.filter((slot) => slot.barcode === barcode).slice(0, count),
  );
  return withCountedPlaces(
    printed.reduce((before, { page_id, slot_id }) => withPlaces(before, page_id, [slot_id]), job),
  );
}
