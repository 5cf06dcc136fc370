/*
 * Runs the compiled and the script decoder on the same drawn pictures and expects the same codes
 * from both. The pictures come from pictureOf, which draws the bars itself and then tilts, blurs,
 * darkens or mirrors them. Further cases cover several codes in one picture, corner points, the
 * counters and unknown formats.
 */
import { expect, test } from 'vitest';
import type { LocalBarcodeDecoder } from '../barcode-reading/services';
import { type Circumstances, type DrawnCode, pictureOf } from './drawn-codes-under-test';

const formats = ['ean_13', 'ean_8', 'upc_a', 'upc_e', 'code_128'];
const yerba: DrawnCode = { format: 'ean_13', code: '7793017017545' };
const polenta: DrawnCode = { format: 'ean_13', code: '7793029041132' };

/** Each publishes itself under the same name: a page reads with the one that came last. */
async function published(decoder: Promise<unknown>): Promise<LocalBarcodeDecoder> {
  // The import runs the module, which sets the global; it can only be read after that has
  // finished.
  await decoder;
  if (!window.VarnoLocalBarcodeDecoder) throw new Error('Nothing was published.');
  return window.VarnoLocalBarcodeDecoder;
}
/**
 * The two imports must run one after the other, with the first decoder taken before the second
 * replaces it in the global.
 */
const compiled = await published(import('./compiled'));
const script = await published(import('./script'));

const codesIn = async (decoder: LocalBarcodeDecoder, codes: DrawnCode[], seen?: Circumstances): Promise<unknown[]> =>
  (await decoder.decode(pictureOf(codes, seen), formats)).map(({ rawValue }) => rawValue);

// The circumstances change the finished picture: a light of 0.2, for instance, brings the label's
// white from 255 down to about 51. A tilt turns the label about its own middle.
test.each<[string, DrawnCode, Circumstances?]>([
  ['EAN-13', yerba],
  ['EAN-8', { format: 'ean_8', code: '96385074' }],
  ['UPC-A', { format: 'upc_a', code: '012345678905' }],
  ['Code 128', { format: 'code_128', code: '20260912' }],
  ['a label held askew', yerba, { tilt: 10 }],
  ['a label upside down', yerba, { tilt: 180 }],
  ['a blurred picture', yerba, { blur: 1 }],
  ['poor light', yerba, { light: 0.2 }],
  ['a mirrored picture', yerba, { isMirrored: true }],
  ['all of it at once', yerba, { tilt: 6, blur: 1, light: 0.4, isMirrored: true }],
])('both decoders read %s', async (_, code, seen) => {
  expect(await codesIn(compiled, [code], seen)).toEqual([code.code]);
  expect(await codesIn(script, [code], seen)).toEqual([code.code]);
});

test('both decoders see that two products are in the picture', async () => {
  // The order counts here too: the codes are expected from left to right, as they were drawn.
  expect(await codesIn(compiled, [yerba, polenta])).toEqual([yerba.code, polenta.code]);
  expect(await codesIn(script, [yerba, polenta])).toEqual([yerba.code, polenta.code]);
});

test('the phone tells where each code stands', async () => {
  const found = await compiled.decode(pictureOf([yerba, polenta]), formats, { geometry: true, includeFormat: true });
  expect(found.map(({ rawValue, format }) => [rawValue, format])).toEqual([
    [yerba.code, 'EAN13'],
    [polenta.code, 'EAN13'],
  ]);
  const [first, second] = found.map(({ cornerPoints }) => cornerPoints?.map(({ x }) => x) ?? []);
  // Each label has its own stretch of 560 pixels, so the rightmost corner of the first must lie
  // left of the leftmost corner of the second.
  expect(Math.max(...(first ?? []))).toBeLessThan(Math.min(...(second ?? [])));
});

test('an empty shelf has no codes, and only a find counts as one', async () => {
  // Earlier tests have already used this decoder, so the counters are compared with their state
  // just before, not with zero.
  const before = compiled.diagnostics();
  expect(await codesIn(compiled, [])).toEqual([]);
  expect(await codesIn(script, [])).toEqual([]);
  // The call without a find raises calls by one but leaves lastFoundAt as it was.
  expect(compiled.diagnostics()).toMatchObject({
    ready: true,
    calls: before.calls + 1,
    lastFoundAt: before.lastFoundAt,
  });
});

test('a format that doesn’t exist fails on the phone and means all of them elsewhere', async () => {
  const picture = pictureOf([yerba]);
  // The compiled decoder looks up the names before it reads anything, and as decode is async the
  // error arrives as a rejection.
  await expect(compiled.decode(picture, ['ean_14'])).rejects.toThrow('ean_14');
  // The script decoder still finds the EAN-13 code, although the one format asked for is unknown.
  expect(await script.decode(picture, ['ean_14'])).toEqual([{ rawValue: yerba.code }]);
});
