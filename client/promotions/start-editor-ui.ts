import { setupDateRange } from './dates/range';
import { createProductPicker } from './picker/picker';
import type { PromotionEditorUi } from './services';

/** The phone's pages are built on the rest, so the area hands their presenter in. */
export function publishPromotionEditorUi(presentPhonePage: PromotionEditorUi['presentPhonePage']): void {
  window.VarnoPromotionEditorUi = Object.freeze({ presentPhonePage, createProductPicker, setupDateRange });
}
