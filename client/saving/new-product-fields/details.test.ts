/*
 * Runs the checks and the saving of a new product's details against plain data, with no network.
 * The first two tables feed `normalizeDetails` directly, and the next block hands
 * `resolveSupplier` small supplier lists. The last block runs `saveDetails` through `write`, whose
 * `api` changes one in-memory record, so that a test can compare the outcome, the fields that were
 * sent and the progress that was noted. The starting record is shared between cases, so `write`
 * copies it before changing anything.
 */
import { describe, expect, test } from 'vitest';
import type { SupplierListReply } from '../../../contract/suppliers';
import type { ApiOptions } from '../../core/requests/options';
import { received } from '../../core/requests/received-under-test';
import type { DetailsProgress, OfflineCreateDetails, SaveDetailsRequest } from '../new-products/services';
import { normalizeDetails } from './details';
import { saveDetails } from './save-details';
import { resolveSupplier } from './supplier';

const supplier = { resource: '7', source: 'MS_GYSLIST', id: '12', code: 'P12', name: 'DON ZENÓN' } as const;
const nothing = { supplierIntent: null, supplier_name: '', net_quantity: null, net_unit: null };
/**
 * Two thousand characters as a reader counts them: '𠮷' takes two code units, so its text has a
 * `length` of 4000 and still has to pass.
 */
const wholly = (text: string): string => text.repeat(2000);

test.each<[string, object | null, object | null]>([
  ['nothing', null, null],
  ['only empty fields', { supplier_name: ' ', chinese_name: '', net_quantity: null, net_unit: '' }, null],
  ['a typed supplier', { supplier_name: ' DON ZENÓN ' }, { ...nothing, supplier_name: 'DON ZENÓN' }],
  ['a net content', { net_quantity: '.5', net_unit: 'L' }, { ...nothing, net_quantity: '.5', net_unit: 'L' }],
  ['the longest Chinese name', { chinese_name: wholly('𠮷') }, { ...nothing, chinese_name: wholly('𠮷') }],
  [
    'a supplier with a number',
    { supplierIntent: { selection: { ...supplier, id: 12 } } },
    { ...nothing, supplierIntent: { query: '', selection: supplier, item_code: '' } },
  ],
])('a new product may have %s', (_what, given, expected) => {
  expect(normalizeDetails(given)).toEqual(expected);
});

// Each row breaks one rule. `Number` would accept both '1e3' and '5.', so they show that the
// written form is checked, while '0' is well formed and fails by its value.
test.each<[object, string]>([
  [{ note: 'x' }, '资料无效'],
  [{ chinese_name: `${wholly('茶')}茶` }, '最多 2000 字'],
  [{ supplier_name: 'A\u0000' }, '供应商补充名称'],
  [{ net_quantity: '500' }, '一起填写'],
  [{ net_unit: 'g' }, '一起填写'],
  [{ net_quantity: '0', net_unit: 'g' }, '大于 0'],
  [{ net_quantity: '1e3', net_unit: 'g' }, '大于 0'],
  [{ net_quantity: '5.', net_unit: 'g' }, '大于 0'],
  [{ net_quantity: '5', net_unit: 'KG' }, '单位'],
  [{ supplierIntent: { item_code: 'A1' } }, '先选择供应商'],
  [{ supplierIntent: { selection: { ...supplier, id: '000' } } }, '重新选择供应商'],
  [{ supplierIntent: { selection: { ...supplier, source: 'LOCKED' } } }, '重新选择供应商'],
])('but not %#', (given, reason) => {
  expect(() => normalizeDetails(given)).toThrow(reason);
});

describe('the supplier that was meant', () => {
  // `total` equals the number of items, which makes the list a whole one; the case with `total: 2`
  // for a single item shows the refusal of a partial list.
  const listOf = (...items: object[]) =>
    ({ protocol: 1, resource: '7', items, total: items.length }) as unknown as SupplierListReply;
  const picked = { query: '', selection: supplier, item_code: 'A1' };
  const searched = { query: 'DON ZENÓN', selection: null, item_code: '' };
  // The name is left out because the resolved supplier is expected without it.
  const { name: _name, ...identity } = supplier;

  test.each([
    [picked, 'A1'],
    [searched, ''],
  ])('is found in the whole list', (intent, item_code) => {
    const list = listOf({ ...supplier, id: '13', name: 'OTRO', code: 'P13' }, supplier);
    expect(resolveSupplier(intent, list)).toEqual({ ...identity, item_code, item_code_expected: '' });
  });

  test.each([
    ['is missing in a part of it', searched, { ...listOf(supplier), total: 2 }, '未完整核对'],
    ['lies in another database', picked, { ...listOf(supplier), resource: '8' }, '数据库已变化'],
    ['has a namesake', searched, listOf(supplier, { ...supplier, id: '13' }), '未唯一'],
    ['is stopped', searched, listOf({ ...supplier, stopped: true }), '已停用'],
    ['got another code', picked, listOf({ ...supplier, code: 'P99' }), '身份已变化'],
  ])('is refused when it %s', (_why, intent, list, reason) => {
    expect(() => resolveSupplier(intent, list)).toThrow(reason);
  });
});

