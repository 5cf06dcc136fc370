import { $ } from '../../core/dom';
import { checkout } from '../state';

/** The customer pays: nobody may change what is in the cart. */
export const isPaymentBusy = (): boolean =>
  checkout.paymentCommitting === true ||
  $('#outagePaymentDialog[open]') !== null ||
  $('#confirmOutagePayment:disabled') !== null;

export const isCartLocked = (): boolean => checkout.deletionBusy === true || isPaymentBusy();
