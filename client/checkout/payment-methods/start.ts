import { publishPaymentIcons } from './icons';
import { publishLegacyKeys } from './legacy-keys';
import { enabledMethods, gridColumns, isValidPlatformPolicy, methodOrder, paymentOrder, thisPlatform } from './order';
import { createPaymentOrderEditor } from './order-editor';

/** What the shop's ways to pay are called, and in which order it takes them: for the till, its settings and reports. */
export function startPaymentMethods(): void {
  publishPaymentIcons();
  publishLegacyKeys();
  document.documentElement.dataset.paymentGridColumns = String(gridColumns());
  window.VarnoPaymentOrder = Object.freeze({
    order: paymentOrder,
    platform: thisPlatform,
    columns: gridColumns,
    validPlatformPolicy: isValidPlatformPolicy,
    enabledForPolicy: enabledMethods,
    forPolicy: methodOrder,
    editor: createPaymentOrderEditor,
  });
}
