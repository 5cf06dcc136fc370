/*
 * Previews and submits labels of several kinds as one batch. Both sort the lines into one group
 * for each kind and draw each group with its own printer profile. The preview answers with a
 * digest of these drawings; the submit draws again and goes on only if its digest is the same.
 * Then it adds a job for each group and the batch that names them, and reads the answer back from
 * the records.
 */
import { createHash } from 'node:crypto';
import {
  type BatchPreview,
  type LabelPrintBatch,
  type PrinterProfile,
  type PrintItem,
  type TemplateKind,
  templateKinds,
} from '../../../contract/label-print';
import type { Hash } from '../../../contract/values';
import { conflict, invalidInput } from '../../requests/errors';
import { prepareAndWriteOnce } from '../../requests/idempotency';
import type { Fields } from '../../requests/input';
import type { StoreAccess } from '../../rights/store-access';
import type { JobPlace } from '../jobs/job-records';
import { itemsIn, type Order, orderItems, previewItems, whyImpossible } from '../jobs/orders';
import { addPossibleJob, requestId } from '../jobs/submission';
import { requireProfile } from '../printers/profiles';
import { addBatch, readBatch } from './batch-records';

interface Line {
  kind: TemplateKind;
  item: PrintItem;
}

/**
 * All lines of one kind, drawn as one order, which becomes one job when the batch is submitted.
 */
interface Group {
  kind: TemplateKind;
  profile: PrinterProfile;
  order: Order;
}

/** Labels of several kinds in one go: each kind comes out by itself, with the printer's settings made for it. */
export async function previewBatch(access: StoreAccess, place: JobPlace, fields: Fields): Promise<BatchPreview> {
  const groups = await drawGroups(access, place, fields, linesOf(fields));
  return {
    can_print: groups.every(({ order }) => whyImpossible(order) === ''),
    preview_sha256: digestOf(groups),
    groups: groups.map(({ kind, profile: { paper }, order }) => ({
      template_kind: kind,
      paper: { width_mm: paper.width_mm, height_mm: paper.height_mm },
      copies: order.labels.reduce((sum, { copies }) => sum + copies, 0),
      items_preview: previewItems(order),
    })),
  };
}

/** One job for each kind, in the order in which the kinds were first named; all of them or none. */
export async function submitBatch(access: StoreAccess, place: JobPlace, fields: Fields): Promise<LabelPrintBatch> {
  const { db, accountId } = place;
  const lines = linesOf(fields);
  const seen = fields.text('preview_sha256');
  const request = ['batch', seen, lines, fields.values.profile_by_kind];
  // Drawing is asynchronous and has to be finished before anything is written. The writing step is
  // synchronous, as better-sqlite3 needs it within a transaction.
  const { id } = await prepareAndWriteOnce(
    db,
    { id: requestId(fields), accountId, request },
    async () => {
      const groups = await drawGroups(access, place, fields, lines);
      if (digestOf(groups) !== seen) throw conflict('价签在预览后有变化，还没有打印。请重新预览。', 'PREVIEW_CHANGED');
      return groups;
    },
    (groups) => ({
      id: addBatch(
        place,
        groups.map(({ kind, profile, order }) => ({
          template_kind: kind,
          job_id: addPossibleJob(place, profile, order),
        })),
      ),
    }),
  );
  // A repeated request gets the id of the first one here, and so the same batch with the present
  // status of its jobs.
  return readBatch(place, id);
}

function linesOf(fields: Fields): Line[] {
  const records = fields.records('lines');
  const items = itemsIn(records);
  // Item and record are matched by place, so `items` has to keep the order of `records`. A record
  // without an item is left out.
  return records.flatMap((record, place) => {
    const item = items[place];
    return item ? [{ kind: record.oneOf('template_kind', templateKinds, '请选择价签的种类。'), item }] : [];
  });
}

function drawGroups(access: StoreAccess, place: JobPlace, fields: Fields, lines: readonly Line[]): Promise<Group[]> {
  const profiles = fields.record('profile_by_kind');
  // A Set keeps the order of first mention: promo, normal, promo gives promo, normal.
  // `Promise.all` keeps it too, whichever drawing is ready first, and the groups are later printed
  // in this order.
  const kinds = [...new Set(lines.map(({ kind }) => kind))];
  return Promise.all(
    kinds.map(async (kind) => {
      const [id = '', version = ''] = profiles.has(kind) ? profiles.texts(kind, 2) : [];
      const profile = requireProfile(place, id, version);
      // One such profile refuses the whole batch, since a single rejection rejects `Promise.all`.
      if (profile.target_kind !== 'ANDROID_BLUETOOTH')
        throw invalidInput('几种价签一起打印，只能用手机连接的打印机。', 'profile_by_kind');
      const items = lines.filter((line) => line.kind === kind).map(({ item }) => item);
      return { kind, profile, order: await orderItems(access, profile, items) };
    }),
  );
}

/**
 * Covers the kinds, their order and the digest of each drawing, so a change in any group makes the
 * preview outdated.
 */
const digestOf = (groups: readonly Group[]): Hash =>
  createHash('sha256')
    .update(JSON.stringify(groups.map(({ kind, order }) => [kind, order.drawn.sha256])))
    .digest('hex');
