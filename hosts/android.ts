/**
 * Stands in for the phone app in a desktop browser and in tests: `npm start -- --host android` puts it before the
 * page's own scripts. Whatever the app keeps in its files lies in the browser's storage, so a reload tests recovery.
 */
import { openAndroidBridge, showTextZoom } from './android-bridge';
import { androidUserAgent, isSunmi, pretendUserAgent } from './device';
import { beginAnewAfterPowerCut } from './disk';
import { gallery } from './gallery';
import { openIdentityPort } from './identity/open';
import { keepPages } from './kept-pages';
import { openLabelPort } from './label-port/open';
import { labelCounts, labels } from './label-printers/printed-labels';
import { openOutsideAddresses } from './outside-addresses';
import { spoken } from './payment-speech';
import { openReceiptPort, printed } from './receipts/printer';
import { scanner } from './scanner';

pretendUserAgent(androidUserAgent);
void beginAnewAfterPowerCut();
window.VarnoAndroid = openAndroidBridge();
window.VarnoNative = openIdentityPort();
window.VarnoPrinters = openLabelPort();
window.standIn = { ...scanner, printed, labels, labelCounts, spoken, gallery };
if (isSunmi) window.VarnoReceiptPrinter = openReceiptPort();
showTextZoom();
void keepPages();
openOutsideAddresses();
window.addEventListener('load', () => window.dispatchEvent(new Event('varno-native-ready')));
