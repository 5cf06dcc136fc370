import type { PromotionDirectory } from '../../contract/promotions';
import type { Id } from '../../contract/values';

declare global {
  interface Window {
    /**
     * Opens an offer's editor over the product editor; fails with a message for the user. The directory spares a read
     * while its scope, the product scope key, is the present one.
     */
    VarnoOpenProductPromotion?: (
      ruleId: Id,
      host: Element | null,
      onSaved: () => unknown,
      options: { directory: PromotionDirectory; scope: string },
    ) => Promise<unknown>;
  }
}
