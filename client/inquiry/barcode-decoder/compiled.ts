import { prepareZXingModule, readBarcodes } from 'zxing-wasm/reader';
import type { BarcodeDecoderDiagnostics, BarcodeDetection, LocalBarcodeDecoder } from '../barcode-reading/services';
import { detectionOf, engineFormats, fewestLines } from './compiled-results';

/** Where the build has put the engine itself. */
declare const __BARCODE_ENGINE__: string;

const found: BarcodeDecoderDiagnostics = {
  engine: 'compiled',
  ready: false,
  calls: 0,
  lastMs: 0,
  rejected: 0,
  lastFoundAt: 0,
};
let diagnostics = found;
let preparation: Promise<unknown> | undefined;

/** Prepared once; after a failure the next call tries again. */
function ready(): Promise<unknown> {
  preparation ??= prepare().catch((error: Error) => {
    preparation = undefined;
    diagnostics = { ...diagnostics, error: error.message };
    throw error;
  });
  return preparation;
}

async function prepare(): Promise<unknown> {
  const file = await fetch(__BARCODE_ENGINE__).catch(() => null);
  if (!file?.ok) throw new Error('本机扫码识别器加载失败，请重启柏砚后重试');
  const engine = await prepareZXingModule({
    overrides: {
      wasmBinary: await file.arrayBuffer(),
      // Whatever it should look for, it must not ask a stranger's server.
      locateFile: (name) => (name.endsWith('.wasm') ? __BARCODE_ENGINE__ : `/${name}`),
    },
    fireImmediately: true,
  });
  const { error: _, ...others } = diagnostics;
  diagnostics = { ...others, ready: true };
  return engine;
}

const decode: LocalBarcodeDecoder['decode'] = async (picture, names, options = {}) => {
  const pixels = picture.getContext('2d')?.getImageData(0, 0, picture.width, picture.height);
  const formats = engineFormats(names);
  await ready();
  if (!pixels) return [];
  const begin = performance.now();
  const results = await readBarcodes(pixels, {
    formats,
    minLineCount: fewestLines,
    tryHarder: true,
    tryRotate: true,
    tryInvert: true,
    textMode: 'Plain',
    returnErrors: false,
    maxNumberOfSymbols: 32,
  });
  const detections = results.flatMap((result): BarcodeDetection | [] => detectionOf(result, formats, options) ?? []);
  const now = performance.now();
  diagnostics = {
    ...diagnostics,
    calls: diagnostics.calls + 1,
    lastMs: Math.round((now - begin) * 10) / 10,
    rejected: diagnostics.rejected + results.length - detections.length,
    lastFoundAt: detections.length > 0 ? now : diagnostics.lastFoundAt,
  };
  return detections;
};

window.VarnoLocalBarcodeDecoder = {
  engine: found.engine,
  ready,
  diagnostics: () => ({ ...diagnostics }),
  decode,
};
// The camera needs a moment to start, and so does the engine. Who reads first hears of a failure.
ready().catch(() => {});
