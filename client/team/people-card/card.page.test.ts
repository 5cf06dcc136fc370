/*
 * Draws the card into a real page and compares the words a reader would see, row by row. `show`
 * lays changes over one complete person, so a test names only what differs from her. The table
 * tests go through permissions, device states and device numbers, and the last ones check what
 * must survive a second drawing, a failed picture and markup inside a name.
 */
import { expect, test } from 'vitest';
import type { DeviceMetadata, FeaturePermission, TeamPeopleList, TeamPersonRecord } from '../../../contract/people';
import { element } from '../../ui/page-under-test';
import { person } from '../people-under-test';
import { isOriginalDevice } from './account-kind';
import { render } from './card';

/**
 * `client_name` is empty on purpose: the lines expected below then carry the fallback name in its
 * place.
 */
const device: DeviceMetadata = {
  binding_state: 'bound',
  device_label: 'Moto G24',
  device_type: '手机',
  device_model: 'XT2423',
  client_name: '',
  device_id: 'SN-2024-17',
  last_lan_seen_at: '2026-12-30T21:05:00Z',
};
/**
 * Holds two of the product rights and one feature, so the network rows and the feature row all
 * have something to say.
 */
const butcher = person('王建国', {
  device_name: '肉柜手机',
  login_account: '6001482907',
  feature_permissions: ['product_lan_view', 'product_lan_modify', 'print_labels'],
  device_metadata: device,
});
/**
 * Only the differences from a person; laid over `butcher`, it keeps her staff number and login.
 */
const till: Partial<TeamPersonRecord> = { object_type: 'cashier_device', device_name: '1号收银机', job_key: 'cashier' };
/**
 * `exchange_rate` is in the catalog but not held, so it must not show up. `product_lan_view` is
 * held, but belongs to the network row and must not appear among the features again.
 */
const list: Partial<TeamPeopleList> = {
  job_options: { carnicero: '肉柜师傅' },
  feature_permission_catalog: [
    { permission_code: 'product_lan_view', label: '店内查看商品' },
    { permission_code: 'exchange_rate', label: '汇率' },
    { permission_code: 'print_labels', label: '打印标签' },
  ],
};

/**
 * Replaces the whole body, so selectors that search the document find only the latest card.
 */
function show(changes: Partial<TeamPersonRecord> = {}, mode = 'lan', readOnly = false): HTMLElement {
  const summary = document.createElement('div');
  document.body.replaceChildren(summary);
  render(summary, { ...butcher, ...changes }, list, mode, { readOnly });
  return summary;
}
/**
 * Runs of whitespace become one space, so line breaks in the templates don't matter to the
 * expectations.
 */
const words = (selector: string): string[] =>
  [...document.querySelectorAll(selector)].map(({ textContent }) => textContent.replace(/\s+/g, ' ').trim());

test('says who it is, what for, whether still there, and with which number', () => {
  show();
  expect(words('.employee-card-title > *')).toEqual(['持有人 王建国', '肉柜手机', '肉柜师傅 · 6001', '在职']);
  expect(words('.employee-card-code')).toEqual(['登录编码：6001482907']);
});

const unknown = '点击展开核对权限';
// An empty list means that nothing is open; an undefined one means that nobody has told yet. The
// two must not read alike, and a read-only list can't ask the reader to unfold the card.
test.each<[string, FeaturePermission[] | undefined, boolean, string[]]>([
  ['some', butcher.feature_permissions, false, ['局域网 查看商品、修改商品', '互联网 未开放', '功能 打印标签']],
  ['products alone', ['product_lan_view'], false, ['局域网 查看商品', '互联网 未开放']],
  ['none', [], false, ['局域网 未开放', '互联网 未开放']],
  ['not told', undefined, false, [`局域网 ${unknown}`, `互联网 ${unknown}`]],
  ['not told in a saved list', undefined, true, ['局域网 权限待核对', '互联网 权限待核对']],
])('says what the person may do: %s', (_, feature_permissions, readOnly, rows) => {
  show({ feature_permissions }, '', readOnly);
  expect(words('.employee-card-permission-row')).toEqual(rows);
});

