import type { Database } from 'better-sqlite3';
import type { LabelPrintJob, PrinterProfile, PrintStatus } from '../../../contract/label-print';
import type { Hash, Id } from '../../../contract/values';
import { notFound } from '../../requests/errors';
import { newId } from '../ids';
import { type Order, type OrderedLabel, slotsOfSheets } from './orders';

/** Where somebody's jobs are; nobody else sees them. */
export interface JobPlace {
  /** All of the store, whoever prints. */
  readonly db: Database;
  readonly accountId: Id;
  /** Phones print only on their own printers. Null when the server goes on by itself. */
  readonly deviceId: Id | null;
  readonly now: number;
}

/** What comes out of the printer, as it was previewed. */
interface JobPaper {
  sha256: Hash;
  labels: OrderedLabel[];
}

export interface StoredJob {
  job: LabelPrintJob;
  /** Since when the store's computer has it to print; null before and afterwards. */
  askedAt: number | null;
  /** What the computer's own print system calls it. */
  systemJob: string;
  /** The phone's own name for having taken it; empty while no phone has. */
  phoneTake: Id;
}

interface JobRow {
  job: string;
  asked_at: number | null;
  system_job: string;
  phone_take: Id;
}

export const keptMs = 60 * 86_400_000;
/** The computer takes at once what it gets. A shelf can't wait for one that is away. */
const doneWithinMs = 2 * 60_000;
const notTaken = '门店电脑没有接收这批价签，没有打印。请确认门店电脑已经打开，再重新打印。';
const interrupted = '打印时电脑中断，不确定是否出纸。请核对纸张后再确认或补打。';

/** `reprintOf`: the job that lacks these labels. */
export function addJob(
  { db, accountId, now }: JobPlace,
  profile: PrinterProfile,
  order: Order,
  reprintOf: Id | null = null,
): Id {
  const job = newJob(profile, order);
  db.prepare('DELETE FROM label_jobs WHERE created_at < ?').run(now - keptMs);
  db.prepare(
    'INSERT INTO label_jobs (id, account_id, created_at, reprint_of, job, paper, marks) VALUES (?, ?, ?, ?, ?, ?, ?)',
  ).run(job.id, accountId, now, reprintOf, JSON.stringify(job), paperText(order), marksText(order));
  return job.id;
}

function newJob(profile: PrinterProfile, order: Order): LabelPrintJob {
  const status: PrintStatus = 'RENDERED';
  const pages = slotsOfSheets(order)?.map((slots) => ({
    ...{ page_id: newId('page'), status, slots, confirmed_slots: [], error: '' },
  }));
  return {
    id: newId('job'),
    profile,
    status,
    items: order.labels.map(({ product: { barcode }, copies }) => ({
      ...{ item_id: newId('item'), barcode, status, copies, confirmed_copies: 0 },
    })),
    ...(pages && { pages }),
    products: order.labels.map(({ product: { barcode, gid, name } }) => ({ barcode, gid, name })),
    problem: '',
    confirmation_sync_pending: false,
    result_sync_pending: false,
  };
}

export function findJob({ db, accountId, now }: JobPlace, id: Id): StoredJob {
  const row = db
    .prepare<[Id, Id], JobRow>(
      'SELECT job, asked_at, system_job, phone_take FROM label_jobs WHERE id = ? AND account_id = ?',
    )
    .get(id, accountId);
  if (!row) throw notFound('没有找到这次打印任务。');
  const { job, asked_at: askedAt, system_job: systemJob, phone_take: phoneTake } = row;
  const stored: StoredJob = { job: JSON.parse(job), askedAt, systemJob, phoneTake };
  return stored.askedAt !== null && now - stored.askedAt > doneWithinMs ? givenUp(stored) : stored;
}

/** The store's computer is away, or has ended in the middle of it. */
export function givenUp({ job, ...stored }: StoredJob): StoredJob {
  const isBegun = job.status === 'SUBMITTING';
  const ended = isBegun
    ? withStatus(job, 'DELIVERY_UNCERTAIN', interrupted)
    : withStatus(job, 'FAILED_BEFORE_SUBMIT', notTaken);
  return { ...stored, job: ended, askedAt: null };
}

export function writeJob(db: Database, { job, askedAt, systemJob, phoneTake }: StoredJob): void {
  db.prepare('UPDATE label_jobs SET job = ?, asked_at = ?, system_job = ?, phone_take = ? WHERE id = ?').run(
    JSON.stringify(job),
    askedAt,
    systemJob,
    phoneTake,
    job.id,
  );
}

/** The job whose missing labels this one prints. */
export const reprintedJob = (db: Database, id: Id): Id | undefined =>
  db
    .prepare<[Id], Id>('SELECT id FROM label_jobs WHERE id = (SELECT reprint_of FROM label_jobs WHERE id = ?)')
    .pluck()
    .get(id);

/** The same for the job, its products and its sheets; labels that are known to have come out stay so. */
export function withStatus(job: LabelPrintJob, status: PrintStatus, problem = ''): LabelPrintJob {
  const { dispatch_status: _, ...rest } = job;
  const changed = <Line extends { status: PrintStatus }>(line: Line): Line =>
    line.status === 'CONFIRMED_PRINTED' ? line : { ...line, status };
  return {
    ...rest,
    status,
    items: job.items.map(changed),
    ...(job.pages && { pages: job.pages.map(changed) }),
    problem,
  };
}

export function readPaper(db: Database, id: Id): JobPaper {
  return JSON.parse(db.prepare<[Id], string>('SELECT paper FROM label_jobs WHERE id = ?').pluck().get(id) ?? 'null');
}

export function changePaper(db: Database, id: Id, order: Order): void {
  db.prepare('UPDATE label_jobs SET paper = ?, marks = ? WHERE id = ?').run(paperText(order), marksText(order), id);
}

const paperText = ({ labels, drawn: { sha256 } }: Order): string =>
  JSON.stringify({ sha256, labels } satisfies JobPaper);

const marksText = ({ labels }: Order): string =>
  JSON.stringify(Object.fromEntries(labels.map(({ product, mark }) => [product.barcode, mark])));

/** The new labels are on the shelf. Where a product was changed since, another one waits. */
export function takeFromWaiting(db: Database, { id }: LabelPrintJob, barcodes: readonly string[]): void {
  db.prepare(
    `DELETE FROM waiting_labels WHERE mark IN (
       SELECT marked.value FROM label_jobs, json_each(marks) AS marked
       WHERE label_jobs.id = ? AND marked.key IN (SELECT value FROM json_each(?)))`,
  ).run(id, JSON.stringify(barcodes));
}
