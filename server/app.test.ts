/*
 * Checks how the whole server words its refusals, over real requests to a test shop. Malformed
 * questions must end in a 400 with a sentence, not in a failure of the server, and the form of an
 * answer must follow the `accept` header.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { corePaths } from '../contract/core';
import { databasePaths } from '../contract/database';
import { type RawRequest, sendRaw } from './request-under-test';
import { startTestShop, type TestShop, type Visitor } from './shop-under-test';

let shop: TestShop;
let owner: Visitor;
beforeAll(async () => {
  shop = await startTestShop({ demoProducts: 0 });
  owner = await shop.signedIn();
});
afterAll(() => shop.close());

/**
 * The brackets balance, so this is valid JSON; its 9000 levels are what has to be refused.
 */
const nested = `{"request_id":"deep","barcode":"779","name":${'['.repeat(9000)}${']'.repeat(9000)}}`;

test.each<[string, string, RawRequest]>([
  ['lists within lists', '/api/pos-products', { method: 'POST', body: nested }],
  ['a question for two databases', `${databasePaths.networkInfo}?resource_id=a&resource_id=b`, {}],
  [
    'a code for two databases',
    `${databasePaths.pairingCodes}?resource_id=a&resource_id=b`,
    { method: 'POST', body: {} },
  ],
])('%s is the mistake of whoever asks', async (_title, path, request) => {
  const { status, body } = await sendRaw(shop.url, path, { ...request, as: owner });
  expect([status, JSON.parse(body)]).toEqual([400, expect.objectContaining({ detail: expect.any(String) })]);
});

test('who opens an address himself reads plain words, and a program a record', async () => {
  const sentence = '登录已过期，请重新登录。';
  expect((await shop.stranger().get(corePaths.me)).body).toMatchObject({ detail: { message: sentence } });
  const browser = { accept: 'text/html,application/xhtml+xml,*/*;q=0.8' };
  expect((await shop.stranger().get(corePaths.me, browser)).body).toBe(sentence);
  // `%ff` can't be decoded as UTF-8, so no route is looked for and the answer comes by way of
  // `frameworkErrors`.
  expect((await shop.stranger().get('/%ff', browser)).body).toBe('请求内容的格式不正确。');
});
