/*
 * Checks that failures to start the camera, from the browser or from the program's own checks, are
 * told in words the user can act on.
 */
import { expect, test } from 'vitest';
import { barcodeStartErrorMessage, insecurePage, unsupportedCamera } from './messages';

const failure = (name: string, message = 'Could not start video source') => ({ name, message });

// The name decides before the message: a NotReadableError that speaks of a timeout still means
// that another program has the camera.
test.each([
  [failure('NotAllowedError', 'Permission denied'), '允许柏砚使用摄像头'],
  [failure('NotFoundError'), '没有找到摄像头'],
  [failure('NotReadableError', 'Timeout starting video source'), '关掉那个程序'],
  [failure('TimeoutError', 'Camera timeout: request'), '超时'],
  [new Error('连接请求超时，请检查网络后重试'), '超时'],
  [new Error(insecurePage), '手机应用'],
  [new Error(unsupportedCamera), '手机应用'],
  [failure('NotSupportedError'), '手机应用'],
  [failure('TypeError'), '再点一次'],
  [undefined, '再点一次'],
])('%o is told in words that help: %s', (error, words) => {
  expect(barcodeStartErrorMessage(error)).toContain(words);
  // The browser's English text must not show through.
  expect(barcodeStartErrorMessage(error)).not.toMatch(/video|Error/);
});
