/*
 * Plays a till against the server under test, and builds the entries and receipts it sends.
 * `enter` fetches a fresh context, seals the password with the key found there and posts the
 * entry. Its result can go into `receiptOf`, which ties a sale to that shift and entry; the
 * receipt then goes through `upload`, and `post` and `close` work by id. A till holds nothing but
 * its visitor, so tests carry ids and receipts from one call to the next themselves.
 */
import { constants, createCipheriv, createPublicKey, publicEncrypt, randomBytes, randomUUID } from 'node:crypto';
import { Fraction } from '../../client/core/prices/exact-under-test';
import {
  type CashierEntryContext,
  type CashierEntryRequest,
  type CashierEntryResult,
  type CashierPasswordEnvelope,
  type CashierPasswordKey,
  type CheckoutReceiptLine,
  type CheckoutReceiptUpload,
  checkoutPaths,
  type ServerReceipt,
  type ShiftContext,
  type UploadedPayment,
} from '../../contract/checkout';
import { headers } from '../../contract/core';
import type { ErrorReply } from '../../contract/values';
import { demoResource } from '../demo';
import type { Answer, TestShop, Visitor } from '../shop-under-test';

export const demoSecret = 'prueba-4820';

export const decimal = (cents: number): string => (cents / 100).toFixed(2);

interface EntryChoice {
  cashier?: { cashier_id: number } | { cashier_number: string };
  password?: string;
  openingCash?: number;
  operation?: string;
}

/**
 * Partial, and joined to the result types below, so that a test can read the fields of a success
 * or of an error from one body without narrowing it first.
 */
type Refused = Partial<ErrorReply>;

/**
 * Encrypts the secrets with a one-time AES key, and that key with the server's RSA key, since RSA
 * alone takes only a short message. `sealedFor` isn't sent in the envelope: whoever opens it must
 * put together the same values in the same order, or decryption fails.
 */
export function sealed(
  secrets: object,
  { key_id, spki }: CashierPasswordKey,
  sealedFor: readonly (string | number)[],
): CashierPasswordEnvelope {
  // Key and nonce are new for each envelope; GCM loses its protection when a nonce comes back
  // under the same key.
  const secret = randomBytes(32);
  const nonce = randomBytes(12);
  const cipher = createCipheriv('aes-256-gcm', secret, nonce);
  // JSON keeps numbers and strings apart, so cashier 1 and "1" give different data. The key id
  // comes last, after everything in `sealedFor`.
  cipher.setAAD(Buffer.from(JSON.stringify([...sealedFor, key_id])));
  // The order matters: the tag exists only after `final`, and it makes up the last 16 bytes of the
  // ciphertext.
  const ciphertext = Buffer.concat([cipher.update(JSON.stringify(secrets)), cipher.final(), cipher.getAuthTag()]);
  const key = createPublicKey({ key: Buffer.from(spki, 'base64'), format: 'der', type: 'spki' });
  // The hash has to be named, because Node uses SHA-1 for OAEP by default.
  const wrapped = publicEncrypt({ key, padding: constants.RSA_PKCS1_OAEP_PADDING, oaepHash: 'sha256' }, secret);
  return {
    key_id,
    wrapped_key: wrapped.toString('base64'),
    nonce: nonce.toString('base64'),
    ciphertext: ciphertext.toString('base64'),
  };
}

/** A till as its pages use the server. */
export class TestTill {
  constructor(readonly visitor: Visitor) {}

  static async open(shop: TestShop, username = 'demo', device = `till-${randomUUID()}`): Promise<TestTill> {
    return new TestTill(await shop.signedIn(username, device));
  }

  context = async (): Promise<CashierEntryContext> =>
    (
      await this.visitor.get<CashierEntryContext>(
        `${checkoutPaths.roster}?resource_id=${demoResource}&include_items=true&refresh=false`,
      )
    ).body;

  /**
   * Without a choice this is cashier 1 with the demo password, an empty drawer and a new operation
   * id. Pass `operation` to repeat an operation under the same id; the envelope still differs each
   * time, as its key and nonce are random.
   */
  async sealedEntry({
    cashier = { cashier_id: 1 },
    password = demoSecret,
    openingCash = 0,
    operation = randomUUID(),
  }: EntryChoice = {}): Promise<CashierEntryRequest> {
    const { password_key, resource_id, actor_id, device_id } = await this.context();
    // An id stays a number and a cashier number gets a prefix, so id 7 is sealed as 7 and number
    // "7" as "number:7": the two can't be taken for each other.
    const reference = 'cashier_id' in cashier ? cashier.cashier_id : `number:${cashier.cashier_number}`;
    // Operation, cashier and opening cash are sealed in as well as sent openly, so changing one of
    // them in the request no longer fits the envelope.
    const sealedFor = [resource_id, actor_id, device_id, operation, reference, openingCash];
    return {
      resource_id: demoResource,
      opening_cash_cents: openingCash,
      operation_id: operation,
      ...cashier,
      password_envelope: sealed({ password }, password_key, sealedFor),
    };
  }

