/*
 * Starts the parts of the product editor by calling their start functions in a fixed order, with
 * nothing handed from one to the next. Context and modes come first, the notices last. Nothing is
 * awaited or caught, so a part that throws keeps those after it from starting.
 */
import { startCategoryBinding } from './category-binding';
import { startCategoryChoice } from './category-choice';
import { startClosingEditor } from './close-editor';
import { startEditorContext } from './editor-context-scope';
import { startEditorModes } from './editor-modes';
import { startNewProducts } from './open-new-product';
import { startOpeningProducts } from './open-product';
import { startProductDetails } from './product-details';
import { startRemoteUpdateNotice } from './remote-update-notice';
import { startSavingProducts } from './save-product';
import { startStatusNotice } from './status-notice';

/** The life of the product editor: a product is opened, changed, saved and left. */
export function startProductEditor(): void {
  startEditorContext();
  startEditorModes();
  startCategoryBinding();
  startCategoryChoice();
  startProductDetails();
  startOpeningProducts();
  startNewProducts();
  startSavingProducts();
  startClosingEditor();
  startStatusNotice();
  startRemoteUpdateNotice();
}
