/*
 * Puts a total on the page as figures and as words, and marks both when it is negative; an absent
 * element is skipped.
 */
import { $, setOptionalTextContent } from '../../core/dom';

/** The card that all calculators share. */
export function showTotal(total: string, words: string, isNegative: boolean): void {
  setOptionalTextContent('boxCalculatorTotal', total);
  setOptionalTextContent('boxCalculatorChineseTotal', words);
  for (const id of ['#boxCalculatorTotal', '#boxCalculatorChineseTotal']) {
    $(id)?.classList.toggle('negative', isNegative);
  }
}
