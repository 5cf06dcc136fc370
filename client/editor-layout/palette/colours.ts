/** Colours as the palette knows them: `#` and six digits in small letters. */

export const swatches = [
  ['深红', '#aa1122'],
  ['深蓝', '#0044cc'],
  ['深绿', '#116633'],
  ['橙棕', '#a04a00'],
  ['深紫', '#772299'],
  ['深青', '#005f73'],
  ['暗金', '#7a5c00'],
  ['玫红', '#881166'],
  ['纯黑', '#000000'],
  ['深灰', '#444444'],
  ['蓝绿', '#006677'],
  ['砖红', '#993322'],
] as const;

/**
 * Stands in when a field's value is not a colour. It is also the value of a swatch, so that case
 * still opens with a swatch pressed.
 */
export const usualColour = '#000000';

/** Hue from 0 to 360, the others from 0 to 100. */
interface Hsv {
  hue: number;
  saturation: number;
  value: number;
}

export const isColour = (text: string): boolean => /^#[0-9a-f]{6}$/i.test(text);

export function toHsv(colour: string): Hsv {
  const [red = 0, green = 0, blue = 0] = [1, 3, 5].map((at) => Number.parseInt(colour.slice(at, at + 2), 16) / 255);
  const most = Math.max(red, green, blue);
  const span = most - Math.min(red, green, blue);
  let sector = 0;
  if (span > 0) {
    // Negative where blue exceeds green: `#aa1122` gives (17 - 34) / 153 = -0.11, about -6.7
    // degrees, which the return line turns into 353.3.
    if (most === red) sector = ((green - blue) / span) % 6;
    else sector = most === green ? (blue - red) / span + 2 : (red - green) / span + 4;
  }
  // For black `most` is 0 and is returned as the saturation itself, which avoids 0 / 0.
  return { hue: (sector * 60 + 360) % 360, saturation: most && (span / most) * 100, value: most * 100 };
}

export function toColour({ hue, saturation, value }: Hsv): string {
  const most = value / 100;
  const chroma = (most * saturation) / 100;
  const second = chroma * (1 - Math.abs(((hue / 60) % 2) - 1));
  // One row for each 60 degrees. Hues from 300 up find no row and take the fallback; 360 lands
  // there too with `second` at 0, so it gives the same red as 0.
  const channels = [
    [chroma, second, 0],
    [second, chroma, 0],
    [0, chroma, second],
    [0, second, chroma],
    [second, 0, chroma],
  ][Math.floor(hue / 60)] ?? [chroma, 0, second];
  const digits = channels.map((part) =>
    Math.round((part + most - chroma) * 255)
      .toString(16)
      .padStart(2, '0'),
  );
  return `#${digits.join('')}`;
}
