import { isAbortError } from '../../core/connection-errors';
import type { CurrencyTest } from '../../core/current';
import { withinAnswerLimit } from '../../core/requests/answer-limit';
import { services } from '../../core/services';
import { withoutVendorNames } from '../../core/values/vendor-names';
import type { CheckoutApi } from '../services';
import { assertCheckoutScope, checkoutScopeToken, holdTill } from './scope';

/**
 * The till's only way to the server. A line that is dead without saying so mustn't hold up what comes after: whoever brings
 * no signal of his own waits half a minute.
 */
export const checkoutApi: CheckoutApi = (path, options) =>
  options?.signal
    ? askPatiently(path, options)
    : withinAnswerLimit((signal) => askPatiently(path, { ...options, signal }));

/** For what may take long, such as a download. An answer for others than those who asked fails as an abort. */
export const askPatiently: CheckoutApi = async (path, options) => {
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

const mostTries = 5;

/**
 * A new authorization ends what the till has begun, sometimes more than once in a row. Whoever has asked is still the
 * same and needn't ask again: `step` is repeated, so it must do no harm when it was done already.
 */
export async function despiteRenewal<T>(step: () => Promise<T>, isWanted: CurrencyTest = holdTill()): Promise<T> {
  for (let tries = 1; ; tries += 1) {
    try {
      return await step();
    } catch (error) {
      if (!isAbortError(error) || tries === mostTries || !isWanted()) throw error;
    }
  }
}

function nameNoVendor(error: Error): void {
  const message = withoutVendorNames(error.message);
  // An abort's message can't be written.
  if (message !== error.message) Object.defineProperty(error, 'message', { value: message, configurable: true });
}
