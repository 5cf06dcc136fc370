/*
 * Receives JPEG bytes as messages in a worker thread and posts back the valid barcodes found in
 * each. The engine is set up once, at loading, before the listener can hand the first picture to
 * `codesIn`.
 */
import { readFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { parentPort } from 'node:worker_threads';
import { prepareZXingModule, type ReadInputBarcodeFormat, readBarcodes } from 'zxing-wasm/reader';
import type { FrameDecodeReply } from '../../contract/inquiry';

const engine = createRequire(import.meta.url).resolve('zxing-wasm/reader/zxing_reader.wasm');
// The copy gives a buffer of exactly the file's bytes; a Buffer may be a view into a larger one.
prepareZXingModule({ overrides: { wasmBinary: new Uint8Array(readFileSync(engine)).buffer } });

const formats: ReadInputBarcodeFormat[] = ['EAN13', 'EAN8', 'UPCA', 'UPCE', 'Code128', 'Code39', 'ITF', 'QRCode'];

async function codesIn(jpeg: Uint8Array): Promise<FrameDecodeReply['detections']> {
  const results = await readBarcodes(jpeg, { formats, minLineCount: 4, textMode: 'Plain' });
  // A picture that can't be read is a result without a code.
  const codes = results.filter(({ isValid }) => isValid);
  return codes.map(({ text, format }) => ({
    // Codes of twelve digits are told as thirteen.
    barcode: format === 'EAN13' && text.startsWith('0') ? text.slice(1) : text,
    format,
  }));
}

parentPort?.on('message', async (jpeg: Uint8Array) => parentPort?.postMessage(await codesIn(jpeg)));
