import { createHash } from 'node:crypto';
import { captchaProvider } from '../contract/core';
import type { ServerSettings } from './settings';

/**
 * What a browser lets nobody else do with our pages: put them into a frame of his, where people press keys that they don't see,
 * or have them run a script that isn't ours.
 */
export function protectionOf(markup: string, { turnstile }: ServerSettings): Record<string, string> {
  const scripts = [
    "'self'",
    // The reader of barcodes is compiled.
    "'wasm-unsafe-eval'",
    ...ownScripts(markup),
    ...(turnstile.siteKey && turnstile.verifyUrl ? [captchaProvider] : []),
  ];
  return {
    'content-security-policy': [
      `script-src ${scripts.join(' ')}`,
      "object-src 'none'",
      // Two pages say that their files lie at the site's root.
      "base-uri 'self'",
      "frame-ancestors 'self'",
    ].join('; '),
    'x-content-type-options': 'nosniff',
    'referrer-policy': 'strict-origin-when-cross-origin',
  };
}

/** The stand-in of a host stands in the page itself. Each such script is named by its digest, so that no other runs. */
function ownScripts(markup: string): string[] {
  const texts = [...markup.matchAll(/<script\b[^>]*>([^<][\s\S]*?)<\/script>/gi)].map(([, text = '']) => text);
  return texts.map((text) => `'sha256-${createHash('sha256').update(text).digest('base64')}'`);
}
