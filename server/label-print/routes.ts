/*
 * Registers the HTTP routes of label printing and hands each request to the functions that do the
 * work. Reads that a page makes at its start go through `storeOf` and check the right themselves,
 * answering with empty lists when it is lacking. Most other routes begin with `printing`, which
 * demands the right and builds the place (database, account, device and time) that jobs are read
 * and written with. Handlers keep no state between requests; what lasts is in the store's database
 * or in the modules called here.
 */
import type { FastifyInstance, FastifyReply, FastifyRequest } from 'fastify';
import { headers } from '../../contract/core';
import type { LabelLayout } from '../../contract/label-layout';
import {
  type ImmediateLabelContext,
  type LabelCategory,
  type LabelPreview,
  type LabelPrintBatch,
  type LabelPrintJob,
  type LabelPrintScope,
  type LabelProductPage,
  type LabelSelection,
  labelPrintPath,
  type PrintedOnPhoneReply,
  type PrinterProfile,
  type PrintTarget,
  labelPrintPaths as paths,
  phonePrintPaths,
  printedOnPhonePath,
} from '../../contract/label-print';
import type { Id } from '../../contract/values';
import { fieldsOf } from '../requests/input';
import { jsonBytes, sendJson } from '../requests/json-reply';
import { header, requireStoreAccess, rightsOfRequest, type StoreAccess, storeOf } from '../rights/store-access';
import { storeSummary } from '../store/content';
import { readBatch } from './batches/batch-records';
import { previewBatch, submitBatch } from './batches/batches';
import { abandonGroup, prepareGroup } from './batches/groups';
import { confirmCopies, confirmPage, confirmPaper } from './jobs/confirmations';
import { findJob, type JobPlace } from './jobs/job-records';
import { askForPaper, printJob, resumePrinting, withNotice } from './jobs/store-computer';
import {
  previewDesign,
  previewJob,
  previewLabels,
  reprintLabels,
  submitEditorLabel,
  submitLabels,
} from './jobs/submission';
import { immediateContext } from './phone/immediate';
import { keepImmediateReport, takeOnLabel } from './phone/printed-labels';
import { keepResult, takeToPhone } from './phone/takes';
import { presetRequest } from './presets/presets';
import { readyLayout } from './presets/ready-layout';
import { profileDraft } from './printers/profile-input';
import { printerProfiles, saveProfile } from './printers/profiles';
import { printTargets } from './printers/targets';
import { productPage, selectedProducts } from './products/product-queries';

type OfJob = FastifyRequest<{ Params: { job_id: Id } }>;
type OfProduct = FastifyRequest<{ Params: { barcode: string } }>;
type OfPage = FastifyRequest<{ Params: { job_id: Id; page_id: Id } }>;
type OfBatch = FastifyRequest<{ Params: { batch_id: Id } }>;
/**
 * `template_kind` arrives as whatever text stands in the path, so its type promises no more than a
 * string.
 */
type OfGroup = FastifyRequest<{ Params: { batch_id: Id; template_kind: string } }>;

