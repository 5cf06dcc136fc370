/*
 * Checks how a record becomes titles, fields, network rows and copied text, without any page.
 * `record` supplies a complete record with a phone on Wi-Fi, and each case changes only the
 * result, route or network that it is about. The expected Chinese texts are part of what is
 * checked, so a new wording in the labels has to be made here too.
 */
import { describe, expect, it } from 'vitest';
import type { DatabaseConnectionRecord, NetworkRecord, RouteRecord, TraceResult } from '../trace/services';
import { databaseConnectionRecordTime, databaseConnectionTriggerLabel, durationText } from './labels';
import {
  databaseConnectionNetworkSegmentMismatch,
  databaseConnectionPhoneWifiName,
  databaseConnectionRecordCompactFields,
  databaseConnectionRecordFields,
  databaseConnectionRecordNetworkRows,
  databaseConnectionRecordTitle,
} from './rows';
import { databaseConnectionRecordText } from './text';

/**
 * The network argument is spread over the defaults, so a case names only what differs. The route
 * has no defaults: a field left out is really absent.
 */
function record(
  result: TraceResult,
  route: Partial<RouteRecord>,
  network: Partial<NetworkRecord> = {},
): DatabaseConnectionRecord {
  return {
    id: 'connection-1',
    created_at: '2026-09-07T12:00:00Z',
    trigger: 'manual-retry',
    network: { transport: 'wifi', ssid: '"Yongxing"', wifi_ip: '192.168.1.20', ...network },
    route,
    elapsed_ms: 1234,
    result,
    steps: [],
  };
}

const lan: Partial<RouteRecord> = { mode: 'lan', database_ip: '192.168.2.5' };
/**
 * Makes rows searchable by label. String keys keep their order, which lets a test check the
 * sequence through `Object.keys`.
 */
const fields = (rows: readonly (readonly [string, string])[]) => Object.fromEntries(rows);

// The kind of network follows the title only when it is known: `cellular` adds words, `unknown`
// adds none. Without a route the title begins with the result, and for a failure the reason comes
// from the record, here `host_online: false`.
describe('a title says how the connection went', () => {
  it.each([
    [record('success', lan), '局域网连接成功'],
    [record('success', { mode: 'remote' }, { transport: 'cellular' }), '远程连接成功 · 移动数据'],
    [record('success', { mode: 'remote' }, { transport: 'unknown' }), '远程连接成功'],
    [record('cancelled', lan), '局域网连接已取消'],
    [record('pending', { mode: 'local' }), '本机连接中'],
    [record('cancelled', { mode: 'unavailable' }), '连接已取消 · 未选定连接方式'],
    [record('failed', { mode: 'unavailable', host_online: false }), '连接失败：数据库电脑不在线'],
  ])('%#: %o', (given, title) => {
    expect(databaseConnectionRecordTitle(given)).toBe(title);
  });
});

describe('the phone and the computer on different networks', () => {
  it.each<[DatabaseConnectionRecord, boolean, string]>([
    [record('failed', lan), true, 'a LAN connection that failed'],
    [record('success', { ...lan, mode: 'remote' }), true, 'the way round was taken'],
    [record('success', lan), false, 'the LAN works, whatever the addresses say'],
    [record('cancelled', lan), false, 'nothing was found out'],
    [record('failed', lan, { transport: 'cellular' }), false, 'mobile data have no part in the network'],
    [record('failed', { mode: 'lan', database_ip: '192.168.1.99' }), false, 'the same network'],
    [record('failed', { mode: 'lan', database_ip: '0.0.0.0' }), false, 'no address at all'],
    [record('failed', { mode: 'lan', database_ip: '192.168.2' }), false, 'part of an address'],
    [record('failed', { mode: 'lan', database_ip: '192.168.2.256' }), false, 'no possible address'],
  ])('%o: %s (%s)', (given, expected) => {
    expect(databaseConnectionNetworkSegmentMismatch(given)).toBe(expected);
  });
});

