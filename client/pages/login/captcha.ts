/*
 * Brings the captcha to the login page when the server requires it and keeps the token of the
 * solved one. Settings lead through loadTurnstile to renderTurnstile, at once if the provider's
 * script is there, otherwise on its load event. The steps share `captcha`, while `page` supplies
 * the mode and the epoch by which late callbacks are told apart. beginCaptcha puts the shared
 * state back to its start, so it belongs before the settings are applied.
 */
import { type AuthStatus, captchaProvider } from '../../../contract/core';
import { showNotice } from './notice';
import { isStaffSituation, page } from './page';

/** The documented operations of the captcha provider's script. */
interface TurnstileProvider {
  render(container: HTMLElement, parameters: Record<string, unknown>): string;
  reset(widgetId: string): void;
  remove(widgetId: string): void;
}

declare global {
  interface Window {
    turnstile?: TurnstileProvider;
  }
}

const providerScript = `${captchaProvider}/turnstile/v0/api.js`;
const firstCaptcha = {
  turnstileRequired: false,
  turnstileSiteKey: '',
  scriptAddress: '',
  /** Of the solved captcha; it serves one submission. */
  turnstileToken: '',
  widgetId: '',
  widgetSize: '',
  resizeTimer: 0,
  /** An owner has tried to submit: in the native shells the captcha is shown only from then on. */
  ownerVerificationStarted: false,
};

/**
 * A copy, so that `firstCaptcha` keeps the values beginCaptcha writes back. The object itself is
 * never replaced, and importers go on seeing the current state.
 */
export const captcha = { ...firstCaptcha };

export function beginCaptcha(signal?: AbortSignal): void {
  Object.assign(captcha, firstCaptcha);
  window.addEventListener('resize', scheduleTurnstileResize, { passive: true, signal });
}

/** What the server asks for; staff entry in a native shell never shows the captcha. */
export function applyCaptchaSettings(settings: Partial<AuthStatus['turnstile']> | undefined): void {
  captcha.turnstileRequired = settings?.required === true;
  if (!captcha.turnstileRequired) return;
  captcha.turnstileSiteKey = settings?.site_key ?? '';
  captcha.scriptAddress = settings?.script_url || providerScript;
  // In a native shell the key and address are only stored at first; loading waits until an owner
  // has tried to submit.
  if (!window.NativeIdentity || captcha.ownerVerificationStarted) loadTurnstile(captcha.turnstileSiteKey);
}

export function loadTurnstile(siteKey: string): void {
  if (isStaffSituation() || !captcha.turnstileRequired || !siteKey) return;
  captcha.turnstileSiteKey = siteKey;
  page.turnstileContainer.classList.remove('hidden');
  if (window.turnstile) renderTurnstile();
  else loadProvider();
}

function loadProvider(): void {
  const loading = document.querySelector('script[data-varno-turnstile]');
  // A tag that is already there is reused and just listened to, so the script isn't loaded twice.
  const script = loading ?? document.createElement('script');
  script.addEventListener('load', renderTurnstile, { once: true });
  if (loading || !(script instanceof HTMLScriptElement)) return;
  // A script that failed is asked for again by the next attempt.
  script.addEventListener('error', () => {
    // Without its tag, the next loadProvider finds none and makes a new one.
    script.remove();
    if (!isStaffSituation()) captchaFailed();
  });
  // With explicit rendering the provider draws nothing by itself; the widget appears when
  // renderTurnstile calls render.
  script.src = `${captcha.scriptAddress}?render=explicit`;
  script.async = true;
  script.defer = true;
  script.dataset.varnoTurnstile = '1';
  document.head.append(script);
}

function desiredTurnstileSize(): 'flexible' | 'normal' {
  return matchMedia('(max-width:600px)').matches ? 'flexible' : 'normal';
}

function renderTurnstile(): void {
  const provider = window.turnstile;
  // Asked again here because the mode may have changed while the script was loading.
  if (isStaffSituation() || !captcha.turnstileRequired || !captcha.turnstileSiteKey || !provider) return;
  const size = desiredTurnstileSize();
  if (captcha.widgetId) {
    // A widget of the right size stays, together with its token. Another size needs a new widget,
    // and the old token goes with the old one.
    if (captcha.widgetSize === size) return;
    provider.remove(captcha.widgetId);
    captcha.turnstileToken = '';
  }
  // Held at rendering, so that a callback arriving after the epoch has moved on changes nothing.
  const epoch = page.authEpoch;
  const isOwners = (): boolean => epoch === page.authEpoch && page.mode !== 'personnel' && !page.employeeHandoff;
  captcha.widgetSize = size;
  captcha.widgetId = provider.render(page.turnstileContainer, {
    sitekey: captcha.turnstileSiteKey,
    language: 'zh-cn',
    size,
    callback: (token: string) => {
      if (isOwners()) captcha.turnstileToken = token;
    },
    'expired-callback': () => {
      if (epoch === page.authEpoch) captcha.turnstileToken = '';
    },
    'error-callback': () => {
      if (isOwners()) captchaFailed();
    },
  });
}

function captchaFailed(): void {
  captcha.turnstileToken = '';
  showNotice('人机安全验证没有加载成功，请检查网络后重试。');
}

function scheduleTurnstileResize(): void {
  if (!captcha.turnstileRequired || !captcha.turnstileSiteKey) return;
  window.clearTimeout(captcha.resizeTimer);
  // Each resize restarts the timer, so the size is compared only after 180 ms of quiet, and drawn
  // anew only if 600 px was crossed.
  captcha.resizeTimer = window.setTimeout(() => {
    if (captcha.widgetId && captcha.widgetSize !== desiredTurnstileSize()) renderTurnstile();
  }, 180);
}

/** A token serves once: the widget asks again. */
export function resetTurnstile(): void {
  captcha.turnstileToken = '';
  if (captcha.widgetId) window.turnstile?.reset(captcha.widgetId);
}

/** Before the mode changes and before a staff account is handed over. */
export function suspendOwnerVerification(): void {
  window.clearTimeout(page.usernameCheckTimer);
  // Stopping the timer reaches only a check that hasn't begun; the new number sets apart one
  // already under way.
  page.usernameCheckSequence += 1;
  window.clearTimeout(captcha.resizeTimer);
  if (captcha.widgetId) window.turnstile?.remove(captcha.widgetId);
  // Whether a captcha is required, its site key and the script's address are kept, so
  // loadTurnstile can show a new widget later.
  Object.assign(captcha, { turnstileToken: '', ownerVerificationStarted: false, widgetId: '', widgetSize: '' });
  page.turnstileContainer.classList.add('hidden');
}
