/** Barcodes as a printer draws them, for tests: encoded anew here, so that no reader checks itself. */

const leftDigits = '0001101 0011001 0010011 0111101 0100011 0110001 0101111 0111011 0110111 0001011'.split(' ');
const rightDigits = leftDigits.map((bars) => bars.replace(/./g, (bar) => (bar === '0' ? '1' : '0')));
const turnedDigits = rightDigits.map((bars) => [...bars].reverse().join(''));
/** Which of the left digits are turned tells the first digit, which has no bars of its own. */
const turned = '000000 001011 001101 001110 010011 011001 011100 010101 010110 011010'.split(' ');

const barsOfDigits = (digits: string, bars: readonly string[]): string =>
  [...digits].map((digit) => bars[Number(digit)]).join('');

function ean13(code: string): string {
  const pattern = turned[Number(code[0])] ?? '';
  const left = [...code.slice(1, 7)].map((digit, place) =>
    barsOfDigits(digit, pattern[place] === '1' ? turnedDigits : leftDigits),
  );
  return `101${left.join('')}01010${barsOfDigits(code.slice(7), rightDigits)}101`;
}

const ean8 = (code: string): string =>
  `101${barsOfDigits(code.slice(0, 4), leftDigits)}01010${barsOfDigits(code.slice(4), rightDigits)}101`;

/** Widths of bars and gaps, six for each pair of digits from 00 to 99. */
const pairs = (
  '212222222122222221121223121322131222122213122312132212221213221312231212112232122132122231113222123122123221' +
  '223211221132221231213212223112312131311222321122321221312212322112322211212123212321232121111323131123131321' +
  '112313132113132311211313231113231311112133112331132131113123113321133121313121211331231131213113213311213131' +
  '311123311321331121312113312311332111314111221411431111111224111422121124121421141122141221112214112412122114' +
  '122411142112142211241211221114413111241112134111111242121142121241114212124112124211411212421112421211212141' +
  '214121412121111143111341131141114113114311411113411311113141114131311141411131'
).match(/.{6}/g) as string[];
const begin = { value: 105, widths: '211232' };
const end = '2331112';

/** An even number of digits. */
function code128(code: string): string {
  const values = (code.match(/../g) ?? []).map(Number);
  const sum = values.reduce((total, value, place) => total + value * (place + 1), begin.value);
  const widths = begin.widths + [...values, sum % 103].map((value) => pairs[value]).join('') + end;
  return [...widths].map((width, place) => (place % 2 ? '0' : '1').repeat(Number(width))).join('');
}

/** One character for each strip of the narrowest width: 1 is black. */
export const barsOf = {
  ean_13: ean13,
  ean_8: ean8,
  upc_a: (code: string) => ean13(`0${code}`),
  code_128: code128,
} as const;

export interface DrawnCode {
  format: keyof typeof barsOf;
  code: string;
}

export interface Circumstances {
  /** Degrees by which the product is held askew. */
  tilt?: number;
  /** Pixels over which the camera smears an edge. */
  blur?: number;
  /** Of the light that a white label should throw back, what reaches the camera: 0 to 1. */
  light?: number;
  /** A camera that faces its user often turns the picture like a mirror. */
  isMirrored?: boolean;
}

const stripWidth = 4;
const labelHeight = 120;

function newSheet(width: number, height: number, colour: string): CanvasRenderingContext2D {
  const brush = Object.assign(document.createElement('canvas'), { width, height }).getContext('2d', { alpha: false });
  if (!brush) throw new Error('This browser draws nothing.');
  brush.fillStyle = colour;
  brush.fillRect(0, 0, width, height);
  return brush;
}

function labelOf({ format, code }: DrawnCode): HTMLCanvasElement {
  const bars = barsOf[format](code);
  const pen = newSheet((bars.length + 24) * stripWidth, labelHeight, '#fff');
  pen.fillStyle = '#000';
  for (const { index } of bars.matchAll(/1/g)) {
    pen.fillRect((index + 12) * stripWidth, 10, stripWidth, labelHeight - 20);
  }
  return pen.canvas;
}

/** What the scan guide cuts out of the camera's picture: a label that fills it, or several side by side on a shelf. */
export function pictureOf(codes: readonly DrawnCode[], circumstances: Circumstances = {}): HTMLCanvasElement {
  const { tilt = 0, blur = 0, light = 1, isMirrored = false } = circumstances;
  const width = 560 * Math.max(1, codes.length);
  const height = 200;
  const shelf = newSheet(width, height, '#8a7f70');
  codes.forEach((code, place) => {
    const label = labelOf(code);
    shelf.setTransform(1, 0, 0, 1, 560 * (place + 0.5), height / 2);
    shelf.rotate((tilt * Math.PI) / 180);
    shelf.drawImage(label, -label.width / 2, -label.height / 2);
  });
  const seen = newSheet(width, height, '#000');
  seen.filter = `blur(${blur}px) brightness(${light})`;
  if (isMirrored) seen.setTransform(-1, 0, 0, 1, width, 0);
  seen.drawImage(shelf.canvas, 0, 0);
  return seen.canvas;
}
