/*
 * Exercises the platform object that startPlatform puts on window, and the manual sign-out, on a
 * page whose user agent, address, storage, bridge and fetch are replaced as needed. The first two
 * groups go through window.LumatraPlatform, so startPlatform has to run before anything is asked;
 * the sign-out group calls manualLogout directly. Storage and stubs outlive a test, so hooks clear
 * or restore them.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { manualLogout } from './manual-logout';
import { startPlatform } from './platform';

const here = location.href;
const userAgent = (text: string): void => {
  vi.spyOn(navigator, 'userAgent', 'get').mockReturnValue(text);
};
const identity = () => window.LumatraPlatform?.clientIdentity();

describe('the client identity', () => {
  // startPlatform reads the status by itself, so fetch is stubbed first; the rejection is
  // swallowed there, and the identity needs no server.
  beforeEach(() => {
    localStorage.clear();
    vi.stubGlobal('fetch', () => Promise.reject(new TypeError('offline')));
    startPlatform();
  });
  afterEach(() => {
    history.replaceState(null, '', here);
    vi.restoreAllMocks();
    vi.unstubAllGlobals();
  });

  test('comes from the phone app before the desktop shell', () => {
    const getVersionInfo = vi.fn(() => '{"version_name":"3.1.4","released_at":"2026-05-01T10:00:00Z"}');
    vi.stubGlobal('VarnoAndroid', { getVersionInfo });
    // Both tokens are present, in different letter case: the phone app's wins, and its version
    // ends at the semicolon.
    userAgent('Mozilla/5.0 varnowindows/2.0.0; VarnoAndroid/3.1.4; wv');
    expect(identity()).toMatchObject({ platform: 'ANDROID', version: '3.1.4', releasedAt: '2026-05-01T10:00:00Z' });
    getVersionInfo.mockReturnValue('{');
    expect(identity()?.releasedAt).toBe('');
    userAgent('Mozilla/5.0 varnowindows/2.0.0;x');
    expect(identity()).toMatchObject({ platform: 'WINDOWS', version: '2.0.0', releasedAt: '' });
  });

  test('is remembered from the address that the desktop shell opens', () => {
    expect(identity()?.platform).toBe('WEB');
    history.replaceState(null, '', '?CLIENT=Windows&version=1.28.19&released_at=2026-04-02');
    // Asked for its side effect: it stores the launch values, which must outlast the address that
    // the next line clears.
    identity();
    history.replaceState(null, '', '?');
    expect(identity()).toMatchObject({ platform: 'WINDOWS', version: '1.28.19', releasedAt: '2026-04-02' });
  });

  test('never holds a version that would stop every request', () => {
    // Characters outside printable ASCII make the stored version count as empty, and the identity
    // then falls back to 0.
    history.replaceState(null, '', `?client=windows&version=${encodeURIComponent('测试\n')}`);
    expect(() => new Headers(window.LumatraPlatform?.requestHeaders())).not.toThrow();
    expect(identity()?.version).toBe('0');
  });
});

describe('the platform status', () => {
  beforeEach(() => {
    document.body.innerHTML = `
      <section id="hostConfirmationCard"></section>
      <div id="platformStatus"><strong>柏砚</strong><small>已连接</small></div>`;
  });
  afterEach(() => vi.unstubAllGlobals());

  // Each call starts the platform anew on the same markup and awaits a status read of its own, so
  // the document is read only after showStatus has run.
  const answer = async (body: unknown, status = 200) => {
    vi.stubGlobal('fetch', () => Promise.resolve(Response.json(body, { status })));
    startPlatform();
    await window.LumatraPlatform?.loadStatus();
    const shown = (selector: string) => document.querySelector(selector)?.textContent;
    return {
      mode: document.documentElement.dataset.platformMode,
      asksForConfirmation: !document.querySelector('#hostConfirmationCard')?.classList.contains('hidden'),
      title: shown('#platformStatus strong'),
    };
  };

  test('shows what this computer is to the shop', async () => {
    expect(await answer({ mode: 'host_pending' })).toEqual({
      mode: 'host_pending',
      asksForConfirmation: true,
      title: '柏砚',
    });
    // Has to come before database_host: a mode without a text of its own leaves the title as it
    // stands, and nothing resets it between these calls.
    expect(await answer({})).toEqual({ mode: 'client', asksForConfirmation: false, title: '柏砚' });
    expect(await answer({ mode: 'database_host' })).toMatchObject({ title: '数据库主机', asksForConfirmation: false });
    expect(await answer({ mode: 'devices_closed' })).toMatchObject({ title: '其他设备访问尚未开通' });
    await expect(answer({}, 503)).rejects.toThrow('平台状态读取失败 (503)');
  });
});

describe('signing out of the desktop shell', () => {
  beforeEach(() => localStorage.clear());
  afterEach(() => vi.restoreAllMocks());

  test('keeps the user signed in when the server did not sign him out', async () => {
    userAgent('VarnoWindows/2.0.0');
    const followUp = vi.fn();
    // Any status but logged_out throws before the mark is kept and before followUp is called.
    await expect(manualLogout.logout(vi.fn().mockResolvedValue({ status: 'busy' }), followUp)).rejects.toThrow('退出');
    expect(manualLogout.shouldStay()).toBe(false);
    expect(followUp).not.toHaveBeenCalled();
  });

  test('makes the login page wait, in the shell only, until the next sign-in', () => {
    localStorage.setItem('varno-manual-logout', '1');
    // The mark is stored, but without the shell's user agent it isn't even read.
    expect(manualLogout.shouldStay()).toBe(false);
    userAgent('VarnoWindows/2.0.0');
    expect(manualLogout.shouldStay()).toBe(true);
    manualLogout.release();
    expect(manualLogout.shouldStay()).toBe(false);
  });
});
