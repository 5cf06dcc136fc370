/*
 * Sends pictures through the decoding endpoint of a running test shop and checks which codes come
 * back and which pictures are refused. The tests share one shop, so a picture that upset its
 * threads would also show in the later ones.
 */
import { readFileSync } from 'node:fs';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type FrameDecodeReply, inquiryPaths } from '../../contract/inquiry';
import { startTestShop, type TestShop } from '../shop-under-test';

/** As a scanner sends it: two labels side by side, an EAN-13 and a UPC-A. */
const shelf = readFileSync(new URL('./shelf-under-test.jpg', import.meta.url));
let shop: TestShop;
beforeAll(async () => {
  shop = await startTestShop();
});
afterAll(() => shop.close());

async function decode(image: Buffer, username = 'demo') {
  const body = new FormData();
  body.set('image', new Blob([new Uint8Array(image)], { type: 'image/jpeg' }), 'frame.jpg');
  const person = await shop.signedIn(username);
  return person.post<FrameDecodeReply>(inquiryPaths.decodeFrame, body);
}

test('the server reads the codes in a device’s picture, also those of twelve digits', async () => {
  const { body } = await decode(shelf);
  expect(body.found).toBe(true);
  expect(body.detections.map(({ barcode }) => barcode)).toEqual(['7793017017545', '012345678905']);
});

/** The picture with another height and width in its frame header. */
function claiming(height: number, width: number): Buffer {
  const jpeg = Buffer.from(shelf);
  // After the marker FF C0 come two bytes of length and one of precision, so the height starts at
  // 5 and the width at 7.
  const frame = jpeg.indexOf(Buffer.from([0xff, 0xc0]));
  jpeg.writeUInt16BE(height, frame + 5);
  jpeg.writeUInt16BE(width, frame + 7);
  return jpeg;
}

// The second picture claims 4,225,000,000 pixels where 1,638,400 are allowed; the third has 200
// empty scan headers in place of its last two bytes.
test.each([
  ['is none', Buffer.from('no picture')],
  ['would fill the memory', claiming(65_000, 65_000)],
  ['is drawn in endless steps', Buffer.concat([shelf.subarray(0, -2), Buffer.alloc(800, 'ffda0002', 'hex')])],
])('a picture that %s is refused', async (_, image) => {
  expect(await decode(image)).toMatchObject({ status: 400, body: { field: 'image' } });
});

// A broken picture is an answer without codes, not an error, and must leave the threads able to
// work.
test('a picture that breaks off has no codes, and the next one is read', async () => {
  expect((await decode(shelf.subarray(0, 700))).body).toEqual({ found: false, detections: [] });
  expect((await decode(shelf)).body.found).toBe(true);
});

test('whoever has no products to look up has no codes read', async () => {
  expect((await decode(shelf, 'NUEVA')).status).toBe(404);
});
