import { expect, test } from 'vitest';
import { summaryOf } from './texts';

test.each([
  ['请求超时', '网络暂时断开'],
  ['Failed to fetch', '网络暂时断开'],
  // It speaks of a connection too, but the network is fine.
  ['连接门店电脑失败（502）', '电脑没有回应'],
  ['资料已经换了', '没有核对成'],
])('a check that ended with “%s” says what doesn’t answer', (error, reason) => {
  expect(summaryOf('failed', error).title).toBe(`${reason}，正在显示手机备份`);
});
