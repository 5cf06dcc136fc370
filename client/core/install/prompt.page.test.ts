/*
 * Drives the install card in its own markup through window events and clicks, and reads the label,
 * status and help dialog back. Every test begins with a new card, rendered before it has an offer.
 * From there the tests supply a browser offer, an installed display mode or the phone app's
 * bridge.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import markup from './card.html?raw';
import { InstallCard } from './prompt';

/**
 * Carries both members by which the card recognises an offer. It must be cancelable, or
 * `defaultPrevented` would stay false.
 */
const offer = () =>
  Object.assign(new Event('beforeinstallprompt', { cancelable: true }), {
    prompt: vi.fn(async () => undefined),
    userChoice: Promise.resolve({ outcome: 'dismissed' }),
  });

describe('the install card', () => {
  const button = () => document.querySelector<HTMLButtonElement>('#mobileInstallButton');
  const label = () => button()?.querySelector('[data-install-label]')?.textContent;
  const status = () => document.querySelector('#mobileInstallStatus')?.textContent;
  const help = () => document.querySelector<HTMLDialogElement>('#mobileInstallHelpDialog');
  // Taken before `matchMedia` is mocked: a real query that matches, so the card takes itself for
  // installed.
  const anyScreen = matchMedia('all');
  const runInstalled = () => vi.spyOn(window, 'matchMedia').mockReturnValue(anyScreen);

  let card: InstallCard;
  beforeEach(() => {
    document.body.innerHTML = markup;
    card = new InstallCard();
    card.listenForOffer();
    card.wire();
    card.render();
  });
  afterEach(() => {
    vi.restoreAllMocks();
    vi.unstubAllGlobals();
  });

  test('uses the browser offer once and explains the way by hand after that', async () => {
    expect(label()).toBe('查看安装方式');
    const event = offer();
    window.dispatchEvent(event);
    expect(event.defaultPrevented).toBe(true);
    expect(label()).toBe('安装网页到桌面');
    vi.spyOn(navigator, 'userAgent', 'get').mockReturnValue('Mozilla/5.0 (Linux; Android 14) Chrome/130 Mobile');
    card.render();
    expect(label()).toBe('安装到手机');
    // The first request clears the offer before it waits, so the second finds none and opens the
    // help instead.
    await Promise.all([card.prompt.request(), card.prompt.request()]);
    expect(event.prompt).toHaveBeenCalledOnce();
    expect(help()?.open).toBe(true);
    expect(label()).toBe('查看安装方式');
    // The target is the dialog itself, not something inside it, and only such a click closes it.
    help()?.click();
    expect(help()?.open).toBe(false);
  });

  test('is done with in an installed application', () => {
    // Without an offer this opens the help at once, which gives `appinstalled` something to close.
    button()?.click();
    window.dispatchEvent(new Event('appinstalled'));
    expect(help()?.open).toBe(false);
    runInstalled();
    card.render();
    expect([label(), button()?.disabled]).toEqual(['已安装', true]);
  });

  test('looks for updates in the phone app', () => {
    const checkForUpdates = vi.fn();
    const getVersionInfo = () => '{"version_name":"3.1.4","released_at":"2026-05-01"}';
    vi.stubGlobal('VarnoAndroid', { checkForUpdates, getVersionInfo });
    runInstalled();
    window.dispatchEvent(new Event('varno-native-ready'));
    expect([label(), button()?.disabled]).toEqual(['检查更新', false]);
    expect(status()).toBe('安卓客户端 v3.1.4 · 更新时间 2026-05-01');
    button()?.click();
    expect(checkForUpdates).toHaveBeenCalledOnce();
    expect(help()?.open).toBe(false);
  });
});
