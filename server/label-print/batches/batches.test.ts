/*
 * Takes batches of labels along their whole way through the server's paths: preview, submit,
 * prepare, the phone's take and result, and the confirming of the paper. The shop, the owner and
 * one printer profile for each kind are made once and shared by the tests. The helpers build on
 * each other, since a call needs what the one before answered: the submit the preview's digest, a
 * group its batch id, the phone its job id. The tests settle which group may go when, and what is
 * refused or printed again after a change, a jam or a failure.
 */
import { randomUUID } from 'node:crypto';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import type { LabelLayout } from '../../../contract/label-layout';
import {
  type BatchPreview,
  type BatchPreviewRequest,
  type BatchSubmitRequest,
  type LabelPreview,
  type LabelPrintBatch,
  type LabelPrintJob,
  type PhonePaper,
  type PhoneResult,
  labelPrintPaths as paths,
  phonePrintPaths,
  type TemplateKind,
  templateKinds,
} from '../../../contract/label-print';
import { type Answer, startTestShop, type TestShop } from '../../shop-under-test';
import { changeStore, LabelPerson, labelPaper } from '../printing-under-test';

let shop: TestShop;
let owner: LabelPerson;
let profileByKind: BatchPreviewRequest['profile_by_kind'];
let barcodes: string[];
beforeAll(async () => {
  shop = await startTestShop();
  owner = new LabelPerson(await shop.signedIn());
  const paper = { ...labelPaper, width_mm: 40, height_mm: 30, margin_mm: 0 };
  const profiles = await Promise.all(
    templateKinds.map(async (template_kind): Promise<[TemplateKind, [string, string]]> => {
      const asked = { template_kind, width_mm: 40, height_mm: 30 };
      const { body: design_layout } = await owner.post<LabelLayout>(paths.mobile_preset, asked);
      const { id, version, ...saved } = await owner.savePhoneProfile({
        ...{ id: `kind-${template_kind}`, paper, design_layout },
      });
      // Else the phone wouldn't find it again, and every batch would make another one.
      expect(saved.design_layout).toEqual(design_layout);
      return [template_kind, [id, version]];
    }),
  );
  profileByKind = Object.fromEntries(profiles);
});
beforeEach(async () => {
  // Earlier tests may have used up waiting labels, so all products are put back, and OR IGNORE
  // passes over those that still wait. The barcodes have to be read after that, as the tests pick
  // their products by place in this list.
  changeStore(shop, 'INSERT OR IGNORE INTO waiting_labels (gid) SELECT gid FROM products');
  barcodes = await owner.waiting();
});
afterAll(() => shop.close());

/** What the page sends to print these products, each as this kind. */
async function previewed(kinds: readonly TemplateKind[]): Promise<BatchSubmitRequest> {
  // Two copies of each product, from the front of the waiting list. Kinds and products are matched
  // by place, so `barcodes[1]` gets the second kind.
  const items = await owner.select(barcodes.slice(0, kinds.length), 2);
  const lines = items.map((item, place) => ({ ...item, template_kind: kinds[place] ?? 'normal' }));
  const request = { lines, profile_by_kind: profileByKind };
  const { body } = await owner.post<BatchPreview>(paths.batch_preview, request);
  expect(body.can_print).toBe(true);
  // The digest ties the submit to just this preview. The request id is new for each call, so
  // sending the returned object twice is a repeat, while calling this function twice makes two
  // batches.
  return { ...request, request_id: randomUUID(), preview_sha256: body.preview_sha256 };
}

const submit = (request: BatchSubmitRequest): Promise<Answer<LabelPrintBatch>> =>
  owner.post(paths.batch_submit, request);

async function newBatch(kinds: readonly TemplateKind[]): Promise<LabelPrintBatch> {
  const { status, body } = await submit(await previewed(kinds));
  expect(status).toBe(200);
  return body;
}

const ofGroup = (
  action: 'batch_prepare' | 'batch_abandon',
  { batch_id }: LabelPrintBatch,
  kind: TemplateKind,
): Promise<Answer<LabelPrintBatch & { code?: string }>> =>
  owner.post(paths[action].replace(':batch_id', batch_id).replace(':template_kind', kind), {});

const jobOf = ({ groups }: LabelPrintBatch, kind: TemplateKind): LabelPrintJob => {
  // A batch has one group for each kind, so the kind is enough to find the job.
  const job = groups.find(({ template_kind }) => template_kind === kind)?.job;
  if (!job) throw new Error(`No job for ${kind}.`);
  return job;
};

