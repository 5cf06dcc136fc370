/*
 * Drives the way back from the relay to the local network against a scripted store, with a clock
 * that the tests move by hand. Each test starts on the relay with a host that has just become
 * quick to answer, then changes one condition, lets time pass and reads the connection mode from
 * the shared state.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { leavePage, openPageAt, ScriptedStore } from '../connection-under-test';

let store: ScriptedStore;

/** A phone that settled on the server's relay because the store's computer was slow to answer. */
beforeEach(async () => {
  store = new ScriptedStore();
  openPageAt(store, true);
  // Longer than the probe's default limit of 2200 ms, so the first search ends without a host.
  store.host.delayMs = 3000;
  const check = services.loadDatabaseAccess({ trigger: 'app-start', force: true });
  await vi.advanceTimersByTimeAsync(2400);
  await check;
  expect(state.databaseConnection?.mode).toBe('remote');
  store.host.delayMs = 10;
});
afterEach(leavePage);

it('returns to the network of the store by itself, without a word', async () => {
  // The switch must leave this number alone; it is compared again below.
  const generation = state.connectionGeneration;
  await vi.advanceTimersByTimeAsync(1000);
  expect(state.databaseConnection).toMatchObject({
    mode: 'lan',
    base_url: 'http://192.168.1.20:3001',
    resource_id: '7',
  });
  expect(state.databaseAccessSession?.remote).toBe(false);
  expect(services.databaseConnectionReadyForReuse()).toBe(true);
  expect(state.connectionGeneration).toBe(generation);
  expect(services.notice).not.toHaveBeenCalled();
});

describe('waits with the change', () => {
  // Each of these helpers starts something that blocks the switch and returns the function that
  // ends it.
  const editor = () => {
    const dialog = document.createElement('dialog');
    dialog.id = 'posProductEditor';
    document.body.append(dialog);
    dialog.showModal();
    return () => dialog.close();
  };
  const write = () => {
    // Still under way at the look after 4000 ms, and over by 6000 ms without any help from the
    // returned function.
    store.writeDelayMs = 5000;
    services.api('/api/pos-products/1', { method: 'PUT', body: '{}' }).catch(() => {});
    return () => {};
  };
  const save = () => {
    let isSaving = true;
    vi.spyOn(services, 'productSavesUnderWay').mockImplementation(() => isSaving);
    return () => {
      isSaving = false;
    };
  };
  it.each([
    ['while the product editor is open', editor],
    ['during a write', write],
    ['while a product is being saved', save],
  ])('%s', async (_title, begin) => {
    const end = begin();
    await vi.advanceTimersByTimeAsync(4000);
    // Asked directly, so the refusal comes from the safety check and not from a missing call.
    await services.applyPendingAndroidLanRecovery();
    expect(state.databaseConnection?.mode).toBe('remote');
    end();
    await vi.advanceTimersByTimeAsync(2000);
    // An ordinary read gives the waiting recovery its next chance.
    services.api('/api/dashboard').catch(() => {});
    await vi.advanceTimersByTimeAsync(1000);
    expect(state.databaseConnection?.mode).toBe('lan');
  });
});

it('stays on the relay when the host refuses the session, and tries once for this connection', async () => {
  store.host.isReady = false;
  await vi.advanceTimersByTimeAsync(20_000);
  expect(state.databaseConnection?.mode).toBe('remote');
  // The two minutes that follow outlast the 60 s between attempts, yet nothing is sent: the same
  // connection generation gets no second attempt.
  const requests = store.sent.length;
  await vi.advanceTimersByTimeAsync(120_000);
  expect(store.sent).toHaveLength(requests);
});

it('drops a host that was found when it could not be used for a minute', async () => {
  vi.spyOn(services, 'productSavesUnderWay').mockReturnValue(true);
  // Past the 60 s that a found host is kept, with room for the start delay and the probe.
  await vi.advanceTimersByTimeAsync(62_000);
  vi.mocked(services.productSavesUnderWay).mockReturnValue(false);
  await services.applyPendingAndroidLanRecovery();
  expect(state.databaseConnection?.mode).toBe('remote');
});

it('settles a check that the user asks for on the relay, and goes on looking in the background', async () => {
  store.host.isUp = false;
  await vi.advanceTimersByTimeAsync(70_000);
  const check = services.loadDatabaseAccess({ trigger: 'manual-diagnostic', force: true });
  // Enough for the 350 ms head start of the local network, but well short of the full 2200 ms
  // probe.
  await vi.advanceTimersByTimeAsync(400);
  await check;
  expect(state.databaseDetectionPending).toBe(false);
  expect(state.databaseConnection?.mode).toBe('remote');
  store.host.isUp = true;
  await vi.advanceTimersByTimeAsync(5000);
  expect(state.databaseConnection?.mode).toBe('lan');
});
