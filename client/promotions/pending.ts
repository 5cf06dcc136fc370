import { areaReady, provideLater } from '../core/later-areas';

/** Whoever opens the page of activities, or one of them from a product, gets the area first. */
export function providePromotionsPending(): void {
  provideLater('promotions', 'showPromotionsPage');
  window.VarnoOpenProductPromotion = async (...details) => {
    const standIn = window.VarnoOpenProductPromotion;
    await areaReady('promotions');
    if (window.VarnoOpenProductPromotion !== standIn) await window.VarnoOpenProductPromotion?.(...details);
  };
}
