/*
 * Publishes the toast functions on window at once, and starts to watch for outcomes when the page
 * is parsed. The app bridge is wrapped before that and again on page changes, and a new save
 * action drops the promotion still pending.
 */
import { whenParsed } from '../core/dom';
import { forgetPendingPromotion, promotionIsPending, wrapAppBridge } from './save-result-notices-promotions';
import { dismiss, durations, showResult } from './save-result-notices-toast';
import { watchOutcomes } from './save-result-notices-watch';
import { classifyOutcome } from './save-result-notices-words';

/** One toast tells every outcome of the page, with a time that fits its kind. */
export function startSaveResultNotices(): void {
  window.VarnoSaveResultNotices = Object.freeze({ showResult, dismiss, classify: classifyOutcome, durations });
  whenParsed(() => {
    wrapAppBridge();
    watchOutcomes({
      promotionPending: promotionIsPending,
      saveActionBegan: forgetPendingPromotion,
      pageChanged: wrapAppBridge,
    });
    window.addEventListener('pagehide', dismiss);
  });
}