/** The phone takes the job to its printer, and tells what became of it. */
async function printOnPhone({ id }: LabelPrintJob, status: PhoneResult['status']): Promise<PhonePaper['labels']> {
  // The same id goes with the take and with its result, which ties the two calls together.
  const take_id = randomUUID();
  const paper = await owner.post<PhonePaper>(phonePrintPaths.take.replace(':job_id', id), { take_id });
  const result = { take_id, status, problem: '' };
  expect((await owner.post(phonePrintPaths.result.replace(':job_id', id), result)).status).toBe(200);
  return paper.body.labels;
}

async function confirmAll({ id, items }: LabelPrintJob, missing = 0): Promise<void> {
  // What is missing is taken off the first item alone: with two items of 2 copies and `missing` 1,
  // the confirmed copies are 1 and 2.
  const seen = items.map(({ item_id, copies }, place) => ({
    ...{ item_id, confirmed_copies: place === 0 ? copies - missing : copies },
  }));
  const answer = await owner.post(paths.confirm_paper.replace(':job_id', id), {
    ...{ confirmation_id: randomUUID(), items: seen },
  });
  expect(answer.status).toBe(200);
}

test('each kind is a job of its own, in the order of the products, however often the batch is sent', async () => {
  const request = await previewed(['promo', 'normal', 'promo', 'promo_plain']);
  // Both are under way at the same time under one request id, so the second can't count on the
  // first being finished. They still have to name one and the same batch.
  const answers = await Promise.all([submit(request), submit(request)]);
  const [{ batch_id = '', groups = [] } = {}] = answers.map(({ body }) => body);
  expect(answers[1]?.body.batch_id).toBe(batch_id);
  // Products 0 and 2 share the promo job although a normal label stood between them. The groups
  // follow the first mention of each kind: promo, normal, promo_plain.
  expect(groups.map(({ template_kind, job }) => [template_kind, job?.items.map(({ barcode }) => barcode)])).toEqual([
    ['promo', [barcodes[0], barcodes[2]]],
    ['normal', [barcodes[1]]],
    ['promo_plain', [barcodes[3]]],
  ]);
  expect((await owner.get(paths.batch_get.replace(':batch_id', batch_id))).body).toEqual({ batch_id, groups });
  // Another account of the same shop gets 404 and so doesn't learn that the batch exists.
  const employee = new LabelPerson(await shop.signedIn('CARLOS'));
  expect((await employee.get(paths.batch_get.replace(':batch_id', batch_id))).status).toBe(404);
});

test('where one product was changed since the preview, no kind becomes a job', async () => {
  const request = await previewed(['normal', 'promo']);
  // Only the second product changes, and with it only the promo group. The normal group would
  // still match its preview, but must not be written alone.
  await owner.change(barcodes[1] ?? '', { retail_price: 7310 });
  expect((await submit(request)).status).toBe(409);
  // Nothing was noted under its name: the same request is refused again, not answered with half a batch.
  expect((await submit(request)).status).toBe(409);
});

test('the next kind goes once the paper of the one before is known, what jammed and was printed again included', async () => {
  const batch = await newBatch(['normal', 'normal', 'promo']);
  const first = jobOf(batch, 'normal');
  // The normal group is still RENDERED, which is neither confirmed nor cancelled, so the later
  // group has to wait.
  expect((await ofGroup('batch_prepare', batch, 'promo')).status).toBe(409);
  expect((await ofGroup('batch_prepare', batch, 'normal')).status).toBe(200);
  expect(await printOnPhone(first, 'SUBMITTED_TO_OS')).toMatchObject([{ copies: 2 }, { copies: 2 }]);
  // Of the four labels three are confirmed, 1 of 2 for the first item and 2 of 2 for the second.
  // The group stays open for the one that is missing.
  await confirmAll(first, 1);
  expect((await ofGroup('batch_prepare', batch, 'promo')).body.code).toBe('EARLIER_GROUP_OPEN');

  // Just the missing copy is asked for, as a job of its own that isn't part of the batch.
  const wanted = { request_id: randomUUID(), items: [{ item_id: first.items[0]?.item_id, copies: 1 }] };
  const { body: again } = await owner.ofJob('reprint', first.id, wanted);
  await printOnPhone(again, 'SUBMITTED_TO_OS');
  await confirmAll(again);
  const { status, body } = await ofGroup('batch_prepare', batch, 'promo');
  // Confirming the reprint has also closed the first job, which itself was never confirmed a
  // second time.
  expect([status, body.groups?.map((group) => group.status)]).toEqual([200, ['CONFIRMED_PRINTED', 'RENDERED']]);
  expect(await printOnPhone(jobOf(batch, 'promo'), 'SUBMITTED_TO_OS')).toHaveLength(1);
});

