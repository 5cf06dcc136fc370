/*
 * Connects the cashier paths to the code that does the work. Handlers take the till from the
 * request, through `tillOfManager` where cashiers, settings or a day's records are managed and
 * through `tillOf` for what a till does itself. Input passes through `fieldsOf`, and the time
 * comes from `shop.now()`. Changes to cashiers and settings run through `changeOnce` under their
 * operation id, so that a request sent twice is carried out once.
 */
import type { FastifyInstance, FastifyRequest } from 'fastify';
import {
  type CashierDeletionReply,
  type CashierDeletions,
  type CashierList,
  type CashierSales,
  cashierPaths,
  type ShiftRecords,
  shortestCashierPassword,
  type WorkSessionReply,
} from '../../contract/cashier';
import {
  type CashFloat,
  type CashierEntryContext,
  type CashierEntryResult,
  checkoutPaths,
  type PaymentPolicy,
} from '../../contract/checkout';
import type { Day } from '../../contract/values';
import { changePaymentPolicy, paymentPolicy } from '../checkout/payment-policy';
import { type Till, tillOf, tillOfManager } from '../checkout/till';
import { invalidInput } from '../requests/errors';
import { writeOnce } from '../requests/idempotency';
import { type Fields, fieldsOf } from '../requests/input';
import { isDay, storeDay } from '../store/store-time';
import {
  cashierList,
  changeCashier,
  changeOpeningCash,
  createCashier,
  type KeptPassword,
  keepPassword,
  openingCash,
} from './cashiers';
import { deletionsOfDay, keepDeletion } from './deletions';
import { enterTill, entryContext } from './entry';
import { takeOfflineEntry } from './offline-entry';
import { openEnvelope, passwordKey } from './password-key';
import { salesOfDay, shiftsOfDay } from './shift-records';
import { endWorkSession, workSessionState } from './work-sessions';

/** It comes back with every opening, and names all cashiers. */
const largestGrant = 4 * 1024 * 1024;

