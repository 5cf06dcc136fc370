/** Other screens know a connection failure by "连接请求超时" and "连接请求失败". */
const timedOutText = '连接请求超时，请检查网络后重试';
const networkFailedText = '连接请求失败，请检查网络后重试';

/** Said once when the store's own database goes away; the page takes it back when a backup steps in. */
export const databaseLostText = '本店商品数据库刚刚断开，请检查数据库电脑';

const timedOut = /^(?:TimeoutError:\s*)?(?:signal timed out|The operation timed out)\.?$/i;
const networkFailed =
  /\b(?:(?:TypeError|NetworkError|Error):\s*)?(?:Failed to fetch|fetch failed|Load failed|NetworkError(?: when attempting to fetch resource)?\.?|Network request failed|A network error occurred\.?)(?=$|[\s。；;，,！!])/gi;

function field(value: unknown, name: string): unknown {
  return typeof value === 'object' && value !== null ? Reflect.get(value, name) : undefined;
}

function messageOf(value: unknown): string {
  return String(field(value, 'message') ?? value ?? '').trim();
}

/** The caller itself gave up: nothing to tell the user. */
export function isAbortError(error: unknown): boolean {
  return field(error, 'name') === 'AbortError';
}

/** Nothing was heard for so long that nobody waits any more. */
export function isTimeOut(error: unknown): boolean {
  return field(error, 'name') === 'TimeoutError';
}

/** What to tell the user, with the browser's own English network and time-out phrases in Chinese. */
export function connectionErrorText(value: unknown): string {
  const text = messageOf(value);
  if (isTimeOut(value) || timedOut.test(text)) return timedOutText;
  return text.replace(networkFailed, networkFailedText);
}

/** The same error, or a new one with a Chinese text when the browser's own would be shown. */
export function localizeConnectionError<T>(error: T): T | Error {
  if (isAbortError(error)) return error;
  const text = connectionErrorText(error);
  if (text === messageOf(error)) return error;
  const localized = new Error(text, { cause: error });
  localized.name = String(field(error, 'name') || 'ConnectionError');
  return localized;
}
