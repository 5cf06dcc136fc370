/*
 * Pins the exact lines, and their order, that contentLines gives for a new product and for a
 * staged edit. Both jobs carry the same snapshot, which shows up only in the second.
 */
import { expect, test } from 'vitest';
import type { SaveRequest } from '../queue/job';
import { contentLines } from './job-content';
import { jobOf } from './job-under-test';

/**
 * The second entry has no label and must never appear in the lines.
 */
const snapshot = [
  { name: 'retail_price', id: '', value: '3.190', checked: false },
  { name: 'unknown_field', id: '', value: 'x', checked: false },
];

test('a new product is told as it was typed, with what follows it', () => {
  // request_id has no label and gives no line, while the null cost price is told as 空: given but
  // empty is not the same as absent.
  const body = { request_id: 'single-1', name: 'YERBA', retail_price: 3190.5, cost_price: null, print_label: true };
  const supplier_changes = {
    upsert: [{ code: 'P3', item_code: 'X2', item_name: '' }],
    remove: [{ code: 'P4', item_code_expected: '', item_name_expected: 'Yerba' }],
  };
  const request = { url: '', method: 'POST', body: { ...body, supplier_changes } } as unknown as SaveRequest;
  const followups = {
    netContent: { net_quantity: '0.500', net_unit: 'kg' },
    image: { data_url: '', request_id: 'photo-123' },
  };
  expect(contentLines(jobOf({ mode: 'create', request, followups, snapshot }))).toEqual([
    '商品名称：YERBA',
    '零售价：3.190,5',
    '成本价：空',
    '打印价签：是',
    '保存供应商：P3',
    '供应商商品货号：X2',
    '供应商商品名称：空',
    '移除供应商：P4',
    '原供应商商品货号：空',
    '原供应商商品名称：Yerba',
    '净含量：0,5 kg',
    '照片：已保留',
  ]);
});

test('a staged edit is told by its changes, not by the request that stands in for them', () => {
  const deferredEdit = {
    resourceId: '7',
    changes: {
      retail_price: 3190,
      purchase: { currency: 'USD', cost_usd: '2.50', carton_usd: null, rate: '1400' } as never,
    },
    extensions: { chinese_name: '马黛茶', supplier: { source: 'CUSTOM' as const, name: 'MAYORISTA' }, note: '' },
    inventory: { delta: '-2', expected_stock: '8', reason: '破损', confirm_negative: false },
    printLabel: false,
    unverified: [],
  };
  // The order is that of the labels, so stock comes before print_label, and the purchase follows
  // after them. The amount '2.50' is reformatted to 2,5, whereas the snapshot's 3.190 is repeated
  // as it stood.
  expect(contentLines(jobOf({ followups: { deferredEdit }, snapshot }))).toEqual([
    '零售价：3.190',
    '库存增减：-2',
    '修改前库存：8',
    '库存增减原因：破损',
    '打印价签：否',
    '美元成本：2,5，美元整箱价：空，汇率：1.400',
    '中文商品名：马黛茶',
    '供应商：MAYORISTA',
    '备注：空',
    '保存时编辑页上的内容',
    '零售价：3.190',
  ]);
});
