/*
 * Checks that a label sent in TSPL or CPCL comes out of that language's reader dot for dot. The
 * bytes from `labelBytes` go through `paperOf` into a newly opened reader, and the sheets it puts
 * out are compared, as rows of text, with `inkOf` of the same label. Writer and reader could agree
 * on the same mistake, so commands written by hand, a barcode scan and the output of a CUPS driver
 * test them from outside as well.
 */
import { execFileSync } from 'node:child_process';
import { existsSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { describe, expect, test } from 'vitest';
import type { LabelLayout } from '../../contract/label-layout';
import type { LabelDots, LabelPaper } from '../../contract/label-print';
import { codesOn } from '../../server/label-print/drawing/codes-under-test';
import { pictureOf } from '../../server/label-print/drawing/dot-picture';
import { whiteBitsOf } from '../../server/label-print/drawing/drawing-under-test';
import { openCpclReader } from './cpcl';
import { type Ink, inkOf, labelDotsOf } from './ink';
import { labelBytes } from './label-bytes';
import type { Sheet } from './reader';
import { openTsplReader } from './tspl';

type Language = 'TSPL' | 'CPCL';

const openReader = { TSPL: openTsplReader, CPCL: openCpclReader };
const paper: LabelPaper = {
  ...{ width_mm: 58, height_mm: 35, margin_mm: 0, dpi: 203, orientation: 'portrait', detection: 'gap', gap_mm: 2 },
};

/** A printer of this language, and what it has put out. */
function openPrinter(language: Language): { sheets: Sheet[]; send(...parts: (Uint8Array | string)[]): void } {
  const sheets: Sheet[] = [];
  const hear = openReader[language]({ putOut: (sheet) => void sheets.push(sheet), tellCondition() {} });
  return {
    sheets,
    // All parts go into the same reader in order, so a command may be split between two of them.
    // Strings must become bytes as latin1, one for each character: in UTF-8 a picture byte such as
    // 0xC3 would turn into two.
    send(...parts) {
      for (const part of parts) hear(typeof part === 'string' ? Buffer.from(part, 'latin1') : part);
    },
  };
}

function paperOf(language: Language, ...parts: (Uint8Array | string)[]): Sheet[] {
  const { sheets, send } = openPrinter(language);
  send(...parts);
  return sheets;
}

/** Dots of no pattern, among them the bytes of line ends; drawn from a number that gives the same ones each time. */
function anyDots(width: number, height: number): LabelDots {
  // The size is the seed, so calling this twice with one size gives equal labels.
  let last = width * 31 + height;
  const dots = Uint8Array.from({ length: width * height }, () => {
    last = (Math.imul(last, 1_103_515_245) + 12_345) >>> 0;
    // The highest bit is taken because the lowest ones of such a generator repeat after a few
    // steps: the last bit merely alternates.
    return last >>> 31;
  });
  return labelDotsOf({ width, height, dots });
}

/** As rows of signs, which a failed test shows. */
const rowsOf = ({ width, height, dots }: Ink): string[] =>
  Array.from({ length: height }, (_, y) => dots.subarray(y * width, (y + 1) * width).join(''));

describe.each(['TSPL', 'CPCL'] as const)('a label sent in %s', (language) => {
  // Dots are millimetres × 203 / 25.4, rounded: 58 mm give 463.5, so 464, and 33.5 mm give 267.7,
  // so 268, which is 33 bytes and a half.
  test.each([
    { width_mm: 58, height_mm: 35, dots: [464, 280] },
    { width_mm: 40, height_mm: 30, dots: [320, 240] },
    // Neither side ends with a whole byte.
    { width_mm: 33.5, height_mm: 12.5, dots: [268, 100] },
    { width_mm: 100, height_mm: 150, dots: [799, 1199] },
  ])('comes out dot by dot on $width_mm × $height_mm mm', ({ dots: [width = 0, height = 0], ...size }) => {
    const label = anyDots(width, height);
    const [sheet, ...more] = paperOf(language, labelBytes(language, label, { ...paper, ...size }));
    expect(more).toEqual([]);
    const rows = rowsOf(sheet ?? inkOf(label));
    // The paper may be a dot wider than its 203 dots to the inch.
    expect(rows.slice(0, height).map((row) => row.slice(0, width))).toEqual(rowsOf(inkOf(label)));
    // Rows and columns beyond the label are added up, so one more in each direction is still
    // allowed. 100 mm are 799.2 dots, which a printer may round up to 800.
    expect(rows.length - height + (rows[0]?.length ?? 0) - width).toBeLessThanOrEqual(2);
  });

  test.each(['gap', 'black_mark', 'continuous'] as const)('tells where it ends: %s', (detection) => {
    const label = anyDots(464, 280);
    // A gap of 0 must not reach the printer as it is, since `GAP 0 mm,0 mm` is what continuous
    // paper is announced with; `labelBytes` puts 2 mm in its place. Three copies show that the
    // detection holds for each sheet of a job.
    const sheets = paperOf(language, labelBytes(language, label, { ...paper, detection, gap_mm: 0 }, 3));
    expect(sheets.map((sheet) => sheet.detection)).toEqual([detection, detection, detection]);
    expect(sheets.map(rowsOf)).toEqual(Array(3).fill(rowsOf(inkOf(label))));
  });

  test('lies on its side where the roll is narrower than the label', () => {
    const upright = labelDotsOf({ width: 3, height: 2, dots: Uint8Array.of(1, 1, 0, 0, 0, 1) });
    const size = { width_mm: 0.25, height_mm: 0.375, orientation: 'landscape' } as const;
    const [sheet = inkOf(upright)] = paperOf(language, labelBytes(language, upright, { ...paper, ...size }));
    // The label's rows are 110 and 001. Turned to the left, its right column becomes the top row:
    // 01, then 10 from the middle and 10 from the left. The paper is 2 by 3 dots, as 0.25 mm and
    // 0.375 mm come to at 203 dots to the inch.
    expect(rowsOf(sheet)).toEqual(['01', '10', '10']);
  });

  test('waits for the bytes that are still on their way', () => {
    const bytes = labelBytes(language, anyDots(464, 280), paper);
    const { sheets, send } = openPrinter(language);
    // The picture alone has 58 × 280 = 16240 bytes, so the second label breaks off inside it, and
    // the reader must keep what it has without putting out a sheet.
    send(bytes, bytes.subarray(0, 5000));
    expect(sheets).toHaveLength(1);
    send(bytes.subarray(5000));
    expect(sheets).toHaveLength(2);
  });

  test('is refused where its picture has more bytes than were announced', () => {
    const letters = Buffer.from(labelBytes(language, anyDots(464, 280), paper)).toString('latin1');
    // With 57 instead of 58 bytes to a row, 15960 bytes are announced and 280 are left over, which
    // the reader then takes for a command. The pattern fits both languages, as the height follows
    // after a comma in TSPL and after a space in CPCL.
    expect(() => paperOf(language, letters.replace(/58(?=[, ]280)/, '57'))).toThrow('不认识');
  });

  test('has a barcode that scanners read', async () => {
    const code = { type: 'barcode', id: 'code', x_mm: 5, y_mm: 5, width_mm: 48, height_mm: 20 } as const;
    const sheet = {
      paper: { ...paper, orientation: 'portrait' },
      label: paper,
      grid: { rows: 1, columns: 1 },
    } as const;
    const layout: LabelLayout = { schema: 1, ...sheet, objects: [code] };
    const label = { width: 464, height: 280, white_bits_base64: whiteBitsOf(layout, { barcode: '7793017017545' }) };
    const [printed = inkOf(label)] = paperOf(language, labelBytes(language, label, paper));
    const bits = new Uint8Array(Buffer.from(labelDotsOf(printed).white_bits_base64, 'base64'));
    // The code is read from the dots that came out, not from those that were sent.
    const codes = await codesOn(pictureOf({ ...printed, bits }, 203));
    expect(codes.map(({ text }) => text)).toEqual(['7793017017545']);
  });
});

// A 0 bit is black in TSPL, so the first picture leaves 11110000 and the second draws 00111100.
// Covering keeps only the second, joining is OR, and turning over is XOR: 11001100.
test.each([
  ['covers', 0, '00111100'],
  ['joins', 1, '11111100'],
  ['turns over', 2, '11001100'],
])('in TSPL a later picture %s what is there', (_, mode, row) => {
  const picture = (x: number, how: number, bits: number): string =>
    `BITMAP 0,${x},1,1,${how},${String.fromCharCode(bits)}\r\n`;
  const [sheet] = paperOf(
    'TSPL',
    'SIZE 8 dot,1 dot\r\nCLS\r\n',
    picture(0, 0, 0b00001111),
    picture(0, mode, 0b11000011),
    'PRINT 1\r\n',
  );
  expect(sheet && rowsOf(sheet)).toEqual([row]);
});

test('in CPCL a picture may come in hexadecimal digits', () => {
  // One byte to a row and two rows: F0 is the first and 81 the second. Unlike in TSPL, a 1 bit is
  // black here.
  const [sheet] = paperOf('CPCL', '! 0 200 200 2 1\r\nPAGE-WIDTH 8\r\nEG 1 2 0 0 F081\r\nPRINT\r\n');
  expect(sheet && rowsOf(sheet)).toEqual(['11110000', '10000001']);
});

const driver = '/usr/lib/cups/filter/rastertolabel';

/** A page as the computer's print system hands it to its drivers: a record of 1796 bytes, then the dots. */
function rasterOf({ width, height, white_bits_base64: bits }: LabelDots, copies: number): Buffer {
  const record = Buffer.alloc(1796);
  const rowLength = Math.ceil(width / 8);
  const numbers = {
    ...{ 256: 1000, 276: 203, 280: 203, 340: copies, 372: width, 376: height },
    ...{ 384: 1, 388: 1, 392: rowLength, 400: 3, 404: 7 },
  };
  for (const [place, value] of Object.entries(numbers)) record.writeUInt32LE(value, Number(place));
  // The label's bits are 1 where it is white and the driver gets 1 for black, so each byte is
  // inverted. That also turns the spare white bits at a row's end into zeros.
  return Buffer.concat([Buffer.from('3SaR'), record, Buffer.from(bits, 'base64').map((byte) => ~byte)]);
}

// Skipped on computers without this CUPS filter.
test.skipIf(!existsSync(driver))('a driver that others wrote puts out the same dots', () => {
  const folder = mkdtempSync(join(tmpdir(), 'driver-'));
  try {
    const description = join(folder, 'cpcl.ppd');
    // The number stands for CPCL.
    writeFileSync(description, '*PPD-Adobe: "4.3"\n*cupsModelNumber: 19\n');
    // 463 dots leave one bit of the 58th byte unused, which must not come out as a black dot.
    const label = anyDots(463, 280);
    const sent = execFileSync(driver, ['1', 'user', 'title', '1', ''], {
      input: rasterOf(label, 2),
      env: { ...process.env, PPD: description },
      stdio: ['pipe', 'pipe', 'ignore'],
    });
    // The two copies asked for in the page's record have to come out as two sheets.
    expect(paperOf('CPCL', sent).map(rowsOf)).toEqual([rowsOf(inkOf(label)), rowsOf(inkOf(label))]);
  } finally {
    rmSync(folder, { recursive: true });
  }
});
