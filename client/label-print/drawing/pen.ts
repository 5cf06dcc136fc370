/** Of a line of text, in dots. Who doesn't know a measure leaves it out. */
interface TextSize {
  width: number;
  actualBoundingBoxLeft?: number;
  actualBoundingBoxRight?: number;
  actualBoundingBoxAscent?: number;
  actualBoundingBoxDescent?: number;
}

/** What labels need of a canvas's context: a page's has it, and so has the server's. */
export interface Pen {
  fillStyle: unknown;
  strokeStyle: unknown;
  lineWidth: number;
  font: string;
  letterSpacing: string;
  save(): void;
  restore(): void;
  setTransform(a: number, b: number, c: number, d: number, e: number, f: number): void;
  beginPath(): void;
  rect(x: number, y: number, width: number, height: number): void;
  clip(): void;
  fillRect(x: number, y: number, width: number, height: number): void;
  strokeRect(x: number, y: number, width: number, height: number): void;
  fillText(text: string, x: number, y: number): void;
  measureText(text: string): TextSize;
  getImageData(x: number, y: number, width: number, height: number): { readonly data: Uint8ClampedArray };
}

/** What is different wherever labels are drawn. */
export interface DrawingTools {
  /** A pen for a canvas of its own, whose dots will be read often. */
  newPen(width: number, height: number): Pen;
  /** 1 for each dark module and 0 for each light one; fails for a value that isn't one of this kind. */
  encodeBars?: (value: string, encoding: string) => string;
  /** Families to look in for characters that the labels' own fonts don't have, as they follow in a font description. */
  furtherFonts?: (text: string, isBold: boolean) => string;
}

export interface Resolution {
  dotsPerInch: number;
}

/** The tools, and the printer that is drawn for. */
export interface Printing extends DrawingTools {
  resolution: Resolution;
}

/** Of the printers that phones and most shops have. */
export const usualResolution: Resolution = { dotsPerInch: 203 };

export const dotsPerMm = ({ dotsPerInch }: Resolution): number => dotsPerInch / 25.4;

/** The nearest whole number of dots. */
export const dotsOf = (mm: number, resolution: Resolution): number => Math.round(mm * dotsPerMm(resolution));