const bound = 'Moto G24 · 手机 · 柏砚 · 已绑定设备';
/**
 * 36 characters of hex digits and hyphens, which the card takes for a number made by a program and
 * doesn't show.
 */
const uuid = '0b6f1f0e-5f0a-4c56-9d0c-9a4f2b1c7d10';
/**
 * 21:05 UTC is 18:05 at the shop, three hours behind.
 */
const seen = '店内最近连接：2026-12-30 18:05';
test.each<[string, Partial<DeviceMetadata>, string, string[]]>([
  ['in the shop', {}, 'lan', [bound, '设备编号：SN-2024-17', seen]],
  ['from outside', {}, 'remote', [bound, '设备编号：SN-2024-17']],
  ['with a number that only programs read', { device_id: uuid }, '', [bound, '设备编号：未取得']],
  [
    'at a time that is none',
    { last_lan_seen_at: 'soon' },
    'lan',
    [bound, '设备编号：SN-2024-17', '店内最近连接：待核对'],
  ],
  ['not bound', { binding_state: 'not_bound' }, 'lan', ['还没有绑定设备']],
])('says at which device: %s', (_, changes, mode, lines) => {
  show({ device_metadata: { ...device, ...changes } }, mode);
  expect(words('.employee-card-device > *')).toEqual(lines);
});

// Three shapes of card: a till with its usual rows, a device of the older program with the header
// as its only child, and a read-only one that shows the model instead of the binding.
test('a device shows no holder, and one of the older program nothing but its name', () => {
  show(till);
  expect(words('.employee-card-title > *')).toEqual(['1号收银机', '收银设备 · 6001', '启用']);
  const summary = show({ ...till, source_device_id: '7' });
  expect(summary.children).toHaveLength(1);
  expect(summary.className).toBe('employee-card-summary employee-card-original');
  show({ read_only_device: true });
  expect(words('.employee-card-device')).toEqual(['Moto G24 · 手机 · XT2423']);
});

// The number starts with 1 to 9 and has at most 20 digits, so 20 ones pass and 21 don't.
test.each([
  ['7', true],
  ['07', false],
  ['1'.repeat(20), true],
  ['1'.repeat(21), false],
  ['7a', false],
  [null, false],
])('an older device has a whole number: %s', (source_device_id, isOriginal) => {
  expect(isOriginalDevice({ ...butcher, ...till, source_device_id })).toBe(isOriginal);
  // The same number on a person never counts, whatever it looks like.
  expect(isOriginalDevice({ ...butcher, source_device_id })).toBe(false);
});

// Two drawings in a row, since the second has to find the arrow that the first one put back.
test('drawn again, it keeps the one arrow of the apps at its end', () => {
  const summary = show();
  const chevron = document.createElement('span');
  chevron.className = 'varno-expand-chevron';
  summary.append(chevron);
  render(summary, butcher, list);
  render(summary, butcher, list);
  expect(summary.querySelectorAll('.varno-expand-chevron')).toHaveLength(1);
  expect(summary.lastElementChild).toBe(chevron);
});

// The device name holds an img tag of its own. Were it read as markup, an image would still be
// found after the portrait's had been removed.
test('names are text, and a picture that is gone leaves the first letter', async () => {
  show({ device_name: '<img src=x>', display_name: '<b>王</b>', avatar_url: '/no-such-picture' });
  const picture = element('img');
  expect(picture.getAttribute('src')).toBe('/no-such-picture');
  picture.dispatchEvent(new Event('error'));
  expect(document.querySelector('img')).toBeNull();
  expect(words('.employee-card-holder')).toEqual(['持有人 <b>王</b>']);
});
