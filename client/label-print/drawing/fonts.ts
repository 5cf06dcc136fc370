/*
 * Turns a text's font key and boldness into the font files to load (fontsOf) and the canvas font
 * string that asks for them (fontDescription). Both take the family name from familyOf and the
 * weight from the same two constants, so what is loaded under a family and weight is what the
 * string finds. The default font goes into both, behind the chosen one.
 */
import type { TextObject } from '../../../contract/label-layout';
import { type Resolution, usualResolution } from './pen';

const defaultFont = 'default';
const latinFonts = new Set(
  'inter roboto opensans lato montserrat oswald merriweather playfair librebaskerville sourcecodepro'.split(' '),
);
const ownFiles: Readonly<Record<string, string>> = { [defaultFont]: 'NotoSansSC', puhuiti: 'AlibabaPuHuiTi-Regular' };
const normal = '400';
const bold = '700';

/** One weight of a font. */
export interface FontCut {
  id: string;
  /** In the folder of the print fonts. */
  file: string;
  family: string;
  weight: string;
}

type Cut = Pick<TextObject, 'font_family' | 'bold'>;

function fontCut({ font_family: id = defaultFont, bold: isBold = false }: Cut): FontCut {
  // A font without a bold file keeps its regular file but is still listed as 700: bold puhuiti
  // gives AlibabaPuHuiTi-Regular.woff2 with weight 700, which is the weight fontDescription asks
  // for.
  const hasBoldFile = id === defaultFont || latinFonts.has(id) || id.startsWith('win-');
  return {
    id,
    file: `${fileName(id)}${isBold && hasBoldFile ? '-bold' : ''}.woff2`,
    family: familyOf(id),
    weight: isBold ? bold : normal,
  };
}

const familyOf = (id: string): string => `varno_label_${id.replaceAll(/\W/g, '_')}`;

function fileName(id: string): string {
  if (id.startsWith('win-')) return `immediate-${id}`;
  return ownFiles[id] ?? (latinFonts.has(id) ? `latin-${id}` : id);
}

/** All that a label's texts are set in. Those for Latin letters take Chinese characters from the default font. */
export function fontsOf(objects: readonly (Cut & { type: string })[]): FontCut[] {
  const cuts = objects
    .filter(({ type }) => type === 'text' || type === 'field')
    .flatMap((object) => [fontCut(object), fontCut({ bold: object.bold })]);
  // The regular default is there even for a label without texts. Cuts of the same family and
  // weight collapse into one.
  return [...new Map([fontCut({}), ...cuts].map((cut) => [cut.family + cut.weight, cut])).values()];
}

/** As a canvas takes it. */
export function fontDescription(
  { font_family: id = defaultFont, bold: isBold, italic }: Cut & Pick<TextObject, 'italic'>,
  points: number,
  { dotsPerInch }: Resolution = usualResolution,
  furtherFonts = '',
): string {
  // 8 points at 203 dots per inch are 22.56, so 23px. It must stay a whole number, because
  // text-block.ts reads the digits before "px" back.
  const pixels = Math.max(1, Math.round((points * dotsPerInch) / 72));
  const families = [...new Set([id, defaultFont])].map((font) => `"${familyOf(font)}"`);
  const all = furtherFonts ? [...families, furtherFonts] : families;
  return `${italic ? 'italic ' : ''}${isBold ? bold : normal} ${pixels}px ${all.join(', ')}`;
}
