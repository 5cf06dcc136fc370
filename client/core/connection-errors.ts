const timedOutText = '连接请求超时，请检查网络后重试';
const networkFailedText = '连接请求失败，请检查网络后重试';

/** Said once when the store's own database goes away; the page takes it back when a backup steps in. */
export const databaseLostText = '本店商品数据库刚刚断开，请检查数据库电脑';

/** The page ended while it was sending. */
export const interruptedSend = '保存被中断';

const timedOut = /^(?:TimeoutError:\s*)?(?:signal timed out|The operation timed out)\.?$/i;
const browserPhrases =
  'Failed to fetch|fetch failed|Load failed|NetworkError(?: when attempting to fetch resource)?\\.?|Network request failed|A network error occurred\\.?';
const networkFailed = new RegExp(
  `\\b(?:(?:TypeError|NetworkError|Error):\\s*)?(?:${browserPhrases})(?=$|[\\s。；;，,！!])`,
  'gi',
);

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

const isNamedTimeOut = (error: unknown): boolean => field(error, 'name') === 'TimeoutError';

/** Nothing was heard for so long that nobody waits any more. Who says it in words of his own gives it the status. */
export function isTimeOut(error: unknown): boolean {
  return isNamedTimeOut(error) || field(error, 'status') === 408;
}

/** What to tell the user, with the browser's own English network and time-out phrases in Chinese. */
export function connectionErrorText(value: unknown): string {
  const text = messageOf(value);
  if (isNamedTimeOut(value) || timedOut.test(text)) return timedOutText;
  return text.replace(networkFailed, networkFailedText);
}

/** How those say it who have nothing but words: older hosts, the phone app, and failures that were kept as text. */
const wordsForSilence = new RegExp(
  [
    browserPhrases,
    'reply lost|connection.*(?:lost|reset|refused)|offline|timed?\\s*out',
    networkFailedText,
    timedOutText,
    '连接请求失败|网络连接|网络.{0,3}断|无法连接|(?:连接|读取|保存|请求)超时|暂时没回应|数据库主机.*离线',
    interruptedSend,
  ].join('|'),
  'i',
);

/** Nobody answered. What has a code says by it that it is something else, whatever its words are. */
export function isConnectionFailure(error: unknown): boolean {
  if (isAbortError(error)) return false;
  if (isTimeOut(error) || field(error, 'name') === 'NetworkError') return true;
  const code = field(error, 'code');
  const isNamed = typeof code === 'string' && code !== '';
  return !isNamed && wordsForSilence.test(messageOf(error));
}

const accessLostCode = 'ACCESS_LOST';

/** The access to the database is no longer what it was: nothing gets there before it is connected anew. */
export const accessLost = (message: string): Error => Object.assign(new Error(message), { code: accessLostCode });
export const isAccessLost = (error: unknown): boolean => field(error, 'code') === accessLostCode;

/** The same error, or a new one with a Chinese text when the browser's own would be shown. */
export function localizeConnectionError<T>(error: T): T | Error {
  if (isAbortError(error)) return error;
  const text = connectionErrorText(error);
  if (text === messageOf(error)) return error;
  const localized = new Error(text, { cause: error });
  localized.name = String(field(error, 'name') || 'ConnectionError');
  return localized;
}
