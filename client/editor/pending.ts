/*
 * Registers services that do nothing and give fixed answers, so that other code can call them
 * before the real ones exist. The asynchronous ones return promises, which keeps awaiting and
 * chaining them possible.
 */
import { provide } from '../core/services';

/** Neutral answers for the parts of the editor that aren't built yet. Whoever builds one deletes its lines. */
export function provideEditorPending(): void {
  // panels is a constant further down, so this may be called only after the module has been
  // evaluated; earlier, reading it would throw.
  provide({
    openPosProductEditor: async () => false,
    openNewPosProduct: async () => {},
    showNewProductPrompt: () => {},
    showPosProductLoading: () => {},
    hidePosProductLoading: () => {},
    closePosProductEditor: () => {},
    cancelPosProductLoading: () => {},
    setPosEditorMode: () => {},
    setPosEditorDataReady: () => {},
    productEditorContextScope: () => '',
    savePosProduct: async () => false,
    reportPosProductSaveFailure: () => {},
    reselectOfflinePosCategoryBinding: () => {},
    noticeRemoteProductUpdate: async () => {},

    ...panels,
    requireOnlinePriceChange: () => true,
  });
}

const panels = {
  setPosPriceToolPanel: () => {},
  resetPosReferencePrice: () => {},
  scheduleEditorReferencePrice: () => {},
  resetPosEditorStartPosition: () => {},
  resetPosSales: () => {},
  // Unlike opening and saving above, which answer false, these loads report success although
  // nothing was loaded.
  loadPosSales: async () => true,
  loadPosRecentSales: async () => true,
  posRecentSalesOrderScope: () => '',
  restorePosRecentSalesEditor: () => false,
  resetProductPromotionCard: () => {},
  updatePosEditorPromotionSummary: async () => {},
};
