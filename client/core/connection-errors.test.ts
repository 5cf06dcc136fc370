/*
 * Checks how connection failures are recognised and put into Chinese, and how a cookie is read.
 * The first group covers the wording and what becomes of the error object, the second the yes or
 * no of isConnectionFailure, which also has to recognise the texts that the first produces.
 */
import { describe, expect, it } from 'vitest';
import { connectionErrorText, isAbortError, isConnectionFailure, localizeConnectionError } from './connection-errors';
import { cookieValue } from './sessions/cookie-value';

const network = connectionErrorText('Failed to fetch');
const timeOut = connectionErrorText('signal timed out');

describe('connection errors', () => {
  // The tables compare with texts from the function itself; these fixed words tie them down.
  it('names the two failures with the words by which other screens know them', () => {
    expect(network).toContain('连接请求失败');
    expect(timeOut).toContain('连接请求超时');
  });

  it.each([
    ['TypeError: Failed to fetch', network],
    ['读取失败：TypeError: Failed to fetch。', `读取失败：${network}。`],
    ['load failed, 已重试 2 次', `${network}, 已重试 2 次`],
    ['NetworkError when attempting to fetch resource.', network],
    ['Failed to fetchers', 'Failed to fetchers'],
    ['该商品已被删除', '该商品已被删除'],
    ['TimeoutError:  The operation timed out.', timeOut],
    ['signal timed out while reading', 'signal timed out while reading'],
    [new DOMException('', 'TimeoutError'), timeOut],
  ])('tells %s in Chinese', (error, text) => {
    // Only the known phrase is replaced and the text around it stays. A longer word such as
    // "fetchers" doesn't match.
    expect(connectionErrorText(error)).toBe(text);
  });

  it('keeps errors that need no other words, above all an abort', () => {
    const abort = new DOMException('Failed to fetch', 'AbortError');
    const refusal = new Error('没有权限');
    // toBe asks for the very same object. The abort carries a message that would otherwise be
    // reworded.
    expect(localizeConnectionError(abort)).toBe(abort);
    expect(isAbortError(abort)).toBe(true);
    expect(localizeConnectionError(refusal)).toBe(refusal);
  });

  it('keeps the cause and the name of an error that it words anew', () => {
    const cause = new TypeError('Failed to fetch');
    expect(localizeConnectionError(cause)).toMatchObject({ message: network, name: 'TypeError', cause });
  });
});

describe('nobody answered', () => {
  it.each([
    [new TypeError('Failed to fetch'), true],
    [new DOMException('', 'TimeoutError'), true],
    [Object.assign(new Error('随便怎么写'), { name: 'NetworkError' }), true],
    [new Error(network), true],
    [{ message: timeOut }, true],
    ['数据库主机当前离线', true],
    [new DOMException('Failed to fetch', 'AbortError'), false],
    [new Error('请先连接打印机'), false],
    [Object.assign(new Error('网络连接已断开'), { code: 'VERSION_CONFLICT' }), false],
    [null, false],
  ])('%#: a failure says so itself, or in words when it has nothing else', (error, isSo) => {
    // AbortError and the code VERSION_CONFLICT outweigh a message that sounds like a lost
    // connection.
    expect(isConnectionFailure(error)).toBe(isSo);
  });
});

describe('cookieValue', () => {
  it.each([
    ['tarvel_csrf', 'a=1; tarvel_csrf=x%20y=; b=2', 'x y='],
    ['tarvel_csrf', 'old_tarvel_csrf=1', ''],
    ['tarvel_csrf', 'tarvel_csrf=100%', '100%'],
  ])('reads %s from %s', (name, cookies, value) => {
    // The name must match whole, a value may contain "=", and a broken escape such as "100%" comes
    // back as it stands.
    expect(cookieValue(name, cookies)).toBe(value);
  });
});
