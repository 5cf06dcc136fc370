/*
 * Fills the figures area from a summary, leaving the markup to the document query where the page
 * has one and otherwise building four cards.
 */
import type { SalesSummary } from '../../../contract/sales';
import { type Markup, rawHtml, setHtml } from '../../core/dom';
import { salesCount, salesReportMoney } from '../session/amounts';
import { salesStatCards } from '../session/stat-cards';
import { statsArea } from './retained';

/**
 * An amount of 900 over 4 receipts averages 225; with no receipts the average is 0 instead of a
 * division by zero.
 */
function cards(summary: SalesSummary): Markup {
  const { sale_amount, receipt_count, item_count } = summary;
  const money = window.VarnoSalesPayments?.format ?? salesReportMoney;
  return salesStatCards([
    ['$', '销售金额', money(sale_amount), ''],
    ['单', '单据数量', salesCount(receipt_count), '张'],
    ['均', '平均每单', money(receipt_count > 0 ? sale_amount / receipt_count : 0), ''],
    ['件', '商品数量', salesCount(item_count), '件'],
  ]);
}

/** The large figures of all receipts that were chosen; without a summary their empty frame. */
export function showDocumentStats(summary: SalesSummary | null): void {
  // The query is handed a null summary too, whereas the cards need a real one.
  const people = window.VarnoDocumentQuery;
  if (people) setHtml(statsArea(), rawHtml(people.stats(summary)));
  else if (summary) setHtml(statsArea(), cards(summary));
  else statsArea()?.replaceChildren();
}
