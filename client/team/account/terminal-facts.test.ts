/*
 * Checks how a device's description is taken apart into model, system and version, and which
 * addresses are shown. Each row of the first table overrides two fields of one silent device, so
 * whatever the description lacks comes from that device's other fields.
 */
import { expect, test } from 'vitest';
import type { AccountTerminal } from '../../../contract/team';
import { accountTerminalPublicIp, terminalFacts } from './terminal-facts';

const silent: AccountTerminal = {
  device_name: '',
  device_type: '电脑',
  device_info: '',
  device_model: '',
  operating_system: 'Linux',
  client_name: '柏砚',
  device_id: '',
  last_signed_in_at: '',
  ip_address: '',
  is_current: false,
  is_online: false,
  is_signed_out: false,
  is_disabled: false,
  is_new: false,
};

// In the second row 网页版 stands between 柏砚 and the number, so no version is found. In the fourth,
// iOS has no number and gives way to Linux.
test.each([
  [
    '设备型号：SUNMI V2s · Android 11 · Sunmi 手持终端 · 柏砚 1.32.48 · 触摸屏',
    '柏砚',
    ['SUNMI V2s', 'Android 11', '1.32.48'],
  ],
  ['设备型号:  Moto G54 · 手机 Chrome · 柏砚网页版 2.0.1', '柏砚网页版', ['Moto G54', 'Linux', '']],
  ['Windows NT 10.0 · 柏砚 Windows v3.4.0-b2', '柏砚', ['', 'Windows NT 10.0', '3.4.0-b2']],
  ['iOS · v1.2.3', '柏砚', ['', 'Linux', 'v1.2.3']],
  ['', '柏砚', ['', 'Linux', '']],
])('the device "%s" with %s is known by %j', (device_info, client_name, [model, system, version]) => {
  expect(terminalFacts({ ...silent, device_info, client_name })).toEqual({ model, system, version });
});

test.each([
  ['203.0.114.9', true],
  ['45.10.20.30', true],
  ['223.255.0.1', true],
  ['2800:40::1', true],
  ['::ffff:192.168.1.5', false],
  ['192.0.1.7', false],
  ['172.31.0.1', false],
  ['100.127.0.1', false],
  ['224.0.0.1', false],
  ['255.255.255.255', false],
  ['300.1.1.1', false],
  ['2001:db8::1', false],
  ['fe80::1', false],
  ['localhost', false],
])('the address %s is shown: %s', (address, isShown) => {
  expect(accountTerminalPublicIp(address)).toBe(isShown ? address : '');
});
