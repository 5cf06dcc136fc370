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
 * The till. Each room binds its own controls and calls only those above it; all of them stand on `session/`: whose till
 * this is, the way to the server, the line of messages, what this device keeps.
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
