import { readFileSync } from 'node:fs';
import { inflateSync } from 'node:zlib';
import slices from '@fontsource/noto-sans-sc/unicode.json' with { type: 'json' };
import { GlobalFonts } from '@napi-rs/canvas';
import { chineseFile, type FontWeight, sliceFile } from './font-files';

/**
 * The font of the labels has the seven thousand most usual Chinese characters. Names have others now and then, and a shop's
 * computer may have no Chinese font at all: these come from slices that are opened when they are needed.
 */
let usual: ReadonlySet<number> | undefined;
let sliceOf: ReadonlyMap<number, string> | undefined;
const opened = new Set<string>();

/** Families for what the labels' font lacks, as they follow in a font description. */
export function furtherFonts(text: string, isBold: boolean): string {
  if (!/[^\u0020-\u00ff]/.test(text)) return '';
  usual ??= charactersIn(readFileSync(chineseFile('400', 'woff')));
  const rare = [...text].flatMap((character) => character.codePointAt(0) ?? []).filter((code) => !usual?.has(code));
  if (rare.length === 0) return '';
  sliceOf ??= readSlices();
  const needed = new Set(rare.flatMap((code) => sliceOf?.get(code) ?? []));
  return [...needed].map((slice) => `"${openSlice(slice, isBold ? '700' : '400')}"`).join(', ');
}

function openSlice(slice: string, weight: FontWeight): string {
  const family = `varno_label_slice_${slice}`;
  if (!opened.has(family + weight)) GlobalFonts.registerFromPath(sliceFile(slice, weight), family, { weight });
  opened.add(family + weight);
  return family;
}

/** By character; they are listed as "U+4E00-4E05,U+4E10". */
function readSlices(): Map<number, string> {
  const found = new Map<number, string>();
  for (const [name, ranges] of Object.entries(slices)) {
    for (const [, first = '', last = first] of ranges.matchAll(/U\+([0-9a-f]+)(?:-([0-9a-f]+))?/gi)) {
      for (let code = Number.parseInt(first, 16); code <= Number.parseInt(last, 16); code += 1)
        found.set(code, name.replaceAll(/[[\]]/g, ''));
    }
  }
  return found;
}

/** Reads a font's own table of characters: a list of their last ones, and after it one of their first. */
function charactersIn(font: Buffer): Set<number> {
  const table = readTable(font, 'cmap');
  const found = new Set<number>();
  for (let entry = 0; entry < table.readUInt16BE(2); entry += 1) {
    const at = table.readUInt32BE(8 + entry * 8);
    const isOfRanges = table.readUInt16BE(at) === 4;
    const lengthOfList = table.readUInt16BE(at + 6);
    for (let range = 0; isOfRanges && range < lengthOfList; range += 2) {
      const last = table.readUInt16BE(at + 14 + range);
      const first = table.readUInt16BE(at + 16 + lengthOfList + range);
      for (let code = first; code <= last; code += 1) found.add(code);
    }
  }
  return found;
}

/** Of a WOFF file, where each table is compressed by itself. */
function readTable(font: Buffer, name: string): Buffer {
  for (let at = 44; at < 44 + font.readUInt16BE(12) * 20; at += 20) {
    if (font.toString('latin1', at, at + 4) !== name) continue;
    const [start, length, whole] = [4, 8, 12].map((member) => font.readUInt32BE(at + member)) as [
      number,
      number,
      number,
    ];
    const bytes = font.subarray(start, start + length);
    return length < whole ? inflateSync(bytes) : bytes;
  }
  throw new Error(`The font has no table "${name}".`);
}
