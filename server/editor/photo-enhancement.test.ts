/*
 * Tests the strengthening of photos, first on small JPEG files built by hand, then through the
 * server's routes. The same builder makes the input and the expected result, so files are compared
 * byte for byte.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { csrfCookie, headers } from '../../contract/core';
import type { PhotoEnhancement, ProductPhoto } from '../../contract/editor';
import { startTestShop, type TestShop } from '../shop-under-test';
import { strengthenPhoto } from './photo-strengthening';

let shop: TestShop;
beforeAll(async () => {
  shop = await startTestShop();
});
afterAll(() => shop.close());

/** A JPEG file up to its picture, with one table for light and one for colours in a single segment. */
function photoWith(light: number, colours: number): Buffer {
  // Each table is one byte and 64 values. The first byte's upper half is 0, for values of one
  // byte, and its lower half numbers the table. Two tables make 130 bytes, and with the two bytes
  // of the length itself the segment says 132.
  const tables = [0, ...Array<number>(64).fill(light), 1, ...Array<number>(64).fill(colours)];
  return Buffer.from([
    0xff,
    0xd8,
    0xff,
    0xe0,
    0,
    4,
    9,
    9,
    0xff,
    0xdb,
    0,
    132,
    ...tables,
    0xff,
    0xda,
    0,
    2,
    7,
    0xff,
    0xd9,
  ]);
}

test('a photo gets stronger tables, and nothing else of it changes', () => {
  // 20 times 1.15 is 23, and 10 times 1.15 is 11.5, rounded to 12.
  expect(strengthenPhoto(photoWith(20, 10))).toEqual(photoWith(23, 12));
  // 250 would become 287.5, so it stops at 255, the most that one byte holds.
  expect(strengthenPhoto(photoWith(250, 250))).toEqual(photoWith(255, 255));
  // The cut falls inside the first table, so the segment claims to be longer than the file.
  const cut = photoWith(20, 20).subarray(0, 60);
  expect(strengthenPhoto(cut)).toHaveLength(cut.length);
});

test('a photo is improved for who sent it, and for nobody else', async () => {
  const owner = await shop.signedIn();
  const { body: rows } = await owner.get<{ barcode: string }[]>('/api/catalog/products/recent?limit=1&offset=0');
  const product = `/api/pos-products/${rows[0]?.barcode}`;
  const { gid, resource } = (await owner.get<ProductPhoto>(`${product}/photo`)).body;
  const id = 'a'.repeat(32);
  const query = `gid=${gid}&resource=${resource}`;
  // The token from the cookie is repeated in a header, as the server expects of a request that
  // changes something.
  const send = (photo: Buffer) =>
    fetch(`${shop.url}${product}/photo-enhance?${query}&request_id=${id}`, {
      method: 'POST',
      headers: {
        'content-type': 'application/octet-stream',
        cookie: owner.cookie,
        [headers.csrf]: decodeURIComponent(owner.cookies.get(csrfCookie) ?? ''),
      },
      body: new Uint8Array(photo),
    });
  expect((await send(Buffer.from('hola'))).status).toBe(400);
  expect(await (await send(photoWith(20, 10))).json()).toMatchObject({ state: 'processing' });
  const asked = `${product}/photo-enhance/${id}?${query}`;
  const { body } = await owner.get<PhotoEnhancement>(asked);
  expect(body).toMatchObject({ state: 'completed' });
  expect(body.image).toBe(`data:image/jpeg;base64,${photoWith(23, 12).toString('base64')}`);
  // The other account asks with the very same address; the photo is kept under the sender's
  // account, so nothing is found.
  expect((await (await shop.signedIn('LINMEI')).get(asked)).status).toBe(404);
});
