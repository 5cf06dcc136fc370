import { promotionCombos } from './combos';
import { resultRows, resultsFound } from './result-questions';
import { resultsSpreadsheet } from './spreadsheet';

/** Answered in a reader thread. */
export const runQuestions = {
  purchaseResultsFound: resultsFound,
  purchaseResultRows: resultRows,
  purchaseSpreadsheet: resultsSpreadsheet,
  promotionCombos,
};
