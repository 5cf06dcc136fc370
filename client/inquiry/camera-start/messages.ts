import { isConnectionFailure } from '../../core/connection-errors';

/** Why the camera could not be started, as the user can mend it. The browser's own words tell him nothing. */

const messages: readonly [RegExp, string][] = [
  [
    /^(NotAllowedError|SecurityError)$/,
    '摄像头没有获得允许。请在手机或浏览器的设置里允许柏砚使用摄像头，再点一次扫码。',
  ],
  [/^(NotFoundError|OverconstrainedError)$/, '这台设备上没有找到摄像头。请输入条码，或用扫码枪扫。'],
  [/^(NotReadableError|AbortError)$/, '摄像头正被别的程序占用。请先关掉那个程序，再点一次扫码。'],
];
const tookTooLong = '打开摄像头超时了。请再点一次扫码；手机问起时请选“允许”。';
const cannotBeUsed = '在这个网页里不能用摄像头。请用柏砚手机应用扫码，或用 https 开头的网址打开柏砚。';
const failed = '扫码没有打开，请再点一次。还是不行的话，请关掉柏砚再重新打开。';

export const insecurePage = '摄像头只能在 HTTPS 网页里使用';
export const unsupportedCamera = '这个浏览器不支持摄像头';

/** Not every failure of a camera is an `Error`. */
export function errorText(error: unknown, field: 'name' | 'message'): string {
  return String(Reflect.get(Object(error), field) ?? '');
}

export function barcodeStartErrorMessage(error: unknown): string {
  const [name, message] = [errorText(error, 'name'), errorText(error, 'message')];
  const known = messages.find(([names]) => names.test(name));
  if (known) return known[1];
  if (isConnectionFailure(error)) return tookTooLong;
  const isUnable = [insecurePage, unsupportedCamera].includes(message) || name === 'NotSupportedError';
  return isUnable ? cannotBeUsed : failed;
}
