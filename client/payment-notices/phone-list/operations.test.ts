/*
 * Checks what a movement is called and which kind it gets. The table sends its records through
 * operationOf three times, as approved income, as expense and with an unknown direction. The
 * second test takes incomes that are pending, partly given back or rejected.
 */
import { expect, test } from 'vitest';
import type { MPPaymentRecord } from '../../../contract/payment-notices';
import { operationOf } from './operations';

/**
 * The last three are the labels expected for the three directions, in that order.
 */
type Row = [
  title: string,
  kind: string,
  record: Record<string, unknown>,
  income: string,
  expense: string,
  other: string,
];

/**
 * Some records fit several operations, so the rows also hold the order in which these are tried: a
 * toll on the qr channel stays a toll, and a code paid by bank transfer is no transfer.
 */
const rows: Row[] = [
  ['a toll', 'toll', { channel: 'qr', description: 'PAGO  de peaje AU' }, '高速通行费', '高速通行费', '高速通行费'],
  ['a toll in one word', 'toll', { description: ' Peaje ' }, '高速通行费', '高速通行费', '高速通行费'],
  ['a road pass', 'toll', { description: 'TelePase 12' }, '高速通行费', '高速通行费', '高速通行费'],
  ['a transfer', 'transfer', { channel: 'transfer' }, '收到转账', '转账支出', '转账记录'],
  [
    'a transfer by its method',
    'transfer',
    { channel: 'new', method: 'bank_transfer' },
    '收到转账',
    '转账支出',
    '转账记录',
  ],
  ['a transfer by its type', 'transfer', { operation_type: 'money_transfer' }, '收到转账', '转账支出', '转账记录'],
  ['a terminal', 'point', { channel: 'point' }, '刷卡机收款', '刷卡机付款', '刷卡机交易'],
  [
    'a code paid from a bank',
    'qr',
    { channel: 'qr', method: 'bank_transfer' },
    '二维码收款',
    '二维码付款',
    '二维码交易',
  ],
  ['Pix', 'pix', { channel: 'pix' }, 'Pix收款', 'Pix付款', 'Pix收款'],
  ['a link', 'payment_link', { channel: 'payment_link' }, '付款链接收款', '付款链接付款', '付款链接收款'],
  ['a checkout', 'checkout', { channel: 'checkout' }, '线上结账收款', '线上结账付款', '线上结账收款'],
  ['a tap', 'point_tap', { channel: 'point_tap' }, '手机感应收款', '手机感应付款', '手机感应收款'],
  ['online', 'online', { channel: 'online' }, '线上收款', '线上付款', '线上交易'],
  ['a card', 'card', { channel: 'unknown', method: 'debit_card' }, '收款到账', '付款支出', '收支记录'],
  ['anything else', 'payment', {}, '收款到账', '付款支出', '收支记录'],
];

test.each(rows)('%s is named by what was done', (_, kind, record, ...labels) => {
  // The direction comes last, so the record can't replace it. "other" is neither of the two known
  // values.
  const named = ['income', 'expense', 'other'].map((direction) =>
    operationOf({ status: 'approved', ...record, direction } as MPPaymentRecord),
  );
  expect(named.map(({ label }) => label)).toEqual(labels);
  // A set of one: the kind must not change with the direction.
  expect(new Set(named.map((operation) => operation.kind))).toEqual(new Set([kind]));
});

test.each<[Partial<MPPaymentRecord>, string]>([
  [{ channel: 'transfer', status: 'pending' }, '转账记录'],
  [{ channel: 'transfer', status: 'approved', refunded_minor: 1 }, '转账记录'],
  [{ status: 'rejected' }, '收款记录'],
])('an income that did not settle is not called received: %j', (record, label) => {
  expect(operationOf({ direction: 'income', ...record }).label).toBe(label);
});