export function cashierRoutes(app: FastifyInstance): void {
  const { shop } = app;

  app.get(
    checkoutPaths.roster,
    (request): Promise<CashierEntryContext> =>
      entryContext(tillOf(request), fieldsOf(request.query), { signer: shop.cashierGrants, now: shop.now() }),
  );

  app.post(
    checkoutPaths.entry,
    (request): Promise<CashierEntryResult> =>
      enterTill(tillOf(request), fieldsOf(request.body), {
        strangers: shop.strangers,
        address: request.ip,
        now: shop.now(),
      }),
  );

  // The signer has to be the one that the roster path signs grants with; with another key,
  // openings made offline would be refused.
  app.post(
    checkoutPaths.offlineEntry,
    { bodyLimit: largestGrant },
    (request): CashierEntryResult =>
      takeOfflineEntry(tillOf(request), fieldsOf(request.body), { signer: shop.cashierGrants, now: shop.now() }),
  );

  app.get(cashierPaths.cashiers, async (request): Promise<CashierList> => {
    const list = cashierList(tillOfManager(request));
    // The page needs this key to seal a new password before it sends one.
    return { ...list, password_key: await passwordKey(shop.now()) };
  });

  app.post(cashierPaths.cashiers, async (request): Promise<CashierList> => {
    const till = tillOfManager(request);
    const fields = fieldsOf(request.body);
    // Awaited before `changeOnce`, whose change runs synchronously. So a repeated request has to
    // bring a password that can still be opened, too.
    const password = await newPassword(fields, shop.now());
    return changeOnce(till, 'create', fields, () => {
      createCashier(till, fields, password);
      return cashierList(till);
    });
  });

  app.put<{ Params: { id: string } }>(`${cashierPaths.cashiers}/:id`, async (request): Promise<CashierList> => {
    const till = tillOfManager(request);
    const fields = fieldsOf(request.body);
    const hasNew = fields.has('password_envelope') || (fields.has('password') && fields.values.password !== '');
    // `null` tells `changeCashier` that no new password was sent, as when just a name or note is
    // edited.
    const password = hasNew ? await newPassword(fields, shop.now()) : null;
    const id = fieldsOf(request.params).whole('id');
    // The id stands in the path and not in the body. Without it here, the same body sent for
    // cashiers 3 and 4 would be remembered as the same request.
    return changeOnce(till, `change ${id}`, fields, () => {
      changeCashier(till, id, fields, password);
      return cashierList(till);
    });
  });

  // Any till may read the amount, as it is needed at the opening; changing it below takes a
  // manager.
  app.get(cashierPaths.openingCash, (request): CashFloat => openingCash(tillOf(request)));

  app.put(cashierPaths.openingCash, (request): CashFloat => {
    const till = tillOfManager(request);
    const fields = fieldsOf(request.body);
    return changeOnce(till, 'opening cash', fields, () => changeOpeningCash(till, fields));
  });

  app.get(cashierPaths.paymentPolicy, (request): PaymentPolicy => paymentPolicy(tillOf(request)));

  app.put(cashierPaths.paymentPolicy, (request): PaymentPolicy => {
    const till = tillOfManager(request);
    const fields = fieldsOf(request.body);
    return changeOnce(till, 'payment policy', fields, () => changePaymentPolicy(till, fields));
  });

  app.post(`${cashierPaths.workSessions}:resource/activity`, (request): WorkSessionReply => {
    const entryId = fieldsOf(request.body).text('entry_id', { max: 100 });
    return { state: workSessionState(tillOf(request), entryId) };
  });

  app.post(`${cashierPaths.workSessions}:resource/end`, (request, reply) => {
    endWorkSession(tillOf(request), fieldsOf(request.body).text('entry_id', { max: 100 }), shop.now());
    return reply.code(204).send();
  });

  // Handed in by the till itself, while reading the day's deletions below takes a manager.
  app.post(
    cashierPaths.deletions,
    (request): CashierDeletionReply => keepDeletion(tillOf(request), fieldsOf(request.body)),
  );

  app.get(
    cashierPaths.deletions,
    (request): CashierDeletions => deletionsOfDay(tillOfManager(request).db, dayOf(request)),
  );

  app.get(cashierPaths.sales, (request): CashierSales => salesOfDay(tillOfManager(request).db, dayOf(request)));

  app.get(cashierPaths.shiftRecords, (request): ShiftRecords => shiftsOfDay(tillOfManager(request).db, dayOf(request)));

  // Shared by the three daily reports. Without a day in the query it is today by the store's own
  // reckoning, and a day that `isDay` doesn't accept is refused before any report is read.
  function dayOf({ query }: FastifyRequest): Day {
    const day = fieldsOf(query).optionalText('day') ?? storeDay(shop.now());
    if (!isDay(day)) throw invalidInput('请选择正确的日期。', 'day');
    return day;
  }
}

async function newPassword(fields: Fields, now: number): Promise<KeptPassword> {
  // A function, so that these two fields are asked for only when there is an envelope. Their order
  // has to match what the page sealed with, and the operation id ties the password to this one
  // change.
  const sealedFor = () => [fields.text('resource_id'), fields.text('operation_id', { max: 100 })];
  const isSealed = fields.has('password_envelope');
  // Either way the result is read as fields, so a sealed password and one sent as a plain field
  // meet the same checks below.
  const secrets = isSealed ? await openEnvelope(fields.record('password_envelope'), sealedFor(), now) : fields;
  const password = secrets.secret('password', '请输入收银员密码。');
  // Checked here because the length can't be told from the sealed form, nor later from what is
  // kept.
  if (password.length < shortestCashierPassword)
    throw invalidInput(`密码至少${shortestCashierPassword}位。`, 'password');
  return keepPassword(password);
}

/** What was sent is remembered by its digest: a short password could be read out of that, and each attempt seals it anew. */
function changeOnce<Reply>({ db, accountId }: Till, what: string, fields: Fields, change: () => Reply): Reply {
  // Sealing the same password again gives different bytes, so with the envelope left in, a
  // repeated request would look like a new one. What remains must be equal each time.
  const request = fields.without(['password', 'password_envelope']).values;
  const id = fields.text('operation_id', { max: 100 });
  // `what` separates the kinds of change, so that equal fields sent for the opening cash and for
  // the payment policy don't count as one request.
  return writeOnce(db, { id, accountId, request: ['cashiers', what, request] }, change);
}
