import { whenParsed } from '../../core/dom';
import { forgetPendingPromotion, promotionIsPending, wrapAppBridge } from './promotions';
import { dismiss, durations, showResult } from './toast';
import { watchOutcomes } from './watch';
import { classifyOutcome } from './words';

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
    window.addEventListener('pagehide', () => dismiss());
  });
}
