import { startCart } from './cart/start';
import { startCashiers } from './cashiers/start';
import { startCatalogue } from './catalogue/start';
import { startLedger } from './ledger/start';
import { startLookup } from './lookup/start';
import { startOwnCashiers } from './own-cashiers/start';
import { startPaymentMethods } from './payment-methods/start';
import { startPayments } from './payments/start';
import { startReceipts } from './receipts/start';
import { startScreen } from './screen/start';
import { startSelling } from './selling/start';
import { startShifts } from './shifts/start';
import { startVoice } from './voice/start';

/**
 * The till. Each room binds its own controls and calls only those above it.
 *
 * - `session/` Whose till this is, its way to the server, its line of messages, and what this device keeps
 * - `voice/` What customer and cashier hear: the amount in Spanish, and tones
 * - `cart/` What the customer takes, line by line. What it costs is reckoned in `core/cart-prices/`
 * - `lookup/` Finding a product by its code, its name or a short number
 * - `catalogue/` The shop's products on this device, so that the till sells without a network
 * - `payment-methods/` In which ways can customers pay, and in which order are they offered?
 * - `payments/` How this customer pays, and the change
 * - `selling/` The moment in which an order becomes a sale: once, whatever breaks
 * - `receipts/` What the customer gets in his hand
 * - `ledger/` Every sale on this device until it is in the shop's books
 * - `cashiers/` Who stands at the till? Signing in with name and password
 * - `own-cashiers/` Signing in at the till while the server can't be asked
 * - `shifts/` Opening the till, counting the cash, closing
 * - `screen/` Opening and leaving the till, and its settings
 */
export function start(): void {
  startVoice();
  startCart();
  startPaymentMethods();
  startPayments();
  startReceipts();
  startOwnCashiers();
  startCashiers();
  startLedger();
  startShifts();
  startSelling();
  startCatalogue();
  startLookup();
  // Publishes the till: from now on it can be opened.
  startScreen();
}
