import { provide } from '../core/services';

/** What the inquiry answers for its parts that aren't built yet. */
export function provideInquiryPending(): void {
  provide({
    // The workspace for many different prices
    applyProductsToInquiry: () => {},
  });
}
