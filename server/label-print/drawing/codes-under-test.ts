/*
 * Reads the barcodes in a picture with ZXing, so that tests can check labels by what a scanner
 * finds.
 */
import { readFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { prepareZXingModule, type ReadResult, readBarcodes } from 'zxing-wasm/reader';

/**
 * Taken from the installed package, as zxing-wasm would otherwise fetch it over the network.
 */
const engine = createRequire(import.meta.url).resolve('zxing-wasm/reader/zxing_reader.wasm');
prepareZXingModule({ overrides: { wasmBinary: new Uint8Array(readFileSync(engine)).buffer } });

/** What the shop's scanner reads on a piece of paper. */
export const codesOn = (picture: Uint8Array | null | undefined): Promise<ReadResult[]> =>
  readBarcodes(new Uint8Array(picture ?? []), { maxNumberOfSymbols: 255 });
