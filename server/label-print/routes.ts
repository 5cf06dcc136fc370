import type { FastifyInstance, FastifyReply, FastifyRequest } from 'fastify';
import {
  type LabelCategory,
  type LabelPreview,
  type LabelPrintJob,
  type LabelPrintScope,
  type LabelProductPage,
  type LabelSelection,
  labelPrintPath,
  type PrinterProfile,
  type PrintTarget,
  labelPrintPaths as paths,
} from '../../contract/label-print';
import type { Id } from '../../contract/values';
import { fieldsOf } from '../requests/input';
import { jsonBytes, sendJson } from '../requests/json-reply';
import { requireStoreAccess, rightsOfRequest, type StoreAccess, storeOf } from '../rights/store-access';
import { storeSummary } from '../store/content';
import { confirmCopies, confirmPage, confirmPaper } from './jobs/confirmations';
import { findJob, type JobPlace } from './jobs/job-records';
import { askForPaper, printJob, resumePrinting, withNotice } from './jobs/store-computer';
import { previewDesign, previewJob, previewLabels, reprintLabels, submitLabels } from './jobs/submission';
import { profileDraft } from './printers/profile-input';
import { printerProfiles, saveProfile } from './printers/profiles';
import { printTargets } from './printers/targets';
import { productPage, selectedProducts } from './products/product-queries';

type OfJob = FastifyRequest<{ Params: { job_id: Id } }>;
type OfPage = FastifyRequest<{ Params: { job_id: Id; page_id: Id } }>;

/** The reads answer those who may not print too, with nothing: the page asks at every start. */
export function labelPrintRoutes(app: FastifyInstance): void {
  const { shop } = app;
  const at = (path: string): string => labelPrintPath + path;

  // Before anybody can ask for more; the other listener begins after this one.
  if (app.servedBy === 'server')
    app.addHook('onReady', async () => {
      resumePrinting(shop).catch((error: unknown) => console.error('Printing what was left:', error));
    });

  app.get(at(paths.scope), (request): LabelPrintScope => {
    const { accountId, isOwner, resourceId, may } = storeOf(request);
    return {
      resource_id: resourceId,
      device_id: rightsOfRequest(request).deviceId,
      source_platform: platformOf(request),
      actor_key: accountId,
      author_kind: isOwner ? 'owner' : 'employee',
      can_print: may('print_labels'),
    };
  });

  app.get(at(paths.targets), async (request): Promise<{ targets: PrintTarget[] }> => {
    const { resourceId, may } = storeOf(request);
    return { targets: may('print_labels') ? await printTargets(shop, resourceId) : [] };
  });

  app.get(at(paths.profiles), (request): { profiles: PrinterProfile[] } => {
    const { db, may } = storeOf(request);
    return { profiles: may('print_labels') ? printerProfiles(db) : [] };
  });

  app.put(at(paths.profiles), (request): PrinterProfile => {
    const { db } = printing(request).place;
    const fields = fieldsOf(request.body);
    const draft = profileDraft(fields.record('profile'));
    return db.transaction(() => saveProfile(db, draft, fields.optionalText('expected_version') ?? null)).immediate();
  });

  app.get(at(paths.categories), (request): { categories: LabelCategory[] } => {
    const { db, may } = storeOf(request);
    return { categories: may('print_labels') ? storeSummary(db).categories : [] };
  });

  app.get(at(paths.products), async (request): Promise<LabelProductPage> => {
    const access = storeOf(request);
    if (!access.may('print_labels')) return { query_id: '', total: 0, items: [], next_cursor: null };
    return productPage(access, fieldsOf(request.query), shop.now());
  });

  app.post(at(paths.selection), async (request): Promise<{ items: LabelSelection[] }> => {
    const { access } = printing(request);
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
    const { id } = askForPaper(place, request.params.job_id);
    await printJob(shop, access.resourceId, place, id);
    return findJob(place, id).job;
  });

  app.post(at(paths.confirm), (request: OfJob): LabelPrintJob => {
    return confirmCopies(printing(request).place, request.params.job_id, fieldsOf(request.body));
  });

  app.post(at(paths.confirm_page), (request: OfPage): LabelPrintJob => {
    const { job_id, page_id } = request.params;
    return confirmPage(printing(request).place, job_id, page_id, fieldsOf(request.body));
  });

  app.post(at(paths.confirm_paper), (request: OfJob): LabelPrintJob => {
    return confirmPaper(printing(request).place, request.params.job_id, fieldsOf(request.body));
  });

  app.post(at(paths.reprint), async (request: OfJob): Promise<LabelPrintJob> => {
    const { access, place } = printing(request);
    return reprintLabels(access, place, request.params.job_id, fieldsOf(request.body));
  });

  /** Products are read as the printer of labels may see them; jobs are written whoever he is. */
  function printing(request: FastifyRequest): { access: StoreAccess; place: JobPlace } {
    const access = requireStoreAccess(request, 'print_labels');
    const { accountId, resourceId } = access;
    return { access, place: { db: shop.stores.of(resourceId), accountId, now: shop.now() } };
  }
}

const sendPreview = (reply: FastifyReply, preview: LabelPreview): FastifyReply => sendJson(reply, jsonBytes(preview));

function platformOf({ signIn }: FastifyRequest): LabelPrintScope['source_platform'] {
  const platform = signIn?.client_platform.toUpperCase();
  return platform === 'ANDROID' || platform === 'WINDOWS' ? platform : 'WEB';
}
