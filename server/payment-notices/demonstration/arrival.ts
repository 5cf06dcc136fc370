/*
 * Turns the fields of a request into one payment at a shop's till and books it as if it had just
 * happened. The fields are checked and completed with defaults, made into an income or an expense,
 * and saved together with a reading of the account; then the shop is told. Only the amount is
 * required.
 */
import { fundingSources, paymentChannels, paymentDirections, paymentStatuses } from '../../../contract/payment-notices';
import type { Id } from '../../../contract/values';
import type { Fields } from '../../requests/input';
import type { Shop } from '../../shop';
import { saveMovement, saveReading } from '../records/book';
import type { Movement } from '../records/movements';
import { mainAccount, tillOf } from './accounts';
import { expenseOf, incomeOf } from './payments';

/** Of those that tests have ordered without an id. It follows the clock: a server that begins anew has others in its books. */
let lastId = 0;

/** Somebody pays now. With the id of a movement that is there, the same payment has changed. */
export function arrive(shop: Shop, resourceId: Id, fields: Fields): Pick<Movement, 'merchant_id' | 'id'> {
  const db = shop.stores.of(resourceId);
  const now = shop.now();
  shop.payments.provider.open(resourceId, db, now);
  const amount = fields.whole('amount_minor', { min: 1 });
  // The amount is read first because it bounds this one: no more can be given back than was paid.
  const refunded = fields.optionalWhole('refunded_minor', { min: 0, max: amount }) ?? 0;
  const name = fields.optionalText('counterparty_name');
  // Two orders within one millisecond still get different ids: at 1000, the first gets 1000 and
  // the second 1001. The number advances even if the request brings its own id.
  lastId = Math.max(lastId + 1, now);
  const payment = {
    ...tillOf(fields.optionalText('merchant_id') ?? mainAccount, '1'),
    id: fields.optionalText('id') ?? String(lastId),
    at: now - (fields.optionalWhole('seconds_ago', { min: 0 }) ?? 0) * 1000,
    amount,
    channel: fields.has('channel') ? fields.oneOf('channel', paymentChannels) : 'qr',
    source: fields.has('funding_source') ? fields.oneOf('funding_source', fundingSources) : 'account_money',
    status: fields.has('status') ? fields.oneOf('status', paymentStatuses) : 'approved',
    currency: fields.optionalText('currency') ?? 'ARS',
    reference: fields.optionalText('external_reference') ?? '',
    refunds: refunded > 0 ? [{ afterMs: 0, amount: refunded }] : [],
    releaseDays: fields.optionalWhole('release_days', { min: 0 }) ?? 0,
    facts: name === undefined ? {} : { counterparty_name: name, counterparty_name_source: 'payer.name' },
  } as const;
  const direction = fields.has('direction') ? fields.oneOf('direction', paymentDirections) : 'income';
  const movement =
    direction === 'income' ? incomeOf(payment) : expenseOf({ ...payment, to: name ?? '', description: 'Compra' });
  // Movement and reading are saved together or not at all. Listeners are told only afterwards, so
  // whoever then looks finds both.
  db.transaction(() => {
    saveMovement(db, movement, now);
    saveReading(db, now);
  })();
  shop.payments.tell(resourceId);
  return { merchant_id: movement.merchant_id, id: movement.id };
}
