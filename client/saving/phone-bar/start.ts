/*
 * Puts the save bar into the Android app's product editor and keeps its printer state current.
 * startPhoneBar offers the scanner service in any case, but goes on only with the app, the
 * editor's form and dialog, and a built bar. After that, changes of the form or dialog and events
 * of the page or database call sync, refreshConnection or both, and a timer asks for the
 * connection every two seconds while it matters.
 */
import { databaseChangeEvent } from '../../core/host/change-stream';
import { isAndroidApp, isSunmiHandheldMode } from '../../core/host/mode';
import { editorDialog, editorForm, isEditorOpen } from '../../core/navigation/product-editor';
import { provide, services } from '../../core/services';
import { complete } from './after-save';
import { resolve, showBar, sync } from './bar';
import { checkSoon, forgetPreparation, refreshConnection } from './connection';
import { reopenScanner, startContinuousSwitch } from './continuous-scan';
import { buildPhoneBar } from './keys';
import { forgetPrinter } from './printer';
import { countInputs, pressBluetooth } from './printer-wait';

/** The phone app's own save keys: with a label or without, and on to the next product. */

const checkMs = 2000;
const formMarks = ['product-loaded', 'mode', 'barcode', 'offline-create', 'offline-draft', 'backup-first-phase'];

function follow(form: HTMLFormElement, dialog: HTMLDialogElement): void {
  countInputs(form);
  // Several marks set in one go lead to one callback, which runs after the code that set them.
  new MutationObserver(() => {
    sync();
    if (isEditorOpen() && form.dataset.productLoaded === 'true') void refreshConnection();
  }).observe(form, { attributeFilter: formMarks.map((mark) => `data-${mark}`) });
  new MutationObserver(() => {
    forgetPreparation();
    sync();
  }).observe(dialog, { attributeFilter: ['open'] });
  document.addEventListener('visibilitychange', () => void refreshConnection());
  document.addEventListener(databaseChangeEvent, () => {
    // This leaves printer.wait alone: a wait under way ends by itself once openProductKey contains
    // another cache key.
    forgetPrinter(services.posProductMetadataCacheKey());
    void refreshConnection();
  });
  window.addEventListener('varno-sunmi-handheld-change', () => {
    checkSoon();
    sync();
    void refreshConnection();
  });
}

function checkAgainAndAgain(): void {
  const check = (): void => {
    if (isEditorOpen() || isSunmiHandheldMode()) void refreshConnection();
  };
  let timer = setInterval(check, checkMs);
  window.addEventListener('pagehide', () => clearInterval(timer));
  window.addEventListener('pageshow', () => {
    // pageshow also fires on the first load, when the timer already runs. Without this a second
    // timer would run beside it, and pagehide could stop only the newer one.
    clearInterval(timer);
    timer = setInterval(check, checkMs);
  });
}

export function startPhoneBar(): void {
  provide({ reopenScannerAfterDeferredSave: reopenScanner });
  const [form, dialog] = [editorForm(), editorDialog()];
  const bar = isAndroidApp() && form && dialog ? buildPhoneBar() : null;
  if (!bar || !form || !dialog) return;
  window.VarnoAndroidProductActions = { sync, resolve, complete, refreshConnection };
  showBar(bar);
  startContinuousSwitch(bar.continuous);
  bar.keys.bluetooth.addEventListener('click', () => void pressBluetooth(bar.keys.bluetooth));
  follow(form, dialog);
  sync();
  void refreshConnection();
  checkAgainAndAgain();
}
