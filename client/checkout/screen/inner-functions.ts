import { cartPricing, cartTotals } from '../../core/cart-prices/cart';
import { isPromotionActive } from '../../core/cart-prices/in-force';
import { calculateLinePromotion } from '../../core/cart-prices/line';
import { addNoBarcodeItemFromEntry } from '../cart/adding';
import { defaultManualItemName, scalePricedProduct } from '../cart/records';
import { shouldTryLiveDatabase, statusIndicatesLiveDatabase } from '../catalogue/status';
import { nativePresent } from '../ledger/native-ledger';
import { saveLocalTransaction } from '../ledger/sale';
import { markReceiptSynced } from '../ledger/sending';
import { barcodeLookupCandidates, isOutageBarcode, scaleBarcodeDetails } from '../lookup/codes';
import { compareShortCodeProducts } from '../lookup/search-rules';
import { refreshPaymentPolicy, validPaymentPolicy } from '../payment-methods/policy';
import { methodPaymentAmounts, paymentAmounts } from '../payments/amounts';
import { paymentLedgerRows } from '../payments/ledger-rows';
import { strictPaymentCents } from '../payments/typed-amount';
import { receiptMatchesScope } from '../session/belonging';
import { clearMessage, setMessage } from '../session/message';
import { hasAuthorizedDatabaseScope, resetStateForCurrentScope, scopeIdentityKey } from '../session/scope';
import { formatMoney, moneyMagnitudeClass } from '../session/shown';
import { parseMoney, toCents } from '../session/typed-money';
import { renderShiftPaymentTotals } from '../shifts/panel-drawing';
import { spanishAmountSpeech, spanishInteger } from '../voice/spanish-amounts';
import { speechRateValue } from '../voice/speech-settings';
import {
  playDecreaseItemTone,
  playDeleteItemTone,
  playPaymentSuccessTone,
  playScanSuccessTone,
  prepareScanSuccessTone,
} from '../voice/tones';
import { chooseSpeechVoice, speechPresets } from '../voice/voices';
import { closeOutageSettings, openOutageSettings } from './settings';
import { lockMobileCheckoutViewport, unlockMobileCheckoutViewport } from './viewport';

/** What can be tried out by hand at a till that runs, in the console or by a test of the whole page. */
export const innerFunctions = {
  cartPricing,
  saveLocalTransaction,
  markReceiptSynced,
  nativePresent,
  parseMoney,
  toCents,
  formatMoney,
  moneyMagnitudeClass,
  cartTotals,
  isOutageBarcode,
  isPromotionActive,
  calculateLinePromotion,
  spanishInteger,
  spanishAmountSpeech,
  speechPresets,
  chooseSpeechVoice,
  speechRateValue,
  prepareScanSuccessTone,
  playScanSuccessTone,
  playDecreaseItemTone,
  playDeleteItemTone,
  playPaymentSuccessTone,
  shouldTryLiveDatabase,
  statusIndicatesLiveDatabase,
  hasAuthorizedDatabaseScope,
  scopeIdentityKey,
  receiptMatchesScope,
  resetStateForCurrentScope,
  lockMobileCheckoutViewport,
  unlockMobileCheckoutViewport,
  openOutageSettings,
  closeOutageSettings,
  addNoBarcodeItemFromEntry,
  compareShortCodeProducts,
  paymentAmounts,
  methodPaymentAmounts,
  paymentLedgerRows,
  validPaymentPolicy,
  refreshPaymentPolicy,
  strictPaymentCents,
  renderShiftPaymentTotals,
  scaleBarcodeDetails,
  scalePricedProduct,
  barcodeLookupCandidates,
  setMessage,
  clearMessage,
  defaultManualItemName,
} as const;
