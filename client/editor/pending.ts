import { provide } from '../core/services';

/** The product editor can't be opened yet, so nothing is tied to it. */
export function provideEditorPending(): void {
  provide({
    openPosProductEditor: async () => false,
    openNewPosProduct: async () => {},
    showNewProductPrompt: () => {},
    closePosProductEditor: () => {},
    cancelPosProductLoading: () => {},
    restorePosRecentSalesEditor: () => false,
    focusInitialPosEditorPrice: () => {},
    productEditorContextScope: () => '',
    savePosProduct: async () => false,
    reportPosProductSaveFailure: () => {},
    validatePosEditorForm: () => false,
    blockSaveForRetailEndingConfirmation: () => false,
    posLegacyNameChanges: () => null,
    posEditorNumber: () => null,
    getPosMoneyNumber: () => null,
    posEditorCostForCalculation: () => null,
    retailEndingConfirmationEnabled: () => false,
    posUnitDisplayName: () => '',
    renderPosUnitPickerOptions: () => {},
    closePosUnitPicker: () => {},
    posUnitMatchesQuery: () => false,
    parsePosMoneyValue: () => null,
    confirmPosRetailBelowCost: async () => true,
    requireOnlinePriceChange: () => true,
    applyPosShortcutSettings: () => {},
    noticeRemoteProductUpdate: async () => {},
  });
}
