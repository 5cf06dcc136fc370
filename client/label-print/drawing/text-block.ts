/*
 * Sets a text into a box by trying font sizes from the designed one downwards, laying out the
 * lines at each and drawing the first block that fits. Measuring depends on the pen's state:
 * letter spacing is set before the first measurement, each size sets the font before its lines are
 * measured, and drawing uses the font left by the last attempt. If no size fits, the text is
 * shortened where the object names a least size; otherwise an error is thrown.
 */
import type { TextObject } from '../../../contract/label-layout';
import { fontDescription } from './fonts';
import { dotsOf, dotsPerMm, type Pen, type Printing } from './pen';

/**
 * Distances in dots from the point where the text is drawn to the edges of its ink, so left +
 * right is the width and ascent + descent the height.
 */
interface Line {
  text: string;
  left: number;
  right: number;
  ascent: number;
  descent: number;
}

interface Block {
  lines: Line[];
  width: number;
  height: number;
}

export interface Room {
  width: number;
  height: number;
}

/** A price that goes on in the next line is read as two prices. */
const singleLineFields = ['final_price', 'promotion_price', 'carton_price'];
const smallestPoints = 4;
const usualPoints = 8;
/** What measuring may be off by. */
const tolerance = 0.3;

/** Sets a text into its box, smaller than it should be only where the label allows it. */
export function drawTextBlock(
  pen: Pen,
  object: TextObject,
  text: string,
  room: Room,
  { resolution, furtherFonts: fontsFor }: Printing,
): void {
  const [above = 0, below = 0] = (object.vertical_padding_mm ?? []).map((mm) => dotsOf(mm, resolution));
  const inner = { width: room.width, height: room.height - above - below };
  const spacing = dotsOf(object.line_spacing_mm ?? 0, resolution);
  pen.letterSpacing = `${(object.letter_spacing_mm ?? 0) * dotsPerMm(resolution)}px`;
  const furtherFonts = fontsFor?.(text, object.bold === true);
  const block = fittedBlock(pen, object, text, inner, spacing, (points) =>
    fontDescription(object, points, resolution, furtherFonts),
  );

  // A block may exceed the room by the tolerance; without the floor of 0 it would then start above
  // its padding.
  const free = Math.max(0, inner.height - block.height);
  const share = { top: 0, middle: 0.5, bottom: 1 }[object.vertical_align ?? 'top'];
  pen.fillStyle = object.color ?? '#000000';
  let top = above + free * share;
  for (const line of block.lines) {
    drawLine(pen, object, line, top, room.width);
    // The sum stays unrounded and drawLine rounds each line by itself, so rounding errors don't
    // add up down the block.
    top += line.ascent + line.descent + spacing;
  }
}

/** Leaves the pen with the font that fits. */
function fittedBlock(
  pen: Pen,
  object: TextObject,
  text: string,
  room: Room,
  spacing: number,
  fontOf: (points: number) => string,
): Block {
  const fitting = (shown: string): Block | undefined => {
    const block = setLines(pen, object, shown, room.width, spacing);
    return fits(block, object, room) ? block : undefined;
  };
  for (const points of sizesToTry(object)) {
    pen.font = fontOf(points);
    const block = fitting(text);
    if (block) return block;
  }
  // The pen still has the last size tried, so the shortened text is measured and drawn in that
  // one.
  const shortened = object.least_font_size_pt ? shortenedBlock(text, fitting) : undefined;
  if (shortened) return shortened;
  throw new Error(`文字放不下：${object.field || object.id}`);
}

/** The longest beginning that fits, with a sign that there is more. */
function shortenedBlock(text: string, fitting: (shown: string) => Block | undefined): Block | undefined {
  const characters = [...text];
  let found: Block | undefined;
  // The full length has already failed, and 0 is only a lower bound that is never tried. If 6 of
  // 10 characters fit, it tries 5, 7 and 6. Nothing is found when not even one character fits with
  // the sign.
  let [known, tooLong] = [0, characters.length];
  while (tooLong - known > 1) {
    const middle = Math.floor((known + tooLong) / 2);
    const block = fitting(`${characters.slice(0, middle).join('').trimEnd()}…`);
    if (block) [found, known] = [block, middle];
    else tooLong = middle;
  }
  return found;
}

function sizesToTry({
  font_size_pt: points = usualPoints,
  auto_fit: mayShrink,
  least_font_size_pt: least = smallestPoints,
}: TextObject): number[] {
  const sizes = [points];
  // Steps of a quarter point, starting strictly below the designed size: both 8 and 7.9 go on with
  // 7.75. Without auto_fit only the designed size is tried.
  for (let quarters = Math.ceil(points * 4) - 1; mayShrink && quarters >= least * 4; quarters -= 1)
    sizes.push(quarters / 4);
  return sizes;
}

