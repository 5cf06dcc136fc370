/*
 * Empties the details and explains what to enter, naming the days the search would cover. It also
 * sets the page text and buttons that loading uses.
 */
import { $, setOptionalTextContent } from '../../core/dom';
import { state } from '../../core/state';
import { showRange } from '../periods/minute-range';
import { salesValue } from '../periods/panels';
import { salesRangeLabel, salesRangeNames } from '../periods/presets';
import { resetSalesDetailsSummary } from './product-sales';
import { renderSalesDetailsTableMessage } from './table';

export function showDetailPages(text: string, { isFirst, isLast }: { isFirst: boolean; isLast: boolean }): void {
  setOptionalTextContent('salesDetailsPage', text);
  const [previous, next] = [$<HTMLButtonElement>('#salesDetailsPrev'), $<HTMLButtonElement>('#salesDetailsNext')];
  if (previous) previous.disabled = isFirst;
  if (next) next.disabled = isLast;
}

/** The details without lines; what was on its way to them is dropped. */
export function resetSalesDetailsIdleState(message?: string): void {
  // Aborting stops the request, and the raised number outdates a read that gets past the abort.
  state.salesDetailsController?.abort();
  state.salesDetailsGeneration = (state.salesDetailsGeneration ?? 0) + 1;
  window.VarnoSalesReportSort?.invalidate('details');
  const [start, end] = [salesValue('salesDetails', 'Start'), salesValue('salesDetails', 'End')];
  // With both fields filled the text names them, as in 2026-03-01 至 2026-03-04; if one is empty it
  // uses the name of preset 7.
  const range = start && end ? salesRangeLabel(start, end) : salesRangeNames['7'];
  // A receipt may have had a day of its own there.
  showRange('salesDetails');
  // With no data held, the next sort or page turn shows the loading text again.
  state.salesDetailsData = null;
  resetSalesDetailsSummary();
  $('#salesDetailsStats')?.replaceChildren();
  renderSalesDetailsTableMessage(message ?? `请输入或扫描具体商品后，查询该商品${range}销量`);
  showDetailPages('尚未查询', { isFirst: true, isLast: true });
}
