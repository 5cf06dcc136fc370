import { services } from '../../core/services';
import type { CheckoutApi } from '../services';
import { assertCheckoutScope, checkoutScopeToken } from './scope';
import { withoutVendorNames } from './vendor-names';

/** The till's only way to the server. An answer for others than those who asked fails as an abort. */
export const checkoutApi: CheckoutApi = async (path, options) => {
  const token = checkoutScopeToken();
  try {
    const reply = await services.api(path, options);
    assertCheckoutScope(token);
    // The page that a network puts in between isn't the shop's word: no sale has arrived there.
    if (reply instanceof Response) throw new TypeError('没有连上门店，请检查网络');
    return reply as never;
  } catch (error) {
    if (error instanceof Error && error.message) nameNoVendor(error);
    throw error;
  }
};

function nameNoVendor(error: Error): void {
  const message = withoutVendorNames(error.message);
  // An abort's message can't be written.
  if (message !== error.message) Object.defineProperty(error, 'message', { value: message, configurable: true });
}
