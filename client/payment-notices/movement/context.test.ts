/*
 * Checks how the facts of a payment become words: the kind of movement, the other party, the
 * account lines, the store, the card and the reason of a refusal. The functions are called
 * directly with partial payments, so each case names only the fields that decide it. Markup is
 * reduced to its text before it is compared.
 */
import { expect, test } from 'vitest';
import type { MPPaymentDetail } from '../../../contract/payment-notices';
import { attemptNote } from './attempt';
import { cardBlock } from './card';
import { contextModel } from './context';
import { accountLines } from './counterparty';
import { otherFacts } from './facts';
import { placeText } from './places';

type Payment = Partial<MPPaymentDetail>;

test('who scanned a code is named by his nickname among the facts alone', () => {
  const { party } = contextModel({
    direction: 'income',
    channel: 'qr',
    counterparty_name: 'PEPE99',
    counterparty_name_source: 'payer.nickname',
    counterparty_tax_id_type: 'DNI',
    counterparty_tax_id: '20304050607',
    counterparty_cvu: '1'.repeat(21),
  });
  // The name came from a nickname, so it moves to the fields and the heading says that no name was
  // given. The DNI is dropped for its type, and the CVU because it has 21 digits, not 22.
  expect(party).toEqual({ label: '扫码付款人', name: '付款人未提供姓名', fields: [['昵称', 'PEPE99']] });
});

test('what was bought is said once', () => {
  const payment: Payment = {
    direction: 'expense',
    channel: 'unknown',
    description: 'Fletes',
    counterparty_name: 'Fletes',
  };
  const context = contextModel(payment);
  expect(context).toMatchObject({ ordinary: true, showFlow: false, showLocations: false });
  expect(context.party).toEqual({ label: '付款给', name: 'Fletes', fields: [] });
  // Name and description are the same word, and the party has already said it, so no fact may
  // repeat it.
  expect(otherFacts(payment, context)).toEqual([]);
});

// An unknown channel leaves the decision to the operation or the method. A known one settles it,
// so the point payment stays a sale despite its money_transfer. An income without a code has no
// party.
test.each([
  [{ channel: 'unknown', operation_type: 'account_fund' }, true],
  [{ channel: 'unknown', method: 'bank_transfer' }, true],
  [{ channel: 'point', operation_type: 'money_transfer' }, false],
] satisfies [Payment, boolean][])('%o is a transfer: %s', (payment, isTransfer) =>
  expect(contextModel({ direction: 'income', ...payment })).toMatchObject({
    showFlow: isTransfer,
    showLocations: !isTransfer,
    party: null,
  }),
);

test("an account's lines say what is missing, and never half a number", () => {
  // Ten digits of a tax number and 21 of a CVU are each one short, so both lines say that the
  // number is missing.
  expect(accountLines({ counterparty_cvu: '1'.repeat(21), counterparty_tax_id: '2030405060' })).toEqual([
    'CUIT/CUIL 未提供',
    'CVU/CBU 未提供',
  ]);
  // The alias holds a character that reverses the direction of text; it must vanish, or the alias
  // could read as another one.
  expect(
    accountLines({
      counterparty_cbu: '2'.repeat(22),
      counterparty_tax_id_type: 'CUIL',
      counterparty_tax_id: '20304050607',
      counterparty_alias: 'luna.\u202erio',
    }),
  ).toEqual(['Alias：luna.rio', 'CUIL：20304050607', `CBU：${'2'.repeat(22)}`]);
});

// A store name that merely repeats the store's number is no name, so the number is shown as such.
test.each([
  [{ store_name: 'Flores', store_id: '7' }, 'Flores'],
  [{ store_name: '7', store_id: '7' }, '门店（编号 7）'],
  [{}, '未提供'],
] satisfies [Payment, string][])('the store of %o reads %s', (payment, text) =>
  expect(placeText(payment, 'store')).toBe(text),
);

/**
 * Tags become spaces, but escaped characters stay escaped. A missing block turns into the word
 * 'null', which the card cases below expect.
 */
const words = (markup: unknown): string =>
  String(markup)
    .replace(/<[^>]*>/g, ' ')
    .replace(/\s+/g, ' ')
    .trim();

test.each([
  [
    { channel: 'point', payment_type_id: 'debit_card', card_issuer_name: 'OTROS', card_brand_name: 'Maestro' },
    '付款用的银行卡 Maestro 现金卡 · 尾号未提供',
  ],
  [
    {
      channel: 'point',
      method: 'credit_card',
      card_issuer_name: 'Banco',
      card_last_four: '0042',
      card_is_virtual: true,
    },
    '付款用的银行卡 Banco 信用卡 · 尾号 0042 虚拟卡',
  ],
  [{ channel: 'point_tap', card_last_four_hidden: true }, '付款用的银行卡 银行卡 尾号已隐藏'],
  [{ channel: 'qr', direction: 'income', payment_type_id: 'debit_card' }, 'null'],
  [{ channel: 'transfer', payment_type_id: 'debit_card' }, 'null'],
] satisfies [Payment, string][])('the card of %o reads %s', (payment, text) =>
  expect(words(cardBlock(payment))).toBe(text),
);

test.each([
  [{ status_detail: 'cc_rejected_insufficient_amount' }, '原因：付款人的余额或额度不足'],
  [{ status_detail: 'bank_error', rejection_reason: '<b>卡已过期' }, '原因：&lt;b&gt;卡已过期'],
  [{ status_detail: 'constructor' }, '原因：Mercado Pago 没有通过这次付款'],
] satisfies [Payment, string][])('a refusal with %o gives its reason', (facts, reason) => {
  // The second case proves two things: the reason sent with the payment beats the known status,
  // and its markup is escaped.
  expect(words(attemptNote({ direction: 'income', status: 'rejected', ...facts }))).toContain(reason);
  expect(attemptNote({ direction: 'expense', status: 'rejected', ...facts })).toBeNull();
});