describe('details of a product that exists now', () => {
  const wanted: OfflineCreateDetails = { ...nothing, net_quantity: '500', net_unit: 'g', chinese_name: '茶' };
  const blank = {
    gid: 7,
    resource: '7',
    version: 3,
    chinese_name: '',
    supplier: null,
    net_quantity: null,
    net_unit: null,
  };
  // '500.0' stands for the same amount as the wanted '500', so this record must count as already
  // saved.
  const done = { ...blank, chinese_name: '茶', net_quantity: '500.0', net_unit: 'g' };

  /** What the database has, what is written into it, and what is noted on the way. */
  async function write(stored: object, request: Partial<SaveDetailsRequest> = {}, answer: Error | null = null) {
    const database = { ...blank, ...stored };
    const written: object[] = [];
    const noted: DetailsProgress[] = [];
    const api = async (_path: string, { method, json }: ApiOptions = {}): Promise<unknown> => {
      if (method !== 'PATCH') return structuredClone(database);
      const { gid, resource, version, ...fields } = received(json);
      written.push(fields);
      // The write takes effect before `answer` is thrown, as when a database has saved but its
      // reply goes missing or reports a refusal. The version moves from 3 to 4.
      Object.assign(database, fields, { version: version + 1 });
      if (answer) throw answer;
      // The reply carries nothing, as `saveDetails` goes by its second read.
      return null;
    };
    const outcome = await saveDetails({
      details: wanted,
      created: { product: { gid: 7, barcode: '7790001' } } as SaveDetailsRequest['created'],
      progress: {},
      checkpoint: async (progress) => void noted.push(progress),
      api: api as SaveDetailsRequest['api'],
      isCurrent: () => true,
      scope: 'lan',
      ...request,
    }).then(
      () => 'saved',
      ({ message }: Error) => message,
    );
    return { outcome, written, noted };
  }
  const { net_quantity, net_unit, chinese_name } = wanted;
  const patch = { net_quantity, net_unit, chinese_name };

  test('are written, and noted before and after', async () => {
    // Both notes carry version 3, the one read before the write, although the record is at 4 by
    // the second note.
    expect(await write({})).toEqual({
      outcome: 'saved',
      written: [patch],
      noted: [
        { gid: 7, resource: '7', version: 3, done: false },
        { gid: 7, resource: '7', version: 3, done: true },
      ],
    });
  });

  const createdAs = (editor_details: object) =>
    ({ product: { gid: 7, barcode: '7790001' }, editor_details }) as SaveDetailsRequest['created'];
  // Comes after the write has already landed, so the second read finds the wanted values and the
  // save succeeds.
  const refused = Object.assign(new Error('资料已变化'), { status: 409 });
  // Has no 409 to mark it as a repeat, so it reaches the caller although the fields were written.
  const lost = new Error('Failed to fetch');

  // After its name, a row gives the stored fields, the changes to the request, the error thrown
  // after the write, a part of the expected outcome and the fields sent. An empty last column
  // means that the save ended without a PATCH.
  test.each<[string, object, Partial<SaveDetailsRequest>, Error | null, string, object[]]>([
    ['an earlier attempt got through', done, { progress: { version: 2 } }, null, 'saved', []],
    ['the browser sent them twice', {}, {}, refused, 'saved', [patch]],
    ['the answer is lost', {}, {}, lost, 'Failed to fetch', [patch]],
    ['others wrote after an earlier attempt', {}, { progress: { version: 2 } }, null, '未覆盖', []],
    ['others wrote after the creation', { chinese_name: '绿茶' }, { created: createdAs(blank) }, null, '未覆盖', []],
    ['only a supplier was picked', {}, { details: { ...nothing } }, null, 'saved', []],
    ['another product has the barcode', { gid: 8 }, {}, null, '未覆盖', []],
    ['another database answers', {}, { progress: { resource: '8' } }, null, '未覆盖', []],
    ['the user has gone', {}, { isCurrent: () => false }, null, '还没保存完', []],
    [
      'the product came from elsewhere',
      { chinese_name: '绿茶' },
      { progress: { only_missing: true } },
      null,
      'saved',
      [{ net_quantity, net_unit }],
    ],
  ])('when %s', async (_when, stored, request, answer, expected, written) => {
    const result = await write(stored, request, answer);
    expect(result.outcome).toContain(expected);
    expect(result.written).toEqual(written);
  });
});
