import { readText, writeText } from '../storage';

const LAST_LOGIN_IDENTIFIER = 'lumatraLastLoginIdentifier';

export function isIdentifier(text: string): boolean {
  return text.length >= 1 && text.length <= 64 && !/[\r\n<>]/.test(text);
}

/** The name or number with which somebody signed in here last: the sign-in page has it ready. */
export const lastLoginIdentifier = (): string => readText(LAST_LOGIN_IDENTIFIER).trim();

export function rememberLoginIdentifier(identifier: string): void {
  const text = identifier.trim();
  if (isIdentifier(text)) writeText(LAST_LOGIN_IDENTIFIER, text);
}
