/*
 * Fills an empty username field with the identifier remembered on this device, or with one derived
 * from its stored table settings.
 */
import { isIdentifier, lastLoginIdentifier, rememberLoginIdentifier } from '../../core/sign-in/last-identifier';
import { page } from './page';

/** Who signed in here last; else the one user whose table settings this device keeps. */
function rememberedLoginIdentifier(): string {
  const stored = lastLoginIdentifier();
  if (isIdentifier(stored)) return stored;
  try {
    const keys = Object.keys(localStorage);
    // A key ending in ":100777" yields "100777". Two different numbers leave the user unclear, so
    // neither is offered.
    const numbers = new Set(keys.flatMap((key) => /^lumatraInquiryTable:(\d{6})$/.exec(key)?.[1] ?? []));
    const [number = ''] = numbers;
    return numbers.size === 1 ? number : '';
  } catch {
    // Browsers may refuse access to localStorage by throwing.
    return '';
  }
}

export function restoreLoginIdentifier(): void {
  const identifier = rememberedLoginIdentifier();
  if (page.username.value || !identifier) return;
  page.username.value = identifier;
  rememberLoginIdentifier(identifier);
}
