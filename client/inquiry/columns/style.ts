import type { InquiryColumn } from '../services';
import { defaultColumnColor, defaultInquiryColumnBold } from './columns';
import { validInquiryColumnColor, validInquiryColumnFontSize } from './preferences';

/** How the cells of a column look; null leaves it to the style sheet. */
export interface CellStyle {
  readonly 'font-size': string | null;
  readonly color: string;
  readonly 'font-weight': string | null;
}

export function inquiryCellStyle({ key, fontSize, color, bold }: InquiryColumn, isPhone: boolean): CellStyle {
  const size = validInquiryColumnFontSize(fontSize);
  const isUsualWeight = typeof bold !== 'boolean' || bold === defaultInquiryColumnBold(key, isPhone);
  return {
    'font-size': size === null ? null : `${size}px`,
    color: validInquiryColumnColor(color) ?? defaultColumnColor,
    'font-weight': isUsualWeight ? null : bold ? '700' : '400',
  };
}

/** What tells the style sheet which of its own values the user has replaced. */
export const customMarks = (style: CellStyle): Readonly<Record<string, boolean>> => ({
  'data-column-custom-size': style['font-size'] !== null,
  'data-column-custom-color': style.color !== defaultColumnColor,
  'data-column-custom-bold': style['font-weight'] !== null,
});

/** Stronger than the style sheet's rules for single columns. */
export function styleText(style: CellStyle): string {
  const parts = Object.entries(style).filter(([, value]) => value !== null);
  return parts.map(([name, value]) => `${name}:${value}!important`).join(';');
}

/** Two columns share a line of the phone's card; one that stands alone fills it. Each place is a CSS grid area. */
export function cardPositions(columns: readonly Pick<InquiryColumn, 'visible'>[]): string[] {
  let line = 0;
  const positions: string[] = [];
  for (let index = 0; index < columns.length; index += 2) {
    const [left, right] = [columns[index]?.visible, columns[index + 1]?.visible];
    if (left || right) line += 1;
    const whole = `${line} / 1 / auto / span 2`;
    positions.push(right ? `${line} / 1` : whole, left ? `${line} / 2` : whole);
  }
  return positions.slice(0, columns.length);
}
