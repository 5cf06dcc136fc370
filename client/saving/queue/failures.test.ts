/*
 * Checks how failed sends are sorted and which stored requests may be sent again. The first table
 * runs each error through definite and transient together; the second builds a small job around
 * each request and asks replayable.
 */
import { expect, test } from 'vitest';
import { definite, rejected, replayable, transient } from './failures';
import type { ProductSaveJob, SaveProgress } from './job';

// Rows whose signs disagree settle the order of the rules: status 422 outweighs the text 'Failed
// to fetch', a 409 isn't tried again even when marked retryable, and retryable: false outweighs a
// connection message.
test.each([
  { error: { status: 422, message: 'Failed to fetch' }, isDefinite: true, isTransient: false },
  { error: { status: 503, saveState: rejected }, isDefinite: true, isTransient: false },
  { error: { status: 409, message: '连接超时', retryable: true }, isDefinite: false, isTransient: false },
  { error: { status: 503, message: '' }, isDefinite: false, isTransient: true },
  { error: { message: 'TypeError: NetworkError when attempting to fetch' }, isDefinite: false, isTransient: true },
  { error: { message: 'connection was reset' }, isDefinite: false, isTransient: true },
  { error: { message: '数据库主机现在离线' }, isDefinite: false, isTransient: true },
  { error: { message: 'Failed to fetch', retryable: false }, isDefinite: false, isTransient: false },
  { error: { name: 'TimeoutError', message: '' }, isDefinite: false, isTransient: true },
  { error: { message: '电脑未确认原商品身份' }, isDefinite: false, isTransient: false },
  { error: undefined, isDefinite: false, isTransient: false },
])('$error is refused for good: $isDefinite, worth another try: $isTransient', ({ error, isDefinite, isTransient }) => {
  expect([definite(error), transient(error)]).toEqual([isDefinite, isTransient]);
});

/**
 * The encoded slash keeps the barcode within one path segment. A plain one would make '/1' look
 * like a part of product 779.
 */
const product = '/api/pos-products/779%2F1';
/**
 * Version 0 is a named version too: replayable has to compare it with undefined, not test it for
 * truth.
 */
const version = { gid: 5, resource: '7', version: 0 };

// The first creation sends its barcode as the number 779 while the job holds '779', so both must
// be compared as text.
test.each<[string, boolean, string, string, object, SaveProgress?]>([
  ['a creation', true, 'POST', '/api/pos-products', { barcode: 779 }],
  ['a creation of another barcode', false, 'POST', '/api/pos-products', { barcode: '780' }],
  ['an edit that names its version', true, 'PATCH', product, { expected_updated_at: 'v1' }],
  ['an edit without a version', false, 'PATCH', product, { expected_updated_at: null }],
  ['a combined save that names its version', true, 'POST', `${product}/editor-save?scope=inventory`, version],
  ['a combined save without a version', false, 'POST', `${product}/editor-save`, { gid: 5, resource: '7' }],
  ['a write to something else', false, 'POST', `${product}/photo`, version],
  ['what is left of a stored product', true, 'POST', `${product}/photo`, {}, { base_confirmed: true }],
  ['a request under another id', false, 'PATCH', product, { expected_updated_at: 'v1', request_id: 'b' }],
])('%s may be sent again: %s', (_what, expected, method, url, body, progress = {}) => {
  // The row's fields come last, so the final row turns request_id 'a' into 'b' and is refused
  // although it names its version.
  const request = { url, method, body: { request_id: 'a', ...body } } as ProductSaveJob['request'];
  const mode = url === '/api/pos-products' ? 'create' : 'edit';
  expect(replayable({ id: 'a', mode, barcode: '779', request, progress })).toBe(expected);
});
