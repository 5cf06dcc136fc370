/*
 * Publishes the receipt functions on `window` for callers that don't import them; the three that
 * build markup are unwrapped to plain strings, the others are passed on unchanged.
 */
import { receiptItemCard, receiptItemCards } from './card';
import { renderReceipt, showReceiptMessage } from './list';
import { readWholeReceipt } from './reading';
import { receiptStats } from './stats';

/** One receipt, down to its offers and gifts. */
export function startReceiptCards(): void {
  window.VarnoReceiptItemCards = {
    card: (line) => receiptItemCard(line).text,
    cards: (lines) => receiptItemCards(lines).text,
    stats: (totals) => receiptStats(totals).text,
    render: renderReceipt,
    message: showReceiptMessage,
    readAll: readWholeReceipt,
  };
}
