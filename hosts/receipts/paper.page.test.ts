/*
 * Lays out one whole receipt and compares its lines, in order, with the expected paper. The time
 * checks the zone too: 17:05 UTC is printed as 14:05.
 */
import { expect, test } from 'vitest';
import type { ReceiptPrintModel } from '../../client/checkout/services';
import { paperLines } from './paper';

/**
 * The sums agree with one another: 0.125 of 568000 is 71000, less 1000 is 70000, of which 40000
 * was received and 30000 is owed.
 */
const receipt: ReceiptPrintModel = {
  id: 'sale-1',
  resource_id: 'shop-1',
  created_at: '2026-05-07T17:05:00.000Z',
  register: '98',
  operator: '7',
  sample: false,
  items: [
    {
      title: '韭菜鸡蛋冷冻饺子 EMPANADITAS CHINAS 500g',
      barcode: '7793009013531',
      quantity: '0.125',
      unit_cents: 568_000,
      original_cents: 71_000,
      discount_cents: 1000,
      total_cents: 70_000,
    },
  ],
  payments: [
    { method: 'dollars', label: 'Dólares (ARS)', amount_cents: 40_000 },
    { method: 'fiado', label: 'Fiado', amount_cents: 30_000 },
  ],
  total_cents: 70_000,
  change_cents: 0,
  received_cents: 40_000,
  pending_cents: 30_000,
};

test('long names, amounts and what is owed keep to 32 letters, a Chinese one counting twice', () => {
  // Eight Chinese letters take 16 places, a space and EMPANADITAS bring 28, and CHINAS would make
  // 35, so it goes to the next line.
  expect(paperLines(receipt).map(({ text }) => text)).toEqual([
    '7/5/26, 14:05            Caja 98',
    'Cajero 7',
    '--------------------------------',
    '韭菜鸡蛋冷冻饺子 EMPANADITAS',
    'CHINAS 500g',
    '7793009013531',
    '0,125 x 5.680,00          710,00',
    '  Descuento               -10,00',
    '--------------------------------',
    'TOTAL                   $ 700,00',
    '--------------------------------',
    'Dólares (ARS)             400,00',
    'Fiado                     300,00',
    'Recibido                  400,00',
    'Pendiente de pago         300,00',
    '--------------------------------',
    '    ¡Gracias por su compra!',
  ]);
});
