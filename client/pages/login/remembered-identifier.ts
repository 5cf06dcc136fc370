import { readText, writeText } from '../../core/storage';
import { page } from './page';

const LAST_LOGIN_IDENTIFIER = 'lumatraLastLoginIdentifier';

function isIdentifier(text: string): boolean {
  return text.length >= 1 && text.length <= 64 && !/[\r\n<>]/.test(text);
}

/** Who signed in here last; else the one user whose table settings this device keeps. */
function rememberedLoginIdentifier(): string {
  const stored = readText(LAST_LOGIN_IDENTIFIER).trim();
  if (isIdentifier(stored)) return stored;
  try {
    const keys = Object.keys(localStorage);
    const numbers = new Set(keys.flatMap((key) => /^lumatraInquiryTable:(\d{6})$/.exec(key)?.[1] ?? []));
    const [number = ''] = numbers;
    return numbers.size === 1 ? number : '';
  } catch {
    return '';
  }
}

export function rememberLoginIdentifier(identifier: string): void {
  const text = identifier.trim();
  if (isIdentifier(text)) writeText(LAST_LOGIN_IDENTIFIER, text);
}

export function restoreLoginIdentifier(): void {
  const identifier = rememberedLoginIdentifier();
  if (page.username.value || !identifier) return;
  page.username.value = identifier;
  rememberLoginIdentifier(identifier);
}
