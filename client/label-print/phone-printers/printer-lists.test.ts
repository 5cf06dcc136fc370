/*
 * Checks the printer lists that a phone shows: its own Bluetooth printers, cut down to one entry
 * per address, and the queues of computers joined with their saved settings. It also checks how a
 * name is found for an address and which names count as a printer with known settings. The
 * functions get plain objects cast to the contract types and their results are compared directly,
 * so nothing is drawn.
 */
import { expect, test } from 'vitest';
import type { PrinterProfile, PrintTarget } from '../../../contract/label-print';
import type { PrinterState } from '../../core/host/bridges';
import { isHmA300 } from './model';
import { computerPrinters, deviceAt, savedPhonePrinters } from './printer-lists';

const [belt, other] = ['DC:0D:30:52:A1:4F', '00:15:83:6E:07:C2'];

const onPhone = (id: string, bluetooth_address: string, target_device_id = 'phone') =>
  ({ id, bluetooth_address, target_device_id, target_kind: 'ANDROID_BLUETOOTH' }) as PrinterProfile;

test.each([
  ['the first', '', '', '', ['one', 'third']],
  ['the chosen one', '', 'two', '', ['two', 'third']],
  ['the default, whatever is chosen', 'one', 'two', '', ['one', 'third']],
  ['the connected printer before the others', '', '', other, ['third', 'one']],
])('of the phone’s own printers the list shows %s', (_which, defaultId, chosenId, connected, shown) => {
  // 'one' and 'two' have the same address in different case, so just one of them may stay.
  // 'elsewhere' belongs to another phone and no row expects 'label-kind-promo-1', although both
  // come before 'one'.
  const profiles = [
    onPhone('elsewhere', belt, 'another phone'),
    onPhone('label-kind-promo-1', belt),
    onPhone('one', belt),
    onPhone('two', belt.toLowerCase()),
    onPhone('third', other),
  ];
  const printers = savedPhonePrinters(profiles, 'phone', { defaultId, chosenId }, connected);
  expect(printers.map(({ id }) => id)).toEqual(shown);
});

test('a computer’s printer stays listed with its settings when nobody finds it any more', () => {
  const saved = { id: 'p', target_kind: 'WINDOWS_QUEUE', target_device_id: 'caja' } as PrinterProfile;
  const target = (online: boolean) =>
    ({ id: 'caja', online, queues: [{ name: 'Oficina', available: true }] }) as PrintTarget;
  const chosen = { defaultId: '', chosenId: '' };
  const shown = (online: boolean, ...queues: string[]) =>
    computerPrinters(
      [target(online)],
      queues.map((queue_name) => ({ ...saved, queue_name })),
      chosen,
    ).map(({ name, isListed, isAvailable, profile }) => [name, isListed, isAvailable, Boolean(profile)]);
  // The computer names only Oficina. The profile for Etiquetas finds no queue and still comes
  // first, unlisted and unavailable; Oficina follows without a profile.
  expect(shown(true, 'Etiquetas')).toEqual([
    ['Etiquetas', false, false, true],
    ['Oficina', true, true, false],
  ]);
  // An offline computer's queue stays listed, but isn't available, even though the queue itself
  // says so.
  expect(shown(false, 'Oficina')).toEqual([['Oficina', true, false, true]]);
});

test('printers have the names that the phone knows them by', () => {
  const device = (id: string, tail: string, discovered: boolean) => ({ id, name: id, tail, discovered });
  const state = {
    ...{ phase: 'connected', connected_id: 'HM', bluetooth_address: other },
    devices: [device('Mini', 'A1:4F', false), device('Q2', '11:22', true), device('HM', '07:C2', true)],
  } as PrinterState;
  // The first address ends with the tail A1:4F. The second equals the connected address except for
  // its case, so connected_id names the device. The zeros match neither way.
  expect([belt, other.toLowerCase(), '00:00:00:00:00:00'].map((address) => deviceAt(address, state)?.name)).toEqual([
    'Mini',
    'HM',
    undefined,
  ]);
});

// Case and the separator after HM don't matter, and an L, CPCL or a space with more text may
// follow the number. A further digit, an X or a word in front makes it another printer.
test.each([
  ['HM-A300', true],
  ['hm_a300l', true],
  ['HMA300CPCL', true],
  ['HM-A300L 1234', true],
  ['HM-A3000', false],
  ['HM-A300X', false],
  ['Mi HM-A300', false],
])('%s is a printer whose settings are known: %s', (name, isKnown) => {
  expect(isHmA300(name)).toBe(isKnown);
});
