/*
 * Builds the object through which the page talks to the phone app, mostly by wrapping functions of
 * the neighbouring modules in `answering`. The backup methods, the drafts and the storage reports
 * share one `ProductCopies`, so a draft is saved against the same copy that the page searches.
 * Settings such as the text zoom are kept as records and therefore outlast the object.
 */
import type { AndroidBridge } from '../client/core/host/bridges';
import { deviceInfo, isSunmi, networkInfo, versionInfo } from './device';
import { savingToGallery } from './gallery';
import { paymentSpeech } from './payment-speech';
import { openPriceKeyboard } from './price-keyboard';
import { ProductCopies } from './products/copy';
import { deleteDraft, keepFailedSave, listDrafts, markDraft, readDraft, saveDraft } from './products/drafts';
import { answering, readRecord, writeRecord } from './records';
import { checkpointJob, listJobs, readJob, removeJob, saveJob, transitionJob } from './save-jobs';
import { setScanOptions } from './scanner';
import { verifySigned } from './signatures';
import { openStorageReports } from './storage';
import { checkForUpdates, downloadLatestUpdate, installReadyUpdate, requestLatestRelease } from './updates';

/** What the app puts on the page. */
export function openAndroidBridge(): AndroidBridge {
  // Belongs to this one bridge. Opening a second bridge starts with new copies that know only what
  // is stored, which is how the tests imitate a reload.
  const copies = new ProductCopies();
  // `setSunmiScanOptions` is left out altogether on other devices, so its presence tells the page
  // which kind it runs on.
  return {
    getVersionInfo: answering(versionInfo),
    getDeviceInfo: answering(deviceInfo),
    getNetworkInfo: answering(networkInfo),
    checkForUpdates,
    downloadLatestUpdate,
    installReadyUpdate,
    requestLatestRelease,
    verifyOfflineAuthorizationLease: verifySigned,
    log: (text) => console.debug(text),

    getMotionProfile: answering(() => ({ tier: 'standard' })),
    // The system's zoom is fixed; only the app's own can be changed here.
    getSystemTextZoom: () => 100,
    // 0 means that no zoom has been chosen, and `showTextZoom` then shows 100 %.
    getAppTextZoom: () => readRecord('text-zoom', 0),
    // The record is written first because `showTextZoom` reads it from there; the other way round
    // the page would show the zoom chosen before.
    setAppTextZoom(percent) {
      writeRecord('text-zoom', percent);
      showTextZoom();
    },
    // Some browsers have no `vibrate`. The answer is true there too, so the page can't learn from
    // it whether anything moved.
    vibrate(milliseconds) {
      navigator.vibrate?.(milliseconds);
      return true;
    },
    // The page has the same sounds.
    playTapSound: () => false,
    ...openPriceKeyboard(),
    // Accepts the call and changes nothing.
    setTextEditFocus: () => {},
    ...paymentSpeech,
    ...savingToGallery,
    ...openStorageReports(copies),
    ...(isSunmi ? { setSunmiScanOptions: answering(setScanOptions) } : {}),

    getProductBackupStatus: answering((resourceId: string) => copies.status(resourceId)),
    applyProductBackupPage: answering((resourceId: string, page: string) => copies.applyPage(resourceId, page)),
    rebuildProductBackup: answering((resourceId: string) => copies.rebuild(resourceId)),
    getProductBackupDiagnostics: answering((resourceId: string) => copies.counts(resourceId)),
    getCheckoutBackupStatus: answering((resourceId: string) => copies.countsForTills(resourceId)),
    readProductBackupDetails: answering((resourceId: string, barcode: string) => copies.details(resourceId, barcode)),
    readProductBackupByBarcode: answering((resourceId: string, barcode: string) => ({
      product: copies.product(resourceId, barcode),
    })),
    searchProductBackupProductsPage: answering((resourceId: string, query: string, offset: number, limit: number) =>
      copies.search(resourceId, query, offset, limit),
    ),

    saveProductDraft: answering(
      (resourceId: string, userId: string, deviceId: string, barcode: string, changes: string) =>
        saveDraft(copies.product(resourceId, barcode), resourceId, userId, deviceId, barcode, changes),
    ),
    saveFailedProductDraft: answering(keepFailedSave),
    readProductDraft: answering(readDraft),
    listProductDrafts: answering(listDrafts),
    markProductDraft: answering(markDraft),
    deleteProductDraft: answering(deleteDraft),

    saveProductSaveJob: answering(saveJob),
    listProductSaveJobs: answering(listJobs),
    readProductSaveJob: answering(readJob),
    transitionProductSaveJob: answering(transitionJob),
    checkpointProductSaveJob: answering(checkpointJob),
    removeProductSaveJob: answering(removeJob),
    discardEditingProductSaveJob: answering(removeJob),
  };
}

/** The app enlarges letters and nothing else. A desktop browser does so while it shows the page as on a phone. */
export function showTextZoom(): void {
  // A stored 125 gives "125%", a stored 0 gives "100%". It runs at the start as well, so a chosen
  // zoom is back after a reload.
  document.documentElement.style.setProperty('text-size-adjust', `${readRecord('text-zoom', 0) || 100}%`);
}
