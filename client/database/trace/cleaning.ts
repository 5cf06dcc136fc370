import { isDetectionCode } from './detection-codes';
import type { TraceError } from './services';

/**
 * Connection records are shown, copied and sent to whoever helps the shop, so no address, token or password may enter
 * them. Every text passes one of these rules first.
 */
const hidden = { address: '已隐藏地址', token: '已隐藏令牌', secret: '已隐藏敏感信息' };
const markers = /已隐藏(?:地址|令牌|敏感信息)/g;

// The marker for a token holds one of these words itself; it must not count as an assignment when cleaned again.
const secretWord =
  '(?:密码|授权码|(?<!已隐藏)令牌|password|passwd|pwd|token|authorization|pairing_code|access_code|auth_code)';
const bareValue = '[^\\s,;，；]+';
const quotedValue = `"(?:\\\\.|[^"\\\\])*(?:"|$)|'(?:\\\\.|[^'\\\\])*(?:'|$)`;

const bearerToken = /\bBearer\s+[^\s"',;，；]+/gi;
const assignedSecret = new RegExp(`["']?${secretWord}["']?\\s*[:：=]\\s*(?:${quotedValue}|${bareValue})`, 'gi');
const spokenSecret = new RegExp(`${secretWord}\\s+${bareValue}`, 'gi');
const address = /(?:\b(?:https?|wss?|ftp):\/\/|\bwww\.)[^\s，。；、！？（）]+/gi;
const labelAddress = /https?:\/\/[^\s)]*/gi;
// biome-ignore lint/suspicious/noControlCharactersInRegex: they are what is removed
const controlCharacters = /[\u0000-\u001f\u007f]/g;

function textOf(value: unknown): string {
  return value === null || value === undefined ? '' : String(value);
}

/** The token goes first: what follows the word in front of it would otherwise be left. */
function hideSecrets(text: string): string {
  return text.replace(bearerToken, hidden.token).replace(assignedSecret, hidden.secret);
}

/** For names and addresses that belong in a record. */
export function cleanShort(value: unknown, limit = 96): string {
  return textOf(value).replace(controlCharacters, '').trim().slice(0, limit);
}

export function cleanLabel(value: unknown): string {
  return hideSecrets(textOf(value)).replace(labelAddress, hidden.address).slice(0, 180);
}

export function cleanText(value: unknown, limit = 120): string {
  return hideSecrets(textOf(value).replace(controlCharacters, ' '))
    .replace(address, hidden.address)
    .replace(spokenSecret, hidden.secret)
    .trim()
    .slice(0, limit);
}

/** Any Chinese of the text's own, beside the markers. */
export function hasChinese(text: string): boolean {
  return /[\u3400-\u9fff]/.test(text.replace(markers, ''));
}

const keptNames = new Set(['AbortError', 'TimeoutError', 'TypeError', 'SyntaxError']);

/** Whatever was thrown, as far as a record may hold it. */
export function traceError(error: unknown): TraceError {
  const isRecord = typeof error === 'object' && error !== null;
  const field = (name: string): unknown => (isRecord ? Reflect.get(error, name) : undefined);
  const result: TraceError = { message: cleanText(isRecord ? field('message') : error, 300) };
  const name = field('name');
  if (typeof name === 'string' && keptNames.has(name)) result.name = name;
  const status = field('status');
  if (typeof status === 'number' && Number.isInteger(status) && status >= 100 && status <= 599) result.status = status;
  const code = field('code');
  if (isDetectionCode(code)) result.code = code;
  return result;
}
