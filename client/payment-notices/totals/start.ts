/*
 * Publishes the two summaries and the money decimals on `window` for code that reads them there,
 * then sets the raising of cents going on this page at once; the summaries wait to be called.
 */
import { collectedModel } from './collected';
import { renderCollected } from './collected-summary';
import { directionChart, mountDirectionCards } from './direction-cards';
import { directionModel } from './directions';
import { keepCentsRaised, moneyParts, raiseCents } from './raised-cents';

export function startTotals(): void {
  window.VarnoMPDirectionSummary = {
    model: directionModel,
    mount: mountDirectionCards,
    chart: (model) => directionChart(model).text,
  };
  window.VarnoMPPaymentSummary = { model: collectedModel, render: renderCollected };
  window.VarnoMPMoneyDecimals = Object.freeze({ parts: moneyParts, enhance: raiseCents, install: keepCentsRaised });
  keepCentsRaised(window);
}
