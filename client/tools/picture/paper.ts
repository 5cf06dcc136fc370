/** A page's measures, in its own pixels. */
export const paper = {
  width: 1200,
  /** Of every page but the last, which ends below its sum. */
  height: 2133,
  margin: 36,
  contentWidth: 1128,
  right: 1164,
  /** In a cell, on all four sides. */
  padding: 12,
  /** Between two texts that stand side by side. */
  textGap: 24,
  fontSize: 32,
  /** Above the bottom margin: the page's number, and which columns it has. */
  furniture: 72,
  furnitureFromBottom: 76,
} as const;

export const lineHeightOf = (fontSize: number): number => Math.round(1.5 * fontSize);

/** What the layout has to know of the letters. */
export interface Letters {
  width(text: string, size: number): number;
  /** How far they reach above the line that they stand on, and below it. */
  reach(size: number): { above: number; below: number };
}

/** `accent` marks what is taken away; `strong` and `sum` are the amount in words and in figures. */
export type Ink = 'text' | 'strong' | 'accent' | 'sum';

export interface PlacedText {
  readonly text: string;
  readonly x: number;
  readonly y: number;
  readonly size: number;
  readonly ink: Ink;
  /** Where `x` is. */
  readonly align: 'left' | 'center' | 'right';
  /** Whether `y` is the top of the letters or the line that they stand on. */
  readonly stands: 'below' | 'on';
}

export interface Box {
  readonly left: number;
  readonly top: number;
  readonly width: number;
  readonly height: number;
}

export interface PagePlan {
  height: number;
  /** Which of the column groups it shows. */
  readonly group: number;
  readonly boxes: Box[];
  readonly texts: PlacedText[];
}
