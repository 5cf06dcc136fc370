/*
 * Checks how raw engine results become detections, without running the engine. A sound EAN-13
 * result serves as the base, and each case replaces just the parts it is about.
 */
import { expect, test } from 'vitest';
import type { ReadResult } from 'zxing-wasm/reader';
import type { BarcodeReadOptions } from '../barcode-reading/services';
import { detectionOf, engineFormats } from './compiled-results';

const corner = { x: 1, y: 2 };
const read = {
  isValid: true,
  error: '',
  format: 'EAN13',
  text: '7793017017545',
  extra: '',
  lineCount: 40,
  position: { topLeft: corner, topRight: corner, bottomRight: corner, bottomLeft: corner },
};
/**
 * The formats asked for pass through engineFormats as they do in the decoder, since they decide
 * which form of the code is returned.
 */
const taken = (result: Partial<ReadResult>, asked: string[], options: BarcodeReadOptions = {}) =>
  detectionOf({ ...read, ...result } as ReadResult, engineFormats(asked), options);

// The same text 0012345678905 loses its first zero only if upc_a was asked for. Three lines fall
// short of fewestLines, which is 4, while a QR code passes with 0 because the limit holds for
// linear formats alone. For UPC-E the eight digits come from the extra JSON, not from text.
test.each<[string, Partial<ReadResult>, string[], string | undefined]>([
  ['the digits', {}, ['ean_13'], '7793017017545'],
  ['a twelve-digit code without the zero before it', { text: '0012345678905' }, ['ean_13', 'upc_a'], '012345678905'],
  ['thirteen digits where nobody asked for twelve', { text: '0012345678905' }, ['ean_13'], '0012345678905'],
  [
    'the eight digits that are printed',
    { format: 'UPCE', text: '0042100005264', extra: '{"UPCE":"04252614"}' },
    ['upc_a', 'upc_e'],
    '04252614',
  ],
  ['nothing that three lines agree on', { lineCount: 3 }, ['ean_13'], undefined],
  ['a QR code, which has no lines', { format: 'QRCode', text: '77', lineCount: 0 }, ['qr_code'], '77'],
  ['nothing that has an error', { error: 'ChecksumError' }, ['ean_13'], undefined],
])('counts %s', (_, result, asked, code) => {
  expect(taken(result, asked)?.rawValue).toBe(code);
});

test('a place that isn’t whole tells of no code', () => {
  // One corner that isn't finite is enough to drop the result, but only if geometry is wanted;
  // otherwise the corners are not looked at.
  const position = { ...read.position, topLeft: { x: Number.NaN, y: 0 } };
  expect(taken({ position }, ['ean_13'], { geometry: true })).toBeNull();
  expect(taken({ position }, ['ean_13'])).toEqual({ rawValue: read.text });
});

test('formats are named once, and only those that exist', () => {
  // Names are trimmed and put in lower case before the lookup, so both spellings of EAN-13 become
  // one entry.
  expect(engineFormats([' EAN_13', 'ean_13', 'itf'])).toEqual(['EAN13', 'ITF']);
  expect(() => engineFormats(['ean_14'])).toThrow('ean_14');
});