test('of a kind that failed, what was printed by itself meanwhile doesn’t come out again', async () => {
  const batch = await newBatch(['normal', 'normal']);
  const failed = jobOf(batch, 'normal');
  await printOnPhone(failed, 'FAILED_BEFORE_SUBMIT');
  // Both copies of the first item are printed by a separate job while the failed group still waits
  // to be sent again.
  const wanted = { request_id: randomUUID(), items: [{ item_id: failed.items[0]?.item_id, copies: 2 }] };
  const { body: single } = await owner.ofJob('reprint', failed.id, wanted);
  await printOnPhone(single, 'SUBMITTED_TO_OS');
  await confirmAll(single);
  expect((await ofGroup('batch_prepare', batch, 'normal')).status).toBe(200);
  const labels = await printOnPhone(failed, 'SUBMITTED_TO_OS');
  // The failed job had two items. The first came out by the reprint, so the take hands over only
  // the second, with its 2 copies.
  expect(labels.map(({ item_id, copies }) => [item_id, copies])).toEqual([[failed.items[1]?.item_id, 2]]);
});

test('a price that changed while a kind waited is looked at before it is printed', async () => {
  const batch = await newBatch(['normal']);
  const { id } = jobOf(batch, 'normal');
  await owner.change(barcodes[0] ?? '', { retail_price: 7411 });
  // Preparing draws the job with the present price, finds another digest than the stored one and
  // refuses, so that nobody prints a price that hasn't been looked at.
  expect((await ofGroup('batch_prepare', batch, 'normal')).body.code).toBe('PRODUCT_CHANGED');
  const shown = await owner.get<LabelPreview>(paths.job_preview.replace(':job_id', id));
  const present = await previewed(['normal']);
  const fresh = await owner.post<BatchPreview>(paths.batch_preview, present);
  // After the refusal the job's own preview has to show the new price. It is compared with a new
  // batch preview of the same product, picture against picture.
  expect(shown.body.items?.[0]?.png_base64).toBe(fresh.body.groups[0]?.items_preview[0]?.png_base64);
  // The same call passes now, because the refused one has already put the present drawing in place
  // of the old.
  expect((await ofGroup('batch_prepare', batch, 'normal')).status).toBe(200);
  expect(await printOnPhone(jobOf(batch, 'normal'), 'SUBMITTED_TO_OS')).toHaveLength(1);
});

test('a kind that never reached the printer can be sent again or given up; one that did can’t be given up', async () => {
  const batch = await newBatch(['normal', 'promo']);
  const first = jobOf(batch, 'normal');
  await printOnPhone(first, 'FAILED_BEFORE_SUBMIT');
  const failed = await owner.get<LabelPrintBatch>(paths.batch_get.replace(':batch_id', batch.batch_id));
  // The job has failed, but the batch shows its group as RENDERED, since no printer has had it and
  // it may go as if for the first time.
  expect(failed.body.groups[0]?.status).toBe('RENDERED');
  expect((await ofGroup('batch_prepare', batch, 'normal')).status).toBe(200);
  expect(await printOnPhone(first, 'DELIVERY_UNCERTAIN')).toHaveLength(1);
  // With an uncertain delivery labels may have come out, so the group no longer counts as unsent
  // and can't be cancelled.
  expect((await ofGroup('batch_abandon', batch, 'normal')).status).toBe(409);

  // Giving up twice is no conflict: the later call finds the group CANCELLED and gets the same
  // answer. Nor does it matter that the group before is still open, as that order holds for
  // printing only.
  const given = await Promise.all(['first', 'again'].map(() => ofGroup('batch_abandon', batch, 'promo')));
  expect(given.map(({ body }) => body.groups?.[1]?.status)).toEqual(['CANCELLED', 'CANCELLED']);
  // Giving up a group doesn't count as printing it, so its product still waits for a label.
  expect(await owner.waiting()).toContain(barcodes[1]);
});
