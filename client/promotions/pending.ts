import { areaReady } from '../core/later-areas';
import { provide, services } from '../core/services';

async function showPromotionsPage(): Promise<void> {
  await areaReady('promotions');
  if (services.showPromotionsPage !== showPromotionsPage) await services.showPromotionsPage();
}

/** Whoever opens the page of activities, or one of them from a product, gets the area first. */
export function providePromotionsPending(): void {
  provide({ showPromotionsPage });
  const standIn: Window['VarnoOpenProductPromotion'] = async (...details) => {
    await areaReady('promotions');
    if (window.VarnoOpenProductPromotion !== standIn) await window.VarnoOpenProductPromotion?.(...details);
  };
  window.VarnoOpenProductPromotion = standIn;
}
