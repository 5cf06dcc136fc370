import { followFonts } from './gutters';
import { salesChartTouch } from './touch-selection';

/** What the curves share. Runs once, before any is drawn. */
export function startCharts(): void {
  window.VarnoSalesChartTouch = salesChartTouch;
  followFonts();
}
