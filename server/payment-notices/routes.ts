/*
 * Serves the payment records to the shop's pages and takes notices from the provider. The routes
 * for pages go through `accessOf`, which checks the right to see sales and opens the provider for
 * that shop; the notice route has no sign-in and finds its account by the key in the path. A page
 * reads the records, then holds a request on the changes route until the position moves, and reads
 * again. Readings run in `shop.payments`, so the handlers start them or wait for them without
 * reading the provider themselves.
 */
import type { FastifyInstance, FastifyReply, FastifyRequest } from 'fastify';
import {
  changesWait,
  type MPAccountReply,
  type MPChanges,
  type MPPaymentDetailReply,
  type MPRecordsSnapshot,
  paymentNoticePaths,
} from '../../contract/payment-notices';
import type { Id } from '../../contract/values';
import { signInOf } from '../core/sign-ins';
import { findResource } from '../database/grants';
import { invalidInput, notAllowed, notFound } from '../requests/errors';
import { fieldsOf } from '../requests/input';
import { requireStoreAccess, type StoreAccess } from '../rights/store-access';
import type { Shop } from '../shop';
import { storeDay } from '../store/store-time';
import { accountOfNoticeKey, connectAccount, hasAccounts, storedAccounts } from './records/accounts';
import { readingState, saveReading } from './records/book';
import { detailOf, movementOf } from './records/movements';
import { readPaymentsRange } from './records/query';

type OfNotice = FastifyRequest<{ Params: { resource: Id; key: string } }>;
type OfMovement = FastifyRequest<{ Params: { merchant: Id; id: string } }>;

/** Where the provider tells of payments; not under `/api/`, as it has no sign-in. */
const noticesPath = '/payment-notices/';

export function paymentNoticeRoutes(app: FastifyInstance, shop: Shop): void {
  const { payments } = shop;
  const noticesUrl = (resourceId: Id): string => `${shop.url}${noticesPath}${resourceId}/`;
  /** Whoever may see the shop's sales sees what was paid for them. */
  const accessOf = (request: FastifyRequest): StoreAccess => {
    const access = requireStoreAccess(request, 'view_sales');
    payments.provider.open(access.resourceId, shop.stores.of(access.resourceId), shop.now());
    return access;
  };

  app.get(paymentNoticePaths.records, (request): Promise<MPRecordsSnapshot> => {
    const { ask, resourceId, isOwner } = accessOf(request);
    return ask('paymentRecords', {
      query: request.query,
      noticesUrl: isOwner ? noticesUrl(resourceId) : null,
      // As it was before the records were read: who sees it end too early would have them read again.
      syncing: payments.isReading(resourceId),
      demonstration: payments.provider.isOn,
      pictureDomain: shop.settings.paymentPicturesDomain,
      today: storeDay(shop.now()),
    });
  });

  app.get(paymentNoticePaths.changes, async (request, reply): Promise<MPChanges | FastifyReply> => {
    const { resourceId } = accessOf(request);
    const db = shop.stores.of(resourceId);
    const query = fieldsOf(request.query);
    const after = query.optionalWhole('after', { min: 0 }) ?? 0;
    const seconds = query.optionalNumber('wait', { min: 0 }) ?? changesWait;
    // Worked out afresh at each call, because the position and the reading may both have moved
    // during the wait.
    const present = (): MPChanges => {
      const { position } = readingState(db);
      // A restored backup knows an older position than the page does.
      return { changed: position !== after, cursor: position, syncing: payments.isReading(resourceId) };
    };
    payments.lookForNew(resourceId, db);
    const { changed, syncing } = present();
    // A page that still believes in a reading that is over is answered at once, even with its
    // position unchanged. Otherwise it would show the reading as under way until the wait ran out.
    if (changed || (query.flag('syncing') && !syncing)) return present();

    // One signal for whatever ends the wait early: the page closing the connection, a change in
    // access, or the end of the listening.
    const interruption = new AbortController();
    const interrupt = (): void => interruption.abort();
    reply.raw.on('close', interrupt);
    const stopListening = shop.changes.listen(resourceId, db, {
      signInId: signInOf(request).id,
      // Other news of the shop doesn't end the wait; `payments.wait` is what hears of payments.
      tell: () => {},
      checkAccess: interrupt,
      end: interrupt,
    });
    // The page may ask for a shorter wait than `changesWait`, but not for a longer one. Seconds
    // become milliseconds: 5 gives 5000.
    await payments.wait(resourceId, Math.min(seconds, changesWait) * 1000, interruption.signal);
    stopListening();
    // Nobody is left to answer. `hijack` tells Fastify not to send a reply of its own.
    if (reply.raw.destroyed) return reply.hijack();
    // The right to see them may have been taken away meanwhile.
    accessOf(request);
    return present();
  });

  app.get(`${paymentNoticePaths.detail}:merchant/:id`, (request: OfMovement): MPPaymentDetailReply => {
    const db = shop.stores.of(accessOf(request).resourceId);
    const movement = movementOf(db, request.params.merchant, request.params.id);
    if (!movement) throw notFound('没有找到这笔交易。');
    return { payment: payments.provider.withReleases(detailOf(db, movement), shop.now()) };
  });

  app.post(paymentNoticePaths.sync, (request, reply): FastifyReply => {
    const { resourceId } = accessOf(request);
    const db = shop.stores.of(resourceId);
    const days = readPaymentsRange(fieldsOf(request.body));
    if (!hasAccounts(db)) throw invalidInput('请先连接收款账户。');
    // Not awaited: the page gets its 202 now and learns of the end through the changes route.
    payments.read(resourceId, db, days);
    return reply.status(202).send({});
  });

  app.post(paymentNoticePaths.account, (request): MPAccountReply => {
    const { resourceId, isOwner } = accessOf(request);
    if (!isOwner) throw notAllowed('只有店主可以连接收款账户。');
    const db = shop.stores.of(resourceId);
    const { id, isNew } = connectAccount(shop, resourceId, fieldsOf(request.body), payments.provider.accepts);
    // Nothing of a new account has been read yet.
    saveReading(db, shop.now(), isNew ? { known: null } : {});
    // Wakes the requests held on the changes route, so that open pages hear of the account.
    payments.tell(resourceId);
    const account = storedAccounts(db, noticesUrl(resourceId)).find((one) => one.id === id);
    return { notification_url: account?.notification_url ?? '' };
  });

  /** What a notice says isn't believed: it only has us ask the provider itself. */
  app.post(`${noticesPath}:resource/:key`, (request: OfNotice): object => {
    const { resource, key } = request.params;
    // The shop is looked up before its store is opened. An unknown shop and an unknown key end in
    // the same 404.
    const db = findResource(shop.db, resource) && shop.stores.of(resource);
    const account = db && accountOfNoticeKey(db, key);
    if (!db || !account) throw notFound('没有找到这个通知地址。');
    payments.lookForNew(resource, db);
    const isConfirmed = payments.provider.confirms(db, account, paymentNamedIn(request.body));
    // Saved and told once, with the first confirmed notice; later ones find `is_notified` set. A
    // notice that isn't confirmed is still answered with 200, and has had new payments looked for.
    if (isConfirmed && !readingState(db).is_notified) {
      saveReading(db, shop.now(), { is_notified: true });
      payments.tell(resource);
    }
    return {};
  });
}

/** "" where it names none. */
function paymentNamedIn(notice: unknown): Id {
  // { data: { id: '404' } } gives '404'. `has` is asked first, as a notice may come without
  // `data`.
  const fields = fieldsOf(notice);
  return (fields.has('data') && fields.record('data').optionalText('id')) || '';
}
