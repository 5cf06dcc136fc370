/*
 * Rings up and pays whole orders inside the page with a single evaluate call, so no step waits for
 * a round trip to the test. The entries of an order go in without a pause; after that the code
 * waits for the cart, the payment dialog and the emptied cart in turn.
 */
import type { Page } from '@playwright/test';

/** As quickly as the till takes them: of each order all entries, one after the other, each with this key. */
export const sellQuickly = (page: Page, orders: readonly (readonly string[])[], enterKey: string): Promise<void> =>
  page.evaluate(
    async ({ ordersInTurn, keyOfEntry }) => {
      // The helpers stand inside the callback because evaluate runs it in the browser, where this
      // module's scope does not exist.
      const control = <Kind extends HTMLElement>(selector: string): Kind => {
        const found = document.querySelector<Kind>(selector);
        if (!found) throw new Error(`There is no ${selector}.`);
        return found;
      };
      // Looks once per animation frame for up to a minute, then fails with the till's own payment
      // message if there is one.
      const until = async (isSo: () => boolean): Promise<void> => {
        const end = Date.now() + 60_000;
        while (!isSo()) {
          if (Date.now() > end)
            throw new Error(control('#outagePaymentMessage').textContent || 'The till does nothing.');
          await new Promise((resolve) => requestAnimationFrame(resolve));
        }
      };
      const lineCount = (): number => document.querySelectorAll('#outageCartList [data-outage-item]').length;
      const confirm = control<HTMLButtonElement>('#confirmOutagePayment');
      for (const entries of ordersInTurn) {
        for (const entry of entries) {
          control<HTMLInputElement>('#outageBarcodeInput').value = entry;
          control(keyOfEntry).click();
        }
        // Each entry has to become a line of its own; an order whose entries share a line would
        // never reach this count.
        await until(() => lineCount() === entries.length);
        control('#openOutagePayment').click();
        await until(() => document.querySelector('#outagePaymentDialog[open] [data-payment-method]') !== null);
        // A click on a disabled button does nothing, so the payment would silently not happen.
        await until(() => !confirm.disabled);
        confirm.click();
        // Lines left from this order would spoil the count for the next one.
        await until(() => lineCount() === 0);
      }
    },
    { ordersInTurn: orders, keyOfEntry: enterKey },
  );