function setLines(pen: Pen, object: TextObject, text: string, width: number, spacing: number): Block {
  const given = text.replaceAll('\r', '').split('\n');
  // Line breaks in the text hold either way. Wrapping also reduces each run of spaces to one, and
  // gives an empty line back as one line, so a block has at least one.
  const texts = object.word_wrap ? given.flatMap((line) => wrapped(pen, line, width)) : given;
  const lines = texts.map((line) => measured(pen, line));
  return {
    lines,
    width: Math.max(...lines.map(({ left, right }) => left + right)),
    height: lines.reduce((sum, { ascent, descent }) => sum + ascent + descent, spacing * (lines.length - 1)),
  };
}

function fits({ lines, width, height }: Block, { max_lines: most, type, field = '' }: TextObject, room: Room): boolean {
  if (width > room.width + tolerance || height > room.height + tolerance) return false;
  if (most && lines.length > most) return false;
  // The check is made after wrapping, so a price that would wrap is rejected at this size and
  // tried smaller.
  return lines.length === 1 || type !== 'field' || !singleLineFields.includes(field);
}

/** Between words where that is possible; Chinese, and words longer than the line, between any two characters. */
function wrapped(pen: Pen, text: string, width: number): string[] {
  const lines: string[] = [];
  let line = '';
  for (const word of text.split(/\s+/).filter(Boolean)) {
    const longer = line ? `${line} ${word}` : word;
    if (pen.measureText(longer).width <= width) {
      line = longer;
      continue;
    }
    if (line) lines.push(line);
    line = word;
    // Cuts a word that is too long into full lines. What is left stays the current line, so the
    // next word can still join it. The loop ends because each cut takes at least one character.
    for (;;) {
      const begin = longestBeginning(pen, line, width);
      if (begin === line) break;
      lines.push(begin);
      line = line.slice(begin.length);
    }
  }
  return [...lines, line];
}

/**
 * At least one character. Long texts are measured in many sizes, so no more of them is looked at than twice what fits: first
 * in steps that double, then by halves.
 */
function longestBeginning(pen: Pen, text: string, width: number): string {
  const characters = [...text];
  const isFitting = (count: number): boolean => pen.measureText(characters.slice(0, count).join('')).width <= width;
  // One character is accepted unmeasured, even if it is wider than the line; fits then turns the
  // block down.
  let fitting = 1;
  let tooLong = 2;
  while (tooLong <= characters.length && isFitting(tooLong)) [fitting, tooLong] = [tooLong, tooLong * 2];
  // One past the end, so that the whole text can still be the answer. With 10 characters of which
  // 6 fit, the doubling tries 2, 4 and 8, and the halving 6 and 7.
  tooLong = Math.min(tooLong, characters.length + 1);
  while (tooLong - fitting > 1) {
    const middle = Math.floor((fitting + tooLong) / 2);
    if (isFitting(middle)) fitting = middle;
    else tooLong = middle;
  }
  return characters.slice(0, fitting).join('');
}

function measured(pen: Pen, text: string): Line {
  const size = pen.measureText(text || ' ');
  // Stands in for the ascent when the pen doesn't measure one.
  const pixels = Number(/(\d+)px/.exec(pen.font)?.[1] ?? 0);
  return {
    text,
    left: size.actualBoundingBoxLeft ?? 0,
    right: size.actualBoundingBoxRight ?? size.width,
    ascent: size.actualBoundingBoxAscent ?? pixels,
    descent: size.actualBoundingBoxDescent ?? 0,
  };
}

function drawLine(pen: Pen, object: TextObject, line: Line, top: number, width: number): void {
  const { text, left, right, ascent, descent } = line;
  // This is where drawing starts, not where the ink does. In a width of 100 with left 2 and right
  // 60, it is 2, 21 or 40 for left, center and right.
  const start = { left, center: (width - left - right) / 2 + left, right: width - right }[object.align ?? 'left'];
  // Between two dots a stroke would be grey, and grey isn't printed.
  const x = Math.round(start);
  const y = Math.round(top);
  pen.fillText(text, x, y + ascent);
  if (object.underline) pen.fillRect(x, y + ascent + descent - 1, left + right, 1);
  if (object.strikethrough) pen.fillRect(x, Math.round(y + 0.55 * ascent), left + right, 1);
}
