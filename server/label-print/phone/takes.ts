import type { LabelPrintJob, PhonePaper, PhoneResult, PhoneTake, PrintStatus } from '../../../contract/label-print';
import type { Id } from '../../../contract/values';
import { conflict } from '../../requests/errors';
import type { Fields } from '../../requests/input';
import { jobPictures, whyNotPrinted } from '../jobs/job-pictures';
import { findJob, type JobPlace, readPaper, type StoredJob, withStatus, writeJob } from '../jobs/job-records';
import { refuseOutdated } from '../products/labelled-products';
import { labelDots } from './label-dots';
import { notePrinted } from './printed-labels';

const takeIdIn = (fields: Fields<keyof PhoneTake>): Id => fields.text('take_id', { max: 100 });
const recordLost = '手机没有留下这次打印的记录，不确定是否出纸。请核对纸张后再确认或补打。';

/** Gives a job to the phone once. Until its result is told, the phone may ask again: the answer may have been lost. */
export async function takeToPhone(place: JobPlace, id: Id, fields: Fields): Promise<PhonePaper> {
  const { db } = place;
  const takeId = takeIdIn(fields);
  const { job, isTaken } = db.transaction(() => take(place, id, takeId)).immediate();
  if (!isTaken) return { job, labels: [] };
  try {
    return { job, labels: await labelsOf(place, job) };
  } catch (error) {
    const failed = withStatus(job, 'FAILED_BEFORE_SUBMIT', whyNotPrinted(error));
    writeJob(db, { ...findJob(place, id), job: failed });
    return { job: failed, labels: [] };
  }
}

async function labelsOf(place: JobPlace, job: LabelPrintJob): Promise<PhonePaper['labels']> {
  const lines = job.pages?.map(({ page_id }) => page_id) ?? job.items.map(({ item_id }) => item_id);
  const pictures = await jobPictures(place, job);
  const labels = await Promise.all(
    pictures.map(async ({ png, copies }, index) => ({
      ...(await labelDots(png, job.profile.paper)),
      item_id: lines[index] ?? '',
      // After a failure somebody may have had a few of them printed by themselves.
      copies: copies - (job.pages ? 0 : (job.items[index]?.confirmed_copies ?? 0)),
    })),
  );
  return labels.filter(({ copies }) => copies > 0);
}

function take(place: JobPlace, id: Id, takeId: Id): { job: LabelPrintJob; isTaken: boolean } {
  const { db } = place;
  const stored = findOwnJob(place, id);
  const { status } = stored.job;
  if (status === 'RENDERED') {
    refuseOutdated(db, readPaper(db, id).labels);
    const job = withStatus(stored.job, 'SUBMITTING');
    writeJob(db, { ...stored, job, phoneTake: takeId });
    return { job, isTaken: true };
  }
  if (status !== 'SUBMITTING' || stored.phoneTake === takeId)
    return { job: stored.job, isTaken: status === 'SUBMITTING' };
  // Only a phone that has lost its record comes for the same job as if for the first time.
  const job = withStatus(stored.job, 'DELIVERY_UNCERTAIN', recordLost);
  writeJob(db, { ...stored, job });
  return { job, isTaken: false };
}

const mayChange: ReadonlySet<PrintStatus> = new Set(['RENDERED', 'SUBMITTING', 'DELIVERY_UNCERTAIN']);
const results: readonly PhoneResult['status'][] = ['SUBMITTED_TO_OS', 'DELIVERY_UNCERTAIN', 'FAILED_BEFORE_SUBMIT'];

/** What became of it at the printer. Told again it changes nothing, nor does it undo what people have seen of the paper. */
export function keepResult(place: JobPlace, id: Id, fields: Fields): LabelPrintJob {
  const { db } = place;
  const takeId = takeIdIn(fields);
  const status = fields.oneOf('status', results);
  const problem = fields.keptText('problem');
  const unsent = new Set(fields.has('unsent_items') ? fields.texts('unsent_items') : []);
  return db
    .transaction((): LabelPrintJob => {
      const stored = findOwnJob(place, id);
      const isUnknown = stored.phoneTake === '';
      if (stored.phoneTake !== takeId && !isUnknown) throw conflict('这批价签已经有另一次打印记录。', 'OTHER_TAKE');
      // Paper counts although the shop's data are those of a backup from before. What failed may just be tried anew.
      if (!mayChange.has(stored.job.status) || (isUnknown && status === 'FAILED_BEFORE_SUBMIT')) return stored.job;
      const job = withUnsent(withStatus(stored.job, status, problem), unsent);
      writeJob(db, { ...stored, job, phoneTake: takeId });
      if (status === 'SUBMITTED_TO_OS')
        for (const { product } of readPaper(db, id).labels)
          notePrinted(db, { gid: product.gid, version: product.updated_at });
      return job;
    })
    .immediate();
}

/** Of the others somebody has to look at the paper. */
const withUnsent = (job: LabelPrintJob, unsent: ReadonlySet<Id>): LabelPrintJob => ({
  ...job,
  items: job.items.map((item) =>
    unsent.has(item.item_id) && item.status === 'DELIVERY_UNCERTAIN'
      ? { ...item, status: 'FAILED_BEFORE_SUBMIT' }
      : item,
  ),
});

function findOwnJob(place: JobPlace, id: Id): StoredJob {
  const stored = findJob(place, id);
  const { target_kind, target_device_id } = stored.job.profile;
  if (target_kind !== 'ANDROID_BLUETOOTH') throw conflict('这批价签由门店电脑打印。', 'PRINTED_BY_COMPUTER');
  if (target_device_id !== place.deviceId) throw conflict('这批价签要在连着那台打印机的手机上打印。', 'OTHER_PHONE');
  return stored;
}
