import { createRequire } from 'node:module';
import { dirname, join } from 'node:path';

const folderOf = (font: string): string =>
  join(dirname(createRequire(import.meta.url).resolve(`@fontsource/${font}/package.json`)), 'files');

export type FontWeight = '400' | '700';

/** The most usual Chinese characters with Latin letters and digits; "woff" is what the program can read itself. */
export const chineseFile = (weight: FontWeight, kind: 'woff2' | 'woff' = 'woff2'): string =>
  join(folderOf('noto-sans-sc'), `noto-sans-sc-chinese-simplified-${weight}-normal.${kind}`);

/** All characters, in a hundred numbered slices. */
export const sliceFile = (slice: string, weight: FontWeight): string =>
  join(folderOf('noto-sans-sc'), `noto-sans-sc-${slice}-${weight}-normal.woff2`);

const latinFile = (font: string, weight: FontWeight): string =>
  join(folderOf(font), `${font}-latin-${weight}-normal.woff2`);

/** The names under which pages ask for the print fonts, and the files. */
export const printFonts: ReadonlyMap<string, string> = new Map([
  ['NotoSansSC.woff2', chineseFile('400')],
  ['NotoSansSC-bold.woff2', chineseFile('700')],
  ...['oswald', 'montserrat', 'merriweather'].flatMap((font): [string, string][] => [
    [`latin-${font}.woff2`, latinFile(font, '400')],
    [`latin-${font}-bold.woff2`, latinFile(font, '700')],
  ]),
]);
