/*
 * Checks that the captcha provider's origin joins script-src only once both the site key and the
 * verify address are set; with the key alone, only the page's own scripts and WebAssembly may run.
 */
import { expect, test } from 'vitest';
import { protectionOf } from './page-protection';
import { readSettings } from './settings';

test('the captcha’s own script runs only where one is asked for', () => {
  const scriptsOf = (environment: NodeJS.ProcessEnv) =>
    protectionOf('', readSettings(environment))['content-security-policy']?.split('; ')[0];
  const demonstration = { TURNSTILE_SITE_KEY: 'key' };
  const real = { ...demonstration, TURNSTILE_VERIFY_URL: 'https://challenges.cloudflare.com/turnstile/v0/siteverify' };
  expect(scriptsOf(demonstration)).toBe("script-src 'self' 'wasm-unsafe-eval'");
  expect(scriptsOf(real)).toBe("script-src 'self' 'wasm-unsafe-eval' https://challenges.cloudflare.com");
});
