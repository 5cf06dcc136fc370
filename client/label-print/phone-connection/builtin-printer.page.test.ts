/*
 * Tests when a handheld's own printer becomes the default and when everything is left as it is.
 * Phone and server are tables of answers: beforeEach provides a printer that is idle until started
 * and a server that returns each profile as printable. Tests may change answers or storage, then
 * look at the returned profile, the PUT requests and the default kept in localStorage.
 */
import { beforeEach, expect, test } from 'vitest';
import type { PrinterProfile } from '../../../contract/label-print';
import type { ApiOptions } from '../../core/requests/options';
import { beginPhone, beltProfile, phoneAnswers, phoneCallsOf, phoneScope, printerState } from '../phone-under-test';
import { page } from '../workbench-state/page';
import { defaultPrinterKey, recoveryKey } from '../workbench-state/stored';
import { answers, beginLabels, sentTo } from '../workbench-under-test';
import { ensureBuiltinDefaultPrinter } from './builtin-printer';

const address = '00:11:22:33:44:55';
const scope = phoneScope();
const builtin = { driver: 'sunmi_builtin_58', builtin_supported: true, bluetooth_address: address };
const ownProfile = (changes: Partial<PrinterProfile> = {}) => beltProfile({ bluetooth_address: address, ...changes });
const keptDefault = () => localStorage.getItem(defaultPrinterKey(scope));
const saves = () => sentTo('profiles').filter(({ method }) => method === 'PUT');

beforeEach(() => {
  beginLabels();
  beginPhone();
  page.scope = scope;
  let isStarted = false;
  phoneAnswers.set('label_connection_status', () =>
    printerState({ ...builtin, phase: isStarted ? 'connected' : 'idle' }),
  );
  // The start answers only "connecting" and has no address. Both the phase and the address come
  // with a later status, so the code has to ask again to get any further.
  phoneAnswers.set('label_start_builtin', () => {
    isStarted = true;
    return printerState({ ...builtin, phase: 'connecting', bluetooth_address: '' });
  });
  // The profile comes back as it was sent, with the server's own fields laid over it, so the check
  // of device and address sees what the code itself chose.
  answers.set('profiles', ({ body }: ApiOptions) => ({
    ...JSON.parse(String(body)).profile,
    ...{ version: '1', can_print: true, blocked_reason: '' },
  }));
});

test('a handheld out of the box prints on its own printer', async () => {
  const profiles: PrinterProfile[] = [];
  // Two calls at once must share one run. Both get the same profile, a single PUT is sent, and the
  // list they share gains one entry and not two.
  const [profile, again] = await Promise.all([
    ensureBuiltinDefaultPrinter(scope, profiles),
    ensureBuiltinDefaultPrinter(scope, profiles),
  ]);
  expect(profile).toMatchObject({
    protocol: 'TSPL',
    bluetooth_address: address,
    paper: { width_mm: 58, height_mm: 32 },
  });
  expect([again, profiles, saves().length]).toEqual([profile, [profile], 1]);
  expect(JSON.parse(keptDefault() ?? '')).toEqual({ version: 1, profile_id: profile?.id });
});

test('a profile that it has already is taken again', async () => {
  const own = ownProfile();
  // It has the same address, but its id marks it as a profile for a kind of label. If it counted,
  // there would be two candidates and the answer would be null.
  const ready = ownProfile({ id: 'label-kind-promo-1' });
  expect(await ensureBuiltinDefaultPrinter(scope, [own, ready])).toBe(own);
  expect(saves()).toEqual([]);
});

/**
 * No profile of this name is in the lists: that something is kept is enough to count as a choice.
 */
const chosen = JSON.stringify({ version: 1, profile_id: 'belt' });
test.each<[string, () => PrinterProfile[] | undefined]>([
  ['it has no printer of its own', () => void phoneAnswers.set('label_connection_status', printerState())],
  [
    'another printer is connected',
    () => void phoneAnswers.set('label_connection_status', printerState({ builtin_supported: true })),
  ],
  ['its printer fails', () => void phoneAnswers.set('label_start_builtin', new Error('机盖没有合上'))],
  ['a job waits for its paper', () => void localStorage.setItem(recoveryKey(scope), '{"job_id":"job-1"}')],
  ['two profiles name its printer', () => [ownProfile(), ownProfile({ id: 'other' })]],
  ['its profile is blocked', () => [ownProfile({ can_print: false })]],
])('nothing is chosen where %s', async (_, arrange) => {
  // The cases that only change answers or storage return undefined through "void" and so start
  // with an empty list.
  const profiles = arrange() ?? [];
  expect(await ensureBuiltinDefaultPrinter(scope, profiles)).toBeNull();
  // A null alone wouldn't do: a blocked or doubtful profile must not lead to a new one on the
  // server either.
  expect([saves(), keptDefault()]).toEqual([[], null]);
});

test('the choice of the user stays, also one that he makes meanwhile', async () => {
  localStorage.setItem(defaultPrinterKey(scope), chosen);
  expect(await ensureBuiltinDefaultPrinter(scope, [])).toBeNull();
  localStorage.clear();
  // Here the user chooses while the printer starts, after the first look at the storage has found
  // nothing.
  phoneAnswers.set('label_start_builtin', () => {
    localStorage.setItem(defaultPrinterKey(scope), chosen);
    return printerState({ ...builtin });
  });
  await expect(ensureBuiltinDefaultPrinter(scope, [])).rejects.toThrow('打印准备已停止');
  // The one start belongs to the second call: with a choice already kept, the first never got as
  // far as the printer.
  expect([keptDefault(), phoneCallsOf('label_start_builtin').length]).toEqual([chosen, 1]);
});
