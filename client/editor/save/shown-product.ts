import type { CurrencyTest } from '../../core/current';
import { isAndroidFullCatalogMode } from '../../core/host/mode';
import { barcodeOf, editorForm, modeOf } from '../../core/navigation/product-editor';
import { provide, services } from '../../core/services';
import { state } from '../../core/state';
import type { DraftRestorer } from '../../saving/services';
import { formMetadata, keepFormMetadata } from '../choices/fill-selects';
import { arrangeForMode } from '../opening/modes';
import { readProductSales } from '../opening/reads';
import { captureShownInput } from '../opening/typed-input';
import { askForMissingDetails } from './missing-details';

/** A product comes back into an editor that has shown others since: their rules, offers and sales must not stay. */

function captureShownProduct(): DraftRestorer {
  const form = editorForm();
  const metadata = form && formMetadata(form);
  const defaults = state.newProductDefaultsState && { ...state.newProductDefaultsState };
  const restoreShownInput = captureShownInput();
  return (isCurrent) => {
    if (!form) return;
    if (metadata) keepFormMetadata(form, metadata);
    if (defaults) state.newProductDefaultsState = { ...defaults };
    restoreShownInput();
    arrangeForMode(form, modeOf(form));
    readAbout(form, isCurrent);
    if (form.dataset.createdBarcode) askForMissingDetails(form);
  };
}

/** What the editor tells about a product is read anew. */
function readAbout(form: HTMLFormElement, isCurrent: CurrencyTest): void {
  const [mode, barcode] = [modeOf(form), barcodeOf(form)];
  services.resetProductPromotionCard(mode, barcode);
  services.setPosPriceToolPanel('');
  services.resetPosReferencePrice();
  services.resetSecondRetailSuggestion();
  services.resetPosSales();
  if (mode === 'create') return;
  window.VarnoProductPriceHistory?.open(barcode, isCurrent);
  // Each says beside its own figures what it could not read.
  if (isAndroidFullCatalogMode()) void services.loadPosSales(barcode, { isCurrent });
  else readProductSales(barcode).catch(() => {});
}

export function startShownProduct(): void {
  provide({ captureShownProduct });
}