/** The reads answer those who may not print too, with nothing: the page asks at every start. */
export function labelPrintRoutes(app: FastifyInstance): void {
  const { shop } = app;
  const at = (path: string): string => labelPrintPath + path;

  // Before anybody can ask for more; the other listener begins after this one.
  if (app.servedBy === 'server')
    app.addHook('onReady', async () => {
      // Not awaited, so the server becomes ready while old jobs still print. The `catch` is needed
      // for the same reason: nobody else would receive the rejection.
      resumePrinting(shop).catch((error: unknown) => console.error('Printing what was left:', error));
    });

  app.get(at(paths.scope), (request): LabelPrintScope => scopeOf(request, storeOf(request)));

  app.get(at(paths.targets), async (request): Promise<{ targets: PrintTarget[] }> => {
    const { accountId, resourceId, may } = storeOf(request);
    // Without the right the printers aren't even looked for.
    return { targets: may('print_labels') ? await printTargets(shop, resourceId, accountId) : [] };
  });

  app.get(at(paths.profiles), (request): { profiles: PrinterProfile[] } => {
    const { db, may } = storeOf(request);
    const { deviceId } = rightsOfRequest(request);
    return { profiles: may('print_labels') ? printerProfiles({ db, deviceId }) : [] };
  });

  app.put(at(paths.profiles), (request): PrinterProfile => {
    const { place } = printing(request);
    const fields = fieldsOf(request.body);
    // The draft is read before the transaction begins, so bad input is refused without taking the
    // write lock.
    const draft = profileDraft(fields.record('profile'));
    const expected = fields.optionalText('expected_version') ?? null;
    // `immediate` takes SQLite's write lock at the start, so what `saveProfile` reads can't be
    // changed by another connection before it writes. The callback must stay synchronous: the
    // transaction ends when it returns, and rolls back if it throws.
    return place.db.transaction(() => saveProfile(place, draft, expected)).immediate();
  });

  app.get(at(paths.categories), (request): { categories: LabelCategory[] } => {
    const { db, may } = storeOf(request);
    return { categories: may('print_labels') ? storeSummary(db).categories : [] };
  });

  app.get(at(paths.products), async (request, reply) => {
    const access = storeOf(request);
    // The empty `query_id` belongs to no kept search; with no next cursor either, the page has
    // nothing to ask for further.
    const nothing: LabelProductPage = { query_id: '', total: 0, items: [], next_cursor: null };
    if (!access.may('print_labels')) return nothing;
    // `productPage` returns finished JSON as bytes, so it goes out through `sendJson`; returned
    // plainly like `nothing`, it wouldn't be sent as JSON.
    return sendJson(reply, await productPage(access, fieldsOf(request.query), shop.now()));
  });

  app.post(at(paths.selection), async (request): Promise<{ items: LabelSelection[] }> => {
    const { access } = printing(request);
    // `printing` comes first here and in the routes below, so someone without the right is refused
    // before his input is looked at.
    return { items: await selectedProducts(access, fieldsOf(request.body), shop.now()) };
  });

  app.post(at(paths.preview), async (request, reply) => {
    const { access, place } = printing(request);
    return sendPreview(reply, await previewLabels(access, place, fieldsOf(request.body)));
  });

  app.post(at(paths.design_preview), async (request, reply) => {
    const { access, place } = printing(request);
    return sendPreview(reply, await previewDesign(access, place, fieldsOf(request.body)));
  });

  app.post(at(paths.submit), async (request): Promise<LabelPrintJob> => {
    const { access, place } = printing(request);
    return submitLabels(access, place, fieldsOf(request.body));
  });

  app.get(at(paths.get), async (request: OfJob): Promise<LabelPrintJob> => {
    return withNotice(findJob(printing(request).place, request.params.job_id));
  });

  app.get(at(paths.job_preview), async (request: OfJob, reply) => {
    const { access, place } = printing(request);
    return sendPreview(reply, await previewJob(access, place, request.params.job_id));
  });

  app.post(at(paths.dispatch), async (request: OfJob): Promise<LabelPrintJob> => {
    const { access, place } = printing(request);
    // The request for paper is recorded before printing begins, and an error here keeps `printJob`
    // from running.
    const { id } = askForPaper(place, request.params.job_id);
    await printJob(shop, access.resourceId, place, id);
    // Read again, because the job found before printing doesn't show how it went.
    return withNotice(findJob(place, id), true);
  });

  app.post(at(paths.confirm), async (request: OfJob): Promise<LabelPrintJob> => {
    return withNotice(confirmCopies(printing(request).place, request.params.job_id, fieldsOf(request.body)));
  });

  app.post(at(paths.confirm_page), async (request: OfPage): Promise<LabelPrintJob> => {
    const { job_id, page_id } = request.params;
    return withNotice(confirmPage(printing(request).place, job_id, page_id, fieldsOf(request.body)));
  });

  app.post(at(paths.confirm_paper), async (request: OfJob): Promise<LabelPrintJob> => {
    return withNotice(confirmPaper(printing(request).place, request.params.job_id, fieldsOf(request.body)));
  });

  app.post(at(paths.reprint), async (request: OfJob): Promise<LabelPrintJob> => {
    const { access, place } = printing(request);
    return reprintLabels(access, place, request.params.job_id, fieldsOf(request.body));
  });

  app.post(at(paths.mobile_preset), (request): LabelLayout => {
    // Called only for its refusal. The layout is worked out from the body alone and needs no
    // database.
    requireStoreAccess(request, 'print_labels');
    return readyLayout(presetRequest(fieldsOf(request.body)));
  });

  app.post(at(paths.batch_preview), async (request, reply) => {
    const { access, place } = printing(request);
    return sendJson(reply, jsonBytes(await previewBatch(access, place, fieldsOf(request.body))));
  });

  app.post(at(paths.batch_submit), async (request): Promise<LabelPrintBatch> => {
    const { access, place } = printing(request);
    return submitBatch(access, place, fieldsOf(request.body));
  });

  app.get(at(paths.batch_get), (request: OfBatch): LabelPrintBatch => {
    // Batches are read with the same place as jobs, so account and device are at hand there too.
    return readBatch(printing(request).place, request.params.batch_id);
  });

  app.post(at(paths.batch_prepare), async (request: OfGroup): Promise<LabelPrintBatch> => {
    const { access, place } = printing(request);
    return prepareGroup(access, place, request.params.batch_id, request.params.template_kind);
  });

  app.post(at(paths.batch_abandon), (request: OfGroup): LabelPrintBatch => {
    return abandonGroup(printing(request).place, request.params.batch_id, request.params.template_kind);
  });

  app.post(at(paths.editor_job), async (request): Promise<LabelPrintJob> => {
    const { access, place } = printing(request);
    return submitEditorLabel(access, place, fieldsOf(request.body));
  });

  app.post(at(phonePrintPaths.take), async (request: OfJob, reply) => {
    const paper = await takeToPhone(printing(request).place, request.params.job_id, fieldsOf(request.body));
    return sendJson(reply, jsonBytes(paper));
  });

  app.post(at(phonePrintPaths.result), (request: OfJob): LabelPrintJob => {
    return keepResult(printing(request).place, request.params.job_id, fieldsOf(request.body));
  });

  app.get(at(phonePrintPaths.immediateContext), async (request: OfProduct): Promise<ImmediateLabelContext> => {
    const { access, place } = printing(request);
    // The scope goes along, so the phone gets it together with the product in one answer.
    // `can_print` is true in it, since `printing` has let the request through.
    return immediateContext(access, place, scopeOf(request, access), request.params.barcode);
  });

  app.post(at(phonePrintPaths.immediateReport), (request, reply) => {
    // Must finish before the reply: 204 has no body, so an error thrown here is the only sign that
    // the report wasn't kept.
    keepImmediateReport(printing(request).place.db, fieldsOf(request.body));
    return reply.code(204).send();
  });

  // A complete path of its own, hence without `at`. The right to print is still demanded, though
  // only the database is passed on.
  app.post(printedOnPhonePath, (request): PrintedOnPhoneReply => {
    return takeOnLabel(printing(request).place.db, fieldsOf(request.body));
  });

  /** Products are read as the printer of labels may see them; jobs are written whoever he is. */
  function printing(request: FastifyRequest): { access: StoreAccess; place: JobPlace } {
    // Throws when the right is missing, which ends the request with 403 before any database is
    // picked.
    const access = requireStoreAccess(request, 'print_labels');
    const { accountId, resourceId } = access;
    const { deviceId } = rightsOfRequest(request);
    // The time is taken once, so whatever one request writes with this place bears the same
    // moment, even if printing in between takes long.
    return { access, place: { db: shop.stores.of(resourceId), accountId, deviceId, now: shop.now() } };
  }
}

const sendPreview = (reply: FastifyReply, preview: LabelPreview): FastifyReply => sendJson(reply, jsonBytes(preview));

/**
 * Doesn't refuse anybody: a missing right shows as `can_print: false`, so the page can ask for its
 * scope in any case.
 */
function scopeOf(request: FastifyRequest, { accountId, isOwner, resourceId, may }: StoreAccess): LabelPrintScope {
  return {
    resource_id: resourceId,
    device_id: rightsOfRequest(request).deviceId,
    source_platform: platformOf(request),
    actor_key: accountId,
    author_kind: isOwner ? 'owner' : 'employee',
    can_print: may('print_labels'),
  };
}

/** Staff have no sign-in that would remember it. */
function platformOf(request: FastifyRequest): LabelPrintScope['source_platform'] {
  const { signIn, staff } = request;
  // Staff name their platform in a header with each request; for others it comes from the sign-in.
  const platform = (staff ? header(request, headers.clientPlatform) : signIn?.client_platform)?.toUpperCase();
  // Case doesn't matter: "android" counts as ANDROID. A missing or unknown name, such as "ios",
  // becomes WEB.
  return platform === 'ANDROID' || platform === 'WINDOWS' ? platform : 'WEB';
}
