import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { corePaths } from '../../../contract/core';
import { databasePaths } from '../../../contract/database';
import type { AndroidReadBudget } from '../../backup/services';
import { json, openScriptedPage, refusal, type ScriptedServer, silence } from '../requests-under-test';
import { type OfflineClient, provide, services } from '../services';

/** The phone's reads take turns; every place that is taken must come back. */
describe('a read of the phone', () => {
  let server: ScriptedServer;
  let held: number;
  const acquire = vi.fn<AndroidReadBudget['acquire']>();

  beforeEach(() => {
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
    server = openScriptedPage();
    held = 0;
    acquire.mockReset().mockImplementation(async () => {
      // Each lease remembers for itself whether it is still held. The silence timer and the
      // `finally` of the retry loop can both release the same lease, and without this flag `held`
      // would drop to -1.
      let isHeld = true;
      held += 1;
      return () => {
        if (isHeld) held -= 1;
        isHeld = false;
      };
    });
    vi.stubGlobal('VarnoAndroid', { getProductBackupStatus: () => '' });
    vi.stubGlobal('VarnoAndroidReadBudget', { acquire });
  });
  afterEach(() => {
    vi.useRealTimers();
    vi.unstubAllGlobals();
  });

  test('holds its place while it is sent and read, not while it waits to be sent again', async () => {
    const heldWhenSent: number[] = [];
    // Runs at the moment of sending, so it records whether the place was already taken then.
    const reply = (response: Response) => () => {
      heldWhenSent.push(held);
      return response;
    };
    server.answer('/api/a', reply(refusal(502)), reply(json(1)));
    const request = services.api('/api/a', { backgroundRead: true });
    await vi.advanceTimersByTimeAsync(449);
    // The 502 comes at once, so at 449 ms the loop is still in its first wait of 450 ms, and its
    // `finally` has already released the lease. One more millisecond sends the second attempt,
    // which acquires a place of its own.
    expect(held).toBe(0);
    await vi.advanceTimersByTimeAsync(1);
    expect(await request).toBe(1);
    expect(heldWhenSent).toEqual([1, 1]);
    expect(held).toBe(0);
    expect(acquire.mock.calls.map(([options]) => options?.lane)).toEqual(['background', 'background']);
  });

  test('that is met with silence lets others have its place', async () => {
    server.answer('/api/a', silence, silence);
    const request = services.api('/api/a').catch(() => 'given up');
    await vi.advanceTimersByTimeAsync(7999);
    // The release is timed by `askAgainAfterMs`, not by the request's end: at 7999 ms the place is
    // held, at 8000 ms it is free although no answer has come.
    expect(held).toBe(1);
    await vi.advanceTimersByTimeAsync(1);
    expect(held).toBe(0);
    await vi.advanceTimersByTimeAsync(30_000);
    expect([await request, held]).toEqual(['given up', 0]);
  });

  test('that the device’s copy has answered gives its place back all the same once the reply comes', async () => {
    vi.stubGlobal('LumatraOffline', {
      isOffline: false,
      setOfflineMode: () => {},
      cachedApi: async () => 'copy',
      rememberAuthenticatedData: async () => false,
    } satisfies Partial<OfflineClient>);
    let reply = (_: Response): void => {};
    server.answer(corePaths.account, () => new Promise<Response>((resolve) => (reply = resolve)));
    const request = services.api(corePaths.account);
    await vi.advanceTimersByTimeAsync(5000);
    // At 5000 ms the silence timer hasn't fired yet, so the place is still held for the reply that
    // is on its way.
    expect([await request, held]).toEqual(['copy', 1]);
    reply(json({ id: '1' }));
    await vi.waitFor(() => expect(held).toBe(0));
  });

  test('is dropped with its product, but for the one that says who is signed in', async () => {
    const reads = [databasePaths.dashboard, '/api/a'].map((path) => {
      server.answer(path, json({ current_user: { id: '1' } }));
      return services.api(path);
    });
    await Promise.all(reads);
    provide({ productEditorContextScope: () => 'another' });
    // The predicates are called after the scope has changed. The dashboard's one watches the
    // session cookie and stays true; that of `/api/a` compares product scopes and turns false.
    expect(acquire.mock.calls.map(([options]) => options?.isCurrent?.())).toEqual([true, false]);
  });

  test('sets out again when the session was renewed while it waited for its turn', async () => {
    const lost = Object.assign(new DOMException('读取已取消', 'AbortError'), { readCancellationReason: 'scope' });
    // `acquire` is awaited outside the loop's `try`, so this rejection leaves
    // `fetchWithTransientRetry` at once and the second go has to come from `services.api`.
    acquire.mockRejectedValueOnce(lost);
    server.answer('/api/a', json(1));
    expect(await services.api('/api/a')).toBe(1);
  });

  test('gives its place back when it fails, and writes take none', async () => {
    await services.api('/api/a', { transientRetry: false }).catch(() => {});
    await services.api('/api/a', { method: 'POST' }).catch(() => {});
    expect(acquire).toHaveBeenCalledOnce();
    expect(held).toBe(0);
  });

  test('that finds the queue full is told so, not answered from the device', async () => {
    const full = Object.assign(new Error('当前读取任务较多，请稍后重试'), {
      code: 'ANDROID_READ_QUEUE_FULL',
      status: 429,
    });
    const cachedApi = vi.fn();
    vi.stubGlobal('LumatraOffline', { cachedApi });
    acquire.mockRejectedValue(full);
    // `toBe` wants the very same error object, with its code and status, not a localized copy.
    await expect(services.api('/api/a')).rejects.toBe(full);
    expect(cachedApi).not.toHaveBeenCalled();
  });
});
