/*
 * Decides what a press of the print-and-save key does: save at once, wait for the printer, or say
 * why neither happens. pressBluetooth saves when nothing blocks the key; otherwise, in Sunmi
 * handheld mode or without a connection, waitForPrinter polls through untilReady. In handheld mode
 * a successful wait goes on to save; elsewhere it only asks for another press. The shared
 * printer.wait allows one wait at a time, and the inputs counter shows whether the form changed
 * meanwhile.
 */
import { isSunmiHandheldMode } from '../../core/host/mode';
import { editorDialog, editorForm, isEditorOpen } from '../../core/navigation/product-editor';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { resolve, sync } from './bar';
import { forgetPreparation, messageOf, refreshConnection } from './connection';
import { labelMode, openProductKey, printer, printerComplaint } from './printer';

/** The printer's key was pressed before the printer was ready. */

const longestWaitMs = 20_000;
const betweenChecksMs = 500;
const texts = {
  saves: '正在准备打印机，准备好后将自动打印并保存。',
  asks: '正在连接打印机，连接好后会提示您。',
  connected: '打印机已连接，请再次点击“蓝牙打印保存”。本次尚未保存或打印。',
  notReady: '价签还没有准备好，请稍后再试。',
  notConnected: '打印机重连未完成，请检查打印机和蓝牙后重试。',
  changed: '商品内容已修改，请重新点击打印保存。',
};

/** Whatever is typed after the press wasn't meant by it. */
let inputs = 0;

export function countInputs(form: HTMLFormElement): void {
  // Capturing on the form counts an event even when a field's own handler stops it from bubbling.
  for (const type of ['input', 'change']) form.addEventListener(type, () => (inputs += 1), true);
}

export async function save(key: HTMLButtonElement): Promise<void> {
  try {
    await services.savePosProduct(key);
  } catch (error) {
    services.reportPosProductSaveFailure(error);
  }
}

const pause = (): Promise<void> => new Promise((done) => setTimeout(done, betweenChecksMs));

/**
 * A new product is ready as soon as the printer is connected, since labelMode answers 'legacy' for
 * it.
 */
const isReady = (form: HTMLFormElement, key: HTMLButtonElement): boolean =>
  printer.isConnected && (resolve(key)?.staging === true || labelMode(form) !== 'preparing');

/** True when the printer is ready; false when nobody waits for it any more. */
async function untilReady(form: HTMLFormElement, key: HTMLButtonElement, isCurrent: () => boolean): Promise<boolean> {
  const end = performance.now() + longestWaitMs;
  // Pauses of 500 ms leave room for about 40 checks in 20 seconds, fewer when refreshConnection is
  // slow. The limit is looked at only between rounds.
  while (performance.now() < end) {
    if (!isCurrent()) return false;
    await refreshConnection();
    // The product, the page or the input may have changed during the refresh, so its result counts
    // only after this second look.
    if (!isCurrent()) return false;
    if (printer.isConnected && printer.printError && form.dataset.mode !== 'create')
      throw new Error(printer.printError);
    if (isReady(form, key)) return true;
    await pause();
  }
  throw new Error(printer.checkError || (printer.isConnected ? texts.notReady : texts.notConnected));
}

async function waitForPrinter(form: HTMLFormElement, key: HTMLButtonElement, savesItself: boolean): Promise<void> {
  if (printer.wait) return;
  const own = new AbortController();
  const [product, typed] = [openProductKey(), inputs];
  const isUntouched = (): boolean => !savesItself || (isSunmiHandheldMode() && inputs === typed);
  const isCurrent = (): boolean =>
    printer.wait === own &&
    isEditorOpen() &&
    !document.hidden &&
    product === openProductKey() &&
    state.posEditorSavePending !== true &&
    isUntouched();
  printer.wait = own;
  forgetPreparation();
  sync();
  services.notice(savesItself ? texts.saves : texts.asks);
  let saves = false;
  try {
    if (await untilReady(form, key, isCurrent)) {
      if (savesItself) saves = true;
      else services.notice(texts.connected);
    }
  } catch (error) {
    // isCurrent compares printer.wait with own, so it must be asked before the finally block
    // clears it.
    if (isCurrent()) services.notice(messageOf(error, texts.notConnected), true);
  } finally {
    printer.wait = null;
    sync();
  }
  // The wait is cleared and the bar synced before this, so the key is judged as it stands now. A
  // key that resolves to nothing doesn't save.
  if (saves && !key.disabled && resolve(key)?.blocked === false) await save(key);
  else if (savesItself && isEditorOpen() && inputs !== typed) services.notice(texts.changed);
}

export async function pressBluetooth(key: HTMLButtonElement): Promise<void> {
  const form = editorForm();
  if (!form || key.disabled || !editorDialog()?.open) return;
  const isBlocked = form.dataset.queuedCreateTarget === undefined && resolve(key)?.blocked === true;
  if (!isBlocked) await save(key);
  else if (isSunmiHandheldMode() || !printer.isConnected) await waitForPrinter(form, key, isSunmiHandheldMode());
  else {
    services.notice(printerComplaint() || texts.notReady, true);
    forgetPreparation();
    await refreshConnection();
  }
}
