/*
 * Connects the HTTP paths for scale labels to the functions that do the work. A handler first
 * takes the caller's access from the request: through `scaleAccess` where someone without the
 * right still gets an answer, through `requireScaleRight` where one particular right is needed. It
 * then works on the store's database from that access, with `shop.now()` wherever a time is
 * needed. Saving settings needs the accounts database, `shop.db`, as well, and answers with the
 * settings as they stand afterwards.
 */
import type { FastifyInstance, FastifyReply, FastifyRequest } from 'fastify';
import {
  type ScaleException,
  type ScaleLabelPage,
  type ScaleLabelRecord,
  type ScalePhotoCode,
  type ScaleRegistered,
  type ScaleSamplePreview,
  type ScaleTrackingSettings,
  type ScaleTrackingSummary,
  scaleLabelPath,
  scaleLabelPaths,
  scaleVoidReasons,
} from '../../contract/scale-labels';
import type { Id } from '../../contract/values';
import { notFound } from '../requests/errors';
import { fieldsOf, idOf } from '../requests/input';
import type { Shop } from '../shop';
import { readRule, requireLabel } from '../store/scale-labels/label-rule';
import { requireScaleRight, requireSettings, scaleAccess } from './access';
import { resolveException, voidLabel } from './corrections';
import { PhotoCodes } from './photo-codes';
import { labelRecord, openExceptions } from './records';
import { closeSession, openSession, productName, register, undoRegistration } from './registrations';
import { changeSettings, setUp, shownSettings } from './settings';

/**
 * Types the `:session` part of the path for undo and close; it adds no check at run time.
 */
type OfSession = FastifyRequest<{ Params: { session: Id } }>;

/**
 * One object shared by all requests that get it, so it must not be changed in place.
 */
const nothing: ScaleTrackingSummary = {
  total: 0,
  unsold: 0,
  today_sold: 0,
  overdue: 0,
  voided: 0,
  exceptions: 0,
  sources: [],
};

/** Who may not see the labels is answered with none. */
export function scaleLabelRoutes(app: FastifyInstance, shop: Shop): void {
  const photos = new PhotoCodes(app);
  // The rest follows the named path, so `at('exceptions', '/:id/resolve')` is the exceptions path
  // with an id and `/resolve` after it.
  const at = (path: keyof typeof scaleLabelPaths, rest = ''): string =>
    `${scaleLabelPath}${scaleLabelPaths[path]}${rest}`;
  const done = (reply: FastifyReply): FastifyReply => reply.status(204).send();

  app.get(at('settings'), (request): ScaleTrackingSettings => shownSettings(shop.db, scaleAccess(request)));

  app.put(at('settings'), (request): ScaleTrackingSettings => {
    changeSettings(shop.db, requireScaleRight(request, 'manage'), fieldsOf(request.body), shop.now());
    // The access is asked for again, since the one handed to `changeSettings` was taken before the
    // save.
    return shownSettings(shop.db, scaleAccess(request));
  });

  app.post(at('setup'), (request): ScaleTrackingSettings => {
    setUp(shop.db, requireScaleRight(request, 'manage'), fieldsOf(request.body));
    return shownSettings(shop.db, scaleAccess(request));
  });

  app.post(at('preview'), (request): ScaleSamplePreview => {
    const { db } = requireScaleRight(request, 'manage');
    const fields = fieldsOf(request.body);
    // The rule comes from the request and not from the saved settings, so a rule can be tried on a
    // real barcode before it is saved. The handler itself stores nothing.
    const label = requireLabel(
      readRule(fields.record('rule')),
      fields.text('barcode', { message: '请输入标签条码。' }),
    );
    const { amount_minor, product_code } = label;
    return { amount_minor, product_code, product_name: productName(db, label) };
  });

  app.post(at('photo'), (request): Promise<ScalePhotoCode> => {
    const { accountId } = requireScaleRight(request, 'manage');
    return photos.read(request, accountId);
  });

  app.get(at('summary'), async (request): Promise<ScaleTrackingSummary> => {
    const { rights, settings, ask } = scaleAccess(request);
    // A shop that isn't set up gets the same zeros as a caller without the right to read, so the
    // page can't tell the two apart by this answer.
    return settings && rights.includes('read') ? ask('scaleLabelSummary', shop.now()) : nothing;
  });

  app.get(scaleLabelPath, async (request): Promise<ScaleLabelPage> => {
    const { rights, ask } = scaleAccess(request);
    // The page number is 1 whatever page was asked for, as the query isn't looked at here.
    if (!rights.includes('read')) return { items: [], page: 1, total: 0 };
    return ask('scaleLabelPage', { query: request.query, now: shop.now() });
  });

  app.get(`${scaleLabelPath}/:id`, (request): ScaleLabelRecord => {
    const { rights, db } = scaleAccess(request);
    // A single label has no empty form to answer with, so a missing right is reported as a label
    // that wasn't found.
    if (!rights.includes('read')) throw notFound('没有找到这张标签。');
    return labelRecord(db, idOf(request), shop.now());
  });

  app.post(`${scaleLabelPath}/:id/void`, (request, reply): FastifyReply => {
    const { db } = requireScaleRight(request, 'void');
    const fields = fieldsOf(request.body);
    // The reason has to be one of the contract's list; it is checked before `voidLabel` touches
    // the label.
    const reason = fields.oneOf('reason', scaleVoidReasons, '请选择作废原因。');
    voidLabel(db, idOf(request), { reason, note: fields.keptText('note', 200) }, shop.now());
    return done(reply);
  });

  app.get(at('exceptions'), (request): ScaleException[] => {
    const { rights, db } = scaleAccess(request);
    // Without a page number the first page is meant. The number is read before the right is
    // considered, so a bad one is treated alike for everybody.
    const page = fieldsOf(request.query).optionalWhole('page', { min: 1, max: 1e9 }) ?? 1;
    return rights.includes('read') ? openExceptions(db, page) : [];
  });

  app.post(at('exceptions', '/:id/resolve'), (request, reply): FastifyReply => {
    // Resolving an exception takes the same right as voiding a label; there is no separate one.
    // The account goes along with the note.
    const { db, accountId } = requireScaleRight(request, 'void');
    const note = fieldsOf(request.body).text('note', { max: 500, message: '请写下核查结果。' });
    resolveException(db, idOf(request), { accountId, note }, shop.now());
    return done(reply);
  });

  app.post(at('sessions'), (request): { id: Id } => {
    const access = requireScaleRight(request, 'scan');
    // The result isn't used: the call stands before `openSession` so that a refusal leaves no
    // session behind.
    requireSettings(access);
    return { id: openSession(access.db, access.accountId, shop.now()).id };
  });

  app.post(at('registrations'), (request): ScaleRegistered => {
    const access = requireScaleRight(request, 'scan');
    return register(access, fieldsOf(request.body), shop.now());
  });

  app.post(at('sessions', '/:session/undo'), (request: OfSession, reply): FastifyReply => {
    const access = requireScaleRight(request, 'scan');
    undoRegistration(access, request.params.session, fieldsOf(request.body), shop.now());
    return done(reply);
  });

  app.post(at('sessions', '/:session/close'), (request: OfSession, reply): FastifyReply => {
    closeSession(requireScaleRight(request, 'scan'), request.params.session, shop.now());
    return done(reply);
  });
}
