/*
 * Starts the modules that take a product through the editor, from context and modes through
 * opening and saving to closing and the status box. The calls run synchronously in the order
 * written and none is awaited, so work that a module puts off goes on after this function has
 * returned. An exception in one call keeps those below it from running.
 */
import { startCategoryChoice } from './choices/category-choice';
import { startProductDetails } from './details/details';
import { startUnitPrices } from './details/unit-prices';
import { startNewProducts } from './new-product/open';
import { startClosingEditor } from './opening/close';
import { startEditorContext } from './opening/context-scope';
import { startEditorModes } from './opening/modes';
import { startOpeningProducts } from './opening/open';
import { startReadView } from './opening/read-view';
import { startTypedInput } from './opening/typed-input';
import { startRemoteUpdateNotice } from './opening/update-notice';
import { startLogistics } from './packaging/logistics';
import { provideProductsFromCopyPending } from './phone/pending';
import { startSavingProducts } from './save/save';
import { startShownProduct } from './save/shown-product';
import { startStatusNotice } from './status-line/notice';
import { startInventoryHistory } from './stock/history';

/** The life of the product editor: a product is opened, changed, saved and left. */
export function startProductEditor(): void {
  startEditorContext();
  startEditorModes();
  startCategoryChoice();
  startProductDetails();
  startLogistics();
  startUnitPrices();
  startInventoryHistory();
  startOpeningProducts();
  provideProductsFromCopyPending();
  startReadView();
  startTypedInput();
  startNewProducts();
  startSavingProducts();
  startShownProduct();
  startClosingEditor();
  // Hands its setup to `whenParsed`; on a page without the status box that setup does nothing.
  startStatusNotice();
  startRemoteUpdateNotice();
}
