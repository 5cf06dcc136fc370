import type { LabelPrintJob } from '../../../contract/label-print';
import type { Id } from '../../../contract/values';
import { untilStored } from '../../database/files/disk';
import { conflict } from '../../requests/errors';
import type { Shop } from '../../shop';
import { printsHere } from '../printers/targets';
import { type PrintOutcome, printNotice, printOnPaper } from '../printing/printers';
import { refuseOutdated } from '../products/labelled-products';
import { takeEarlierBack } from './earlier-paper';
import { jobPictures, whyNotPrinted } from './job-pictures';
import { findJob, givenUp, type JobPlace, readPaper, type StoredJob, withStatus, writeJob } from './job-records';

/** Asks the store's computer to print; a job that it has already stays as it is. */
export function askForPaper(place: JobPlace, id: Id): LabelPrintJob {
  const { db, now } = place;
  return db
    .transaction((): LabelPrintJob => {
      const stored = findJob(place, id);
      if (stored.job.status !== 'RENDERED') return stored.job;
      if (stored.job.profile.target_kind === 'ANDROID_BLUETOOTH')
        throw conflict('这批价签由手机打印，请在那部手机上继续。', 'PRINTED_BY_PHONE');
      refuseOutdated(db, readPaper(db, id).labels);
      const job = { ...withStatus(stored.job, 'DISPATCH_REQUESTED'), dispatch_status: 'WAITING_FOR_HOST' as const };
      writeJob(db, { ...stored, job, askedAt: now });
      return job;
    })
    .immediate();
}

/** What the store's computer does with a job: it takes it, prints it, and says what is known of the paper. */
export async function printJob(shop: Shop, resourceId: Id, place: JobPlace, id: Id): Promise<void> {
  if (!printsHere(shop, resourceId)) return;
  const { db } = place;
  const stored = findJob(place, id);
  if (stored.job.status !== 'DISPATCH_REQUESTED') return;
  const job = withStatus(stored.job, 'SUBMITTING');
  writeJob(db, { ...stored, job });
  const { status, message, systemJob = '', earlier_may_come } = await paperOut(shop, place, job);
  // A server that has ended meanwhile says at its next start that nobody knows. If it took very long, somebody may have looked.
  if (db.open && findJob(place, id).askedAt !== null)
    writeJob(db, {
      ...stored,
      job: { ...withStatus(job, status, message), ...(earlier_may_come && { earlier_may_come }) },
      askedAt: null,
      systemJob,
    });
}

type Outcome = PrintOutcome & Pick<LabelPrintJob, 'earlier_may_come'>;

async function paperOut(shop: Shop, place: JobPlace, { id, profile, products }: LabelPrintJob): Promise<Outcome> {
  try {
    const pictures = await jobPictures(place, { id, profile });
    // Else a power cut might have it printed again.
    await untilStored(place.db);
    const earlier_may_come = !(await takeEarlierBack(place, id));
    const outcome = await printOnPaper(shop, {
      queue: profile.queue_name,
      title: products.length === 1 ? `价签 ${products[0]?.name}` : `价签 ${products.length} 件`,
      paper: profile.paper,
      pictures,
    });
    return { ...outcome, ...(earlier_may_come && { earlier_may_come }) };
  } catch (error) {
    return { status: 'FAILED_BEFORE_SUBMIT', message: whyNotPrinted(error) };
  }
}

/** A printer without paper keeps what it was sent; its own print system knows. */
export async function withNotice({ job, systemJob }: StoredJob, isJustSent = false): Promise<LabelPrintJob> {
  const isOut = job.status === 'SUBMITTED_TO_OS' && systemJob;
  return isOut ? { ...job, problem: await printNotice(systemJob, isJustSent) } : job;
}

/** After a start: what was being printed is uncertain, and what waits for this computer is taken up. */
export async function resumePrinting(shop: Shop): Promise<void> {
  const { resourceId, answers } = shop.host;
  if (resourceId === null || !answers) return;
  const db = shop.stores.of(resourceId);
  const jobs = db
    .prepare<[], { id: Id; account_id: Id }>('SELECT id, account_id FROM label_jobs WHERE asked_at IS NOT NULL')
    .all();
  for (const { id, account_id: accountId } of jobs) {
    const place = { db, accountId, deviceId: null, now: shop.now() };
    const stored = findJob(place, id);
    if (stored.job.status === 'SUBMITTING') writeJob(db, givenUp(stored));
    else await printJob(shop, resourceId, place, id);
  }
}
