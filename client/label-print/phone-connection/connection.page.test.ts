/*
 * Checks what the editor learns about the phone's printer, how long a prepared print is reused,
 * and when the handheld's own printer is brought back in the background. The phone and the server
 * are played by tables of answers, and the tests count the calls that reach each of them. Recovery
 * isn't awaited by editorConnection, so its effects have to be waited for.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { LabelPrintScope } from '../../../contract/label-print';
import {
  beginPhone,
  beltAddress,
  beltProfile,
  phoneAnswers,
  phoneCalls,
  phoneCallsOf,
  phoneScope,
  printerState,
} from '../phone-under-test';
import { page } from '../workbench-state/page';
import { defaultPrinterKey, recoveryKey } from '../workbench-state/stored';
import { answers, beginLabels, printerProfile, sentTo, signInToLabels } from '../workbench-under-test';
import { editorConnection } from './connection';
import { prepareEditorPrint } from './preparation';
import { isRecovering, stopRecovery } from './recovery';

/** Each test has one of its own: what is brought back for one database leaves the others alone. */
let database = 100;
let scope: LabelPrintScope;

/**
 * A handheld that has its own printer but no connection: the state in which a recovery is due.
 */
const ownPrinter = (changes = {}) =>
  printerState({
    phase: 'idle',
    driver: 'sunmi_builtin_58',
    builtin_supported: true,
    bluetooth_address: '',
    ...changes,
  });
const chooseDefault = (id: string) =>
  localStorage.setItem(defaultPrinterKey(scope), JSON.stringify({ version: 1, profile_id: id }));

// The modules keep their last preparation and the time of the next recovery between tests. A new
// database changes the context key, so neither counts any more.
beforeEach(() => {
  database += 1;
  scope = phoneScope(String(database));
  beginLabels(String(database));
  beginPhone(String(database));
});

// A recovery still under way would keep the next test from beginning its own.
afterEach(() => {
  stopRecovery();
  vi.useRealTimers();
});

test('a browser has no printer', async () => {
  vi.stubGlobal('VarnoPrinters', undefined);
  expect(await editorConnection()).toEqual({ connected: false });
});

test('the editor sees the connected printer at the price of one question', async () => {
  const connection = { connected: true, address: beltAddress, transportWarm: true, immediateReady: true };
  expect(await editorConnection()).toMatchObject(connection);
  // A connected printer isn't due for recovery, so no print is prepared and the server isn't
  // asked.
  expect([phoneCalls.length, sentTo('scope').length]).toEqual([1, 0]);
});

test('an answer for the database of before is no connection', async () => {
  // The account changes while the question is open, so an answer that says connected arrives under
  // another context key.
  phoneAnswers.set('label_connection_status', () => {
    signInToLabels('8');
    return printerState();
  });
  expect(await editorConnection()).toEqual({ connected: false });
});

test('what a print needs is read once in half a minute, and anew after a change of the printers', async () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  chooseDefault('belt');
  // The second call comes while the first is still reading, and shares its promise.
  const [first, second] = await Promise.all([prepareEditorPrint(), prepareEditorPrint()]);
  expect(second).toBe(first);
  vi.advanceTimersByTime(29_000);
  expect(await prepareEditorPrint()).toBe(first);
  // The same printers in a new array: freshness goes by the identity of page.profiles, so this
  // forces the second read.
  page.profiles = [...page.profiles];
  expect(await prepareEditorPrint()).not.toBe(first);
  // Exactly 30 seconds after the second read is too old already, as the age must be below 30,000.
  // That makes the third request.
  vi.advanceTimersByTime(30_000);
  await prepareEditorPrint();
  expect(sentTo('scope').length).toBe(3);
});

// The last column counts the requests for the scope. The snapshot of the other database has no
// printers, so the one that is found must come from the server.
test.each([
  ['the phone has it', () => ({ scope, profiles: [beltProfile()] }), 0],
  ['the phone has that of another database', () => ({ scope: phoneScope('8'), profiles: [] }), 1],
  ['the phone has nothing', () => null, 1],
])('the server is asked for the printers only where it must be: %s', async (_, snapshot, requests) => {
  chooseDefault('belt');
  const context = await prepareEditorPrint(Promise.resolve(snapshot()));
  expect([context.scope, context.profiles.length, sentTo('scope').length]).toEqual([scope, 1, requests]);
});

test('printers of another database are refused', async () => {
  // The scope was asked for under the old account; the change comes with the printers.
  answers.set('profiles', () => {
    signInToLabels('8');
    return { profiles: [] };
  });
  await expect(prepareEditorPrint()).rejects.toThrow('用户或商品数据库已改变');
});

test.each([
  ['its own one', () => '', { default_kind: 'builtin', bluetooth_address: '' }],
  ['that on the belt', () => 'belt', { default_kind: 'bluetooth', bluetooth_address: beltAddress }],
])('a handheld whose printer is gone gets back %s, once', async (_, chosen, wanted) => {
  // An unfinished job keeps its own printer from becoming the default.
  localStorage.setItem(recoveryKey(scope), '{}');
  if (chosen()) chooseDefault(chosen());
  phoneAnswers.set('label_connection_status', () => ownPrinter());
  phoneAnswers.set('label_standby_snapshot', new Error('nothing kept'));
  // Both ask at once, but the first to get through sets the current recovery and the other finds
  // it there.
  await Promise.all([editorConnection(), editorConnection()]);
  await vi.waitFor(() => expect(phoneCallsOf('label_recover_builtin')).toMatchObject([wanted]));
  // Still no second request: either the recovery is under way, or the time for the next one hasn't
  // come.
  await editorConnection();
  expect(phoneCallsOf('label_recover_builtin').length).toBe(1);
});

test('where a computer prints, the handheld lets go of its own printer', async () => {
  answers.set('profiles', { profiles: [printerProfile({ id: 'office' })] });
  chooseDefault('office');
  phoneAnswers.set('label_connection_status', () => ownPrinter({ builtin_standby: true }));
  phoneAnswers.set('label_standby_snapshot', null);
  await editorConnection();
  await vi.waitFor(() => expect(phoneCallsOf('label_discard_builtin_standby').length).toBe(1));
  // Nothing was sent to bring a printer back, so the recovery clears itself. Looking before that
  // could miss a late request.
  await vi.waitFor(() => expect(isRecovering()).toBe(false));
  expect(phoneCallsOf('label_recover_builtin')).toEqual([]);
});

test('another default printer calls off the one that is being brought back', async () => {
  // After two seconds the next one would be brought back already.
  vi.useFakeTimers({ toFake: ['performance'] });
  chooseDefault('belt');
  phoneAnswers.set('label_connection_status', () => ownPrinter());
  phoneAnswers.set('label_standby_snapshot', null);
  await editorConnection();
  // A changed choice is looked at only once the request is sent, so the default mustn't change
  // earlier.
  await expect.poll(() => phoneCallsOf('label_recover_builtin').length).toBe(1);
  chooseDefault('other');
  await editorConnection();
  // The request's own id is what calls it off.
  const [recovery] = phoneCallsOf('label_recover_builtin');
  expect(phoneCallsOf('label_cancel_recovery')).toMatchObject([{ recovery_id: recovery?.id }]);
  expect(isRecovering()).toBe(false);
});
