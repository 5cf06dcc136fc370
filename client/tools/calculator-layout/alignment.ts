import { boxCalculatorDecimalAlignmentMetrics } from './metrics';

const textOf = (element: HTMLElement): string =>
  element instanceof HTMLInputElement ? element.value : (element.textContent ?? '');

/** Writing a style that is there already would still cost a layout. */
export function setStyle({ style }: HTMLElement, property: string, value: string): void {
  if (style.getPropertyValue(property) !== value) style.setProperty(property, value);
}

/**
 * The commas of a column stand one under another, in fields and in results. The style sheet makes widths and paddings of
 * these values.
 */
export function alignDecimals(column: readonly HTMLElement[]): void {
  const focused = document.activeElement;
  const { widthCh, items } = boxCalculatorDecimalAlignmentMetrics(
    column.map(textOf),
    true,
    column.map((element) => element === focused),
  );
  for (const [index, element] of column.entries()) {
    const { leftPad = 0, rightPad = 0 } = items[index] ?? {};
    setStyle(element, '--box-decimal-width', `${widthCh}ch`);
    setStyle(element, '--box-decimal-padding-left', `calc(2px + ${leftPad}ch)`);
    setStyle(element, '--box-decimal-padding-right', `calc(2px + ${rightPad}ch)`);
    setStyle(element, '--box-decimal-pad', `${leftPad}ch`);
  }
}