it('names the way that was tried when none was left', () => {
  // `unavailable` says nothing about the way, so the connection field has to come from
  // `attempted_mode`.
  const failed = record('failed', { mode: 'unavailable', attempted_mode: 'lan', database_ip: '192.168.1.5' });
  // The quotes around the stored Wi-Fi name are gone, and the missing computer name gets a text
  // instead of an empty field.
  expect(fields(databaseConnectionRecordFields(failed))).toMatchObject({
    连接方式: '局域网连接',
    'Wi-Fi 名称': 'Yongxing',
    '手机 Wi-Fi 内网 IP': '192.168.1.20',
    '数据库 IP': '192.168.1.5',
    电脑名称: '未提供',
  });
});

it('shows on the phone what belongs to the way taken', () => {
  const mobile = record('success', { mode: 'remote' }, { transport: 'cellular', active_transport: 'cellular' });
  // Compares the labels as a list, so their order and the absence of any Wi-Fi row are checked
  // too.
  expect(Object.keys(fields(databaseConnectionRecordCompactFields(mobile)))).toEqual([
    '连接方式',
    '网络类型',
    '电脑网络',
    '数据库 IP',
  ]);
  expect(databaseConnectionRecordNetworkRows(mobile)).toEqual([]);
  const publicIps = { client_public_ip: '190.1.1.1', computer_public_ip: '190.1.1.1' };
  // Equal public addresses of phone and computer are merged into one row with one field. The
  // markup relies on that length to tell it from a real comparison.
  expect(databaseConnectionRecordNetworkRows(record('success', lan, publicIps))[1]).toEqual([['公网 IP', '190.1.1.1']]);
});

// Surrounding quotes and control characters are removed. `<unknown ssid>` is what Android reports
// when it withholds the name, so it counts as no name, as does one that is empty after cleaning.
it.each([
  ['"Casa \u0007Li"', 'Casa Li'],
  ['<unknown ssid>', '未读取到名称'],
  [' "" ', '未读取到名称'],
])('reads the Wi-Fi name %j as %s', (ssid, name) => {
  expect(databaseConnectionPhoneWifiName({ transport: 'wifi', ssid })).toBe(name);
});

it('writes times and words that it does not know in a form of their own', () => {
  // 1234 ms is 1.234 s and is cut to two decimals; zero, negative and missing durations all read
  // as zero.
  expect([1234, 0, -5, undefined].map(durationText)).toEqual(['1.23 秒', '0.00 秒', '0.00 秒', '0.00 秒']);
  // Both values take different ways to the dash: undefined is no string, and the word is one that
  // can't be parsed as a date.
  expect([undefined, 'mañana'].map(databaseConnectionRecordTime)).toEqual(['—', '—']);
  expect(databaseConnectionTriggerLabel('change')).toBe(databaseConnectionTriggerLabel('network-change'));
  // Every plain object inherits a `constructor`, so this fails if the lookup stops checking for
  // own entries.
  expect(databaseConnectionTriggerLabel('constructor')).toBe(databaseConnectionTriggerLabel(''));
});

it('copies a record as text that may be sent to anyone', () => {
  // Each value is hidden in a field of free text and in another form: a link in the computer name,
  // a password after its key, and a token after `Bearer`.
  const secrets = ['https://shop.example/panel', 'hunter2', 'abc.def'];
  const text = databaseConnectionRecordText({
    ...record(
      'failed',
      { mode: 'remote', computer_name: `CAJA ${secrets[0]}` },
      { ssid: `clave password=${secrets[1]}`, computer_network_name: `Bearer ${secrets[2]}` },
    ),
    steps: [
      { id: 'database-access', label: '读取访问配置', elapsed_ms: 120, result: 'success' },
      {
        id: 'lan-probe',
        label: '查找局域网数据库电脑',
        elapsed_ms: 800,
        result: 'failed',
        detail: '此局域网暂未找到数据库',
      },
    ],
  });
  for (const secret of secrets) expect(text).not.toContain(secret);
  // Makes sure that the removal leaves the useful lines whole. Other lines and their order don't
  // matter here; a successful step has no ending, while a failed one has its result and detail.
  expect(text.split('\n')).toEqual(
    expect.arrayContaining([
      '用时：1.23 秒',
      '连接方式：远程连接',
      '读取访问配置：0.12 秒',
      '查找局域网数据库电脑：0.80 秒（失败） · 此局域网暂未找到数据库',
    ]),
  );
});
