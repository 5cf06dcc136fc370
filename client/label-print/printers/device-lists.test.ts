/*
 * Pins down which settings stand for a printer that has been saved several times, and how the
 * queues that computers report are paired with them. The data shares one queue name between two
 * devices, so a match by name alone would fail here.
 */
import { expect, test } from 'vitest';
import type { PrinterProfile, PrintTarget } from '../../../contract/label-print';
import { foundQueues, savedPrinters } from './device-lists';

const profile = (id: string, queue_name: string, target_device_id = 'caja'): PrinterProfile =>
  ({ id, queue_name, target_device_id, target_kind: 'WINDOWS_QUEUE' }) as PrinterProfile;
const profiles = [profile('first', 'Etiquetas'), profile('second', 'Etiquetas'), profile('office', 'Etiquetas', 'pc')];
const shown = (defaultId: string, chosenId?: string) =>
  savedPrinters(profiles, defaultId, chosenId).map(({ id }) => id);

test.each([
  ['the one saved last', '', undefined, 'second'],
  ['the chosen one', '', 'first', 'first'],
  ['the default, whatever is chosen', 'first', 'second', 'first'],
])('of several settings for one printer the list shows %s', (_which, defaultId, chosenId, kept) => {
  // The setting on "pc" survives beside the kept one, since device and queue together make a
  // printer. Equal names leave the sort nothing to change, so the kept one stays in front.
  expect(shown(defaultId, chosenId)).toEqual([kept, 'office']);
});

test('a printer can be added when it and its computer are there, and is known by both', () => {
  const queues = [
    { name: 'Etiquetas', available: true },
    { name: 'Pausada', available: false },
  ];
  const target = (id: string, online: boolean) => ({ id, online, queues }) as PrintTarget;
  const found = foundQueues([target('caja', true), target('depósito', false)], savedPrinters(profiles, 'first'));
  // Two targets with two queues give four rows. Only the first has both its computer online and
  // its queue available; "depósito" has no settings, although its queue is called "Etiquetas" too.
  expect(found.map(({ isAvailable, profile: saved }) => [isAvailable, saved?.id])).toEqual([
    [true, 'first'],
    [false, undefined],
    [false, undefined],
    [false, undefined],
  ]);
});
