/*
 * Checks how sizes and device paths are put into words, mostly at the limits between two answers.
 */
import { expect, test } from 'vitest';
import { storagePathLabel } from './path-names';
import { formatStorageBytes } from './sizes';

// One byte below 1 MB still counts in KB and rounds up to 1.024,00.
test.each([
  [undefined, '0 B'],
  ['nada', '0 B'],
  [1023, '1023 B'],
  [1024, '1,00 KB'],
  [1_048_575, '1.024,00 KB'],
  [1_048_576, '1,00 MB'],
  [1_073_741_824, '1,00 GB'],
])('%s bytes are %s', (bytes, text) => {
  expect(formatStorageBytes(bytes)).toBe(text);
});

// A path can fit several rules; the first one wins, so IndexedDB beats cache.
test.each([
  ['files\\Crashpad\\Cache\\report', '异常记录'],
  ['app_webview/Profile 2', '网页资料 2'],
  ['APP_WEBVIEW/Default', '网页资料'],
  ['app_webview/Default/IndexedDB/cache', '网页本地数据库'],
  ['app_webview/Default/Local Storage', '网页设置'],
  ['app_webview/Default/Service Worker/CacheStorage', '离线程序'],
  ['app_webview/Default/GPUCache/data_1', '画面加速文件'],
  ['webview/f_00001a', '网页临时缓存文件'],
  ['webview/data_x', '其他应用资料'],
])('%s is %s', (path, title) => {
  expect(storagePathLabel(path).title).toBe(title);
});
