/*
 * Lets a request go on only with a captcha token that holds. Without a site key nothing is
 * checked; without a verify address only the token's prefix is.
 */
import { invalidInput, notReady } from '../requests/errors';
import type { ServerSettings } from '../settings';

/** Asks the captcha's own service; without one (a demonstration) the page's stand-in widget answers "demo-…". */
export async function checkCaptcha({ turnstile }: ServerSettings, token: unknown, address: string): Promise<void> {
  if (!turnstile.siteKey) return;
  const refused = invalidInput('人机安全验证未通过，请重试。', 'turnstile_token');
  if (typeof token !== 'string' || !token || token.length > 2048) throw refused;
  if (!turnstile.verifyUrl) {
    if (!token.startsWith('demo-')) throw refused;
    return;
  }
  // A timeout, a network failure and a reply that isn't JSON all end as "not ready", so a person
  // isn't told that he failed. Only `success` being exactly true passes.
  let passed: unknown;
  try {
    const reply = await fetch(turnstile.verifyUrl, {
      method: 'POST',
      body: new URLSearchParams({ secret: turnstile.secret, response: token, remoteip: address }),
      signal: AbortSignal.timeout(10_000),
    });
    passed = await reply.json();
  } catch {
    throw notReady('人机安全验证服务暂时没有响应，请稍后重试。');
  }
  if (typeof passed !== 'object' || passed === null || !('success' in passed) || passed.success !== true) throw refused;
}
