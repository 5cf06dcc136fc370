import {
  BarcodeFormat,
  BinaryBitmap,
  type BitArray,
  ChecksumException,
  DecodeHintType,
  FormatException,
  HTMLCanvasElementLuminanceSource,
  HybridBinarizer,
  MultiFormatReader,
  NotFoundException,
  type Result,
} from '@zxing/library/es2015/index.js';
import type { BarcodeDetection, BarcodeReadOptions, LocalBarcodeDecoder } from '../barcode-reading/services';

const engine = 'script';
/** What the library throws when there is no code in the picture, or none that is whole. */
const nothingRead = [NotFoundException, ChecksumException, FormatException];
let reader = new MultiFormatReader();
/** What the reader was made for; "*" stands for every format. */
let readerFormats: string | undefined;

/** The rows of a picture as the readers of bars like them. */
class LabelRows extends HybridBinarizer {
  /** From where to where nothing is to be read. */
  covered: readonly [number, number] = [0, 0];

  override getBlackRow(y: number, row: BitArray): BitArray {
    const dark = super.getBlackRow(y, row);
    const lighten = (at: number): void => {
      if (dark.get(at)) dark.flip(at);
    };
    // The reader of Code 128 takes the first dark spot for the first bar: what surrounds a label must be light. The
    // outermost two are never dark.
    for (let at = 1; dark.get(at); at += 1) lighten(at);
    for (let at = dark.getSize() - 2; dark.get(at); at -= 1) lighten(at);
    const [from, to] = this.covered;
    for (let at = from; at < to; at += 1) lighten(at);
    return dark;
  }
}

function readerFor(names: readonly string[]): MultiFormatReader {
  const formats = names.map(
    (name) => Reflect.get(BarcodeFormat, name.trim().toUpperCase()) as BarcodeFormat | undefined,
  );
  const known = [...new Set(formats)].filter((format) => format !== undefined).sort((a, b) => a - b);
  const wanted = formats.length === 0 || formats.includes(undefined) ? '*' : known.join();
  if (wanted !== readerFormats) {
    reader = new MultiFormatReader();
    reader.setHints(wanted === '*' ? null : new Map([[DecodeHintType.POSSIBLE_FORMATS, known]]));
    readerFormats = wanted;
  }
  return reader;
}

function detectionOf(result: Result, { geometry, includeFormat }: BarcodeReadOptions): BarcodeDetection {
  const points = result.getResultPoints() ?? [];
  return {
    rawValue: result.getText(),
    ...(includeFormat ? { format: BarcodeFormat[result.getBarcodeFormat()] } : {}),
    ...(geometry ? { cornerPoints: points.map((point) => ({ x: point.getX(), y: point.getY() })) } : {}),
  };
}

function readOne(reader: MultiFormatReader, rows: LabelRows): Result | null {
  try {
    return reader.decodeWithState(new BinaryBitmap(rows));
  } catch (error) {
    if (nothingRead.some((kind) => error instanceof kind)) return null;
    throw error;
  }
}

/** A reader stops at the first code; but with two products in the picture nobody knows which one is meant. */
function readBesides(found: Result, reader: MultiFormatReader, rows: LabelRows): Result | null {
  const places = (found.getResultPoints() ?? []).map((point) => Math.round(point.getX()));
  rows.covered = [Math.max(0, Math.min(...places)), Math.max(...places)];
  const other = readOne(reader, rows);
  return other?.getText() === found.getText() ? null : other;
}

const decode: LocalBarcodeDecoder['decode'] = (picture, formats, options = {}) => {
  const rows = new LabelRows(new HTMLCanvasElementLuminanceSource(picture));
  const reader = readerFor(formats);
  const found = readOne(reader, rows);
  if (!found) return [];
  const other = readBesides(found, reader, rows);
  return [found, ...(other ? [other] : [])].map((result) => detectionOf(result, options));
};

window.VarnoLocalBarcodeDecoder = {
  engine,
  ready: async () => {},
  diagnostics: () => ({ engine, ready: false, calls: 0, lastMs: 0, rejected: 0, lastFoundAt: 0 }),
  decode,
};
