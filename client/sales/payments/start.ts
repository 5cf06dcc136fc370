import { paymentBreakdown } from './breakdown';
import { startBreakdownDialog } from './breakdown-dialog';
import { paymentCell } from './cells';
import { paymentColumnOrder } from './column-order';
import { paymentIcon, spanishName } from './columns';
import { fitDocuments } from './fitting';
import { bindMethodCards, methodCards } from './method-cards';
import { paymentMoney } from './money';

/** How receipts were paid. Binds what the page shows of it; runs once, when the markup is there. */
export function startPayments(): void {
  window.VarnoSalesPayments = Object.freeze({
    format: paymentMoney,
    breakdown: paymentBreakdown,
    summary: methodCards,
    icon: paymentIcon,
    spanishName,
    cell: paymentCell,
    orderColumns: paymentColumnOrder,
    bindSummary: bindMethodCards,
    fitDocuments,
  });
  startBreakdownDialog();
}
