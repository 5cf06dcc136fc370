/*
 * Draws the collected money as a ring with the total in its middle and one line for each channel.
 * `collectedModel` checks and adds up the rows first; where it answers null, the caller's
 * `fallback` is returned unchanged.
 */
import type { MPRecordsSnapshot } from '../../../contract/payment-notices';
import { html, type Markup } from '../../core/dom';
import { minorMoney } from '../console-state/formats';
import { type CollectedModel, collectedModel } from './collected';
import { legendRow, ringHtml, ringSum } from './share-chart';

function summaryHtml({ currency, total, rows }: CollectedModel): Markup {
  const centre = html`<span>${currency}</span>${ringSum(total, currency)}`;
  // A channel without a Spanish name passes `false`, and so has no note.
  const lines = rows.map((row) => legendRow(row, currency, row.spanish !== '' && html`<small>${row.spanish}</small>`));
  return html`<div class="mp-payment-summary">${ringHtml(rows, `收款合计 ${minorMoney(total, currency)}`, centre)}<ul class="mp-payment-methods">${lines}</ul></div>`;
}

/** The ways in which money came, or `fallback` where they can't be told. */
export function renderCollected(
  fallback: string,
  byChannel: MPRecordsSnapshot['by_channel'],
  currency: string,
): string {
  const model = collectedModel(byChannel, currency);
  return model ? summaryHtml(model).text : fallback;
}
