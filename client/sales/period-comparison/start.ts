import { startPeriodPicker } from './period-picker';
import { fitSalesComparisonRanking } from './ranking';

/** The curves of several periods. Runs once, when the markup is there. */
export function startPeriodComparison(): void {
  startPeriodPicker();
  window.addEventListener(
    'resize',
    () => fitSalesComparisonRanking(document.querySelector<HTMLElement>('.sales-comparison-rank:not(.hidden)')),
    { passive: true },
  );
}