  enter = async (choice?: EntryChoice): Promise<Answer<CashierEntryResult & Refused>> =>
    this.visitor.post(checkoutPaths.entry, await this.sealedEntry(choice));

  shift = async (): Promise<ShiftContext> =>
    (await this.visitor.get<ShiftContext>(checkoutPaths.shiftStatus + demoResource)).body;

  /**
   * The receipt's own id is the idempotency key, so uploading the same object twice repeats one
   * request, while each call of `receiptOf` makes a new one.
   */
  upload = (receipt: CheckoutReceiptUpload): Promise<Answer<ServerReceipt & Refused>> =>
    this.visitor.post(checkoutPaths.receipts, receipt, {
      'Idempotency-Key': receipt.client_receipt_id,
      [headers.databaseResource]: demoResource,
    });

  /**
   * The parameter hides the imported `headers` here; a caller passes complete header names.
   */
  post = (id: string, headers = {}): Promise<Answer<ServerReceipt & Refused>> =>
    this.visitor.post(`${checkoutPaths.receipts}/${id}/post`, undefined, headers);

  close = (
    shiftId: string,
    counted_cash: number,
    unsent_receipts?: string[],
  ): Promise<Answer<{ shift: { difference_cents: number } } & Refused>> =>
    this.visitor.post(`${checkoutPaths.shifts}/${shiftId}/close`, { counted_cash, notes: '', unsent_receipts });
}

/**
 * The discount is taken once from the whole line, not from each unit: 3 at 250 cents less 50 give
 * a line total of "7.00".
 */
export const soldLine = (barcode: string, unitCents: number, quantity = 1, discount = 0): CheckoutReceiptLine => ({
  barcode,
  name: 'ACEITE',
  specification: '900',
  unit: 'ml',
  unit_price: decimal(unitCents),
  quantity,
  line_total: decimal(unitCents * quantity - discount),
  discount_amount: decimal(discount),
  promotion_info: '',
  promotion_rule_id: '',
  scale_barcode: '',
  source: 'backup',
});

/** In pesos, from exact fractions. */
export const worth = ({ amount_minor, exchange_rate = '1' }: UploadedPayment): number =>
  Number(Fraction.of(exchange_rate).times(amount_minor).roundHalfUp());

/**
 * Rounded because a decimal text times 100 can miss the cent: 19.99 * 100 is 1998.9999999999998.
 */
const centsOf = (text: string): number => Math.round(Number(text) * 100);

/** A sale of these lines, paid in cash unless said. Dollars are worth what their rate says. */
export function receiptOf(
  items: CheckoutReceiptLine[],
  payments?: UploadedPayment[],
  entry?: CashierEntryResult,
): CheckoutReceiptUpload {
  const total = items.reduce((sum, { line_total }) => sum + centsOf(line_total), 0);
  const paid = payments ?? [{ method: 'pesos', amount_minor: total }];
  // Only the method 'pesos' counts as cash; the rest goes into the transfer amount. With 500 in
  // pesos and 100 minor units at a rate of 17.5, `all` is 2250, so cash is "5.00" and transfer
  // "17.50". Given payments aren't compared with the total of the lines.
  const cash = paid.filter(({ method }) => method === 'pesos').reduce((sum, payment) => sum + worth(payment), 0);
  const all = paid.reduce((sum, payment) => sum + worth(payment), 0);
  return {
    client_receipt_id: `sale-${randomUUID()}`,
    store_id: '',
    receipt_number: 'TD-20260305-101112-abcdef12',
    created_at: new Date().toISOString(),
    paid_amount: decimal(all),
    cash_paid_amount: decimal(cash),
    transfer_paid_amount: decimal(all - cash),
    shift_id: entry?.shift.id ?? null,
    cashier_entry_id: entry?.entry_id ?? null,
    offline_authorization_lease: null,
    payments: paid,
    items,
  };
}
