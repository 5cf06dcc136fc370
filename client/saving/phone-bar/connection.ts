/*
 * refreshConnection runs one round: it notices a change of scope, asks isDue whether to check,
 * stores the answer in the shared `printer` through take and redraws the bar with sync.
 * prepareLabel then goes on in the background. isChecking keeps checks from overlapping, and
 * answers that arrive after the scope or the product has changed are dropped. No interval is set
 * here, so the caller decides how often a round comes.
 */
import { isSunmiHandheldMode } from '../../core/host/mode';
import { barcodeOf, editorForm, isEditorOpen } from '../../core/navigation/product-editor';
import { services } from '../../core/services';
import type { PrinterConnectionState } from '../../label-print/services';
import { sync } from './bar';
import { forgetPrinter, labelMode, openProductKey, printer } from './printer';

/** Keeps the printer in view, and has the open product's label ready before the save. */

const closedCheckMs = 15_000;
const preparedMs = 60_000;
const notChecked = '打印机连接检查未完成，请重试';

let isChecking = false;
/**
 * Minus infinity makes the time since the last check infinite, so the 15 seconds never hold back
 * the first one.
 */
let checkedAt = Number.NEGATIVE_INFINITY;
let prepared = { product: '', at: 0 };

export const messageOf = (error: unknown, otherwise: string): string =>
  (error instanceof Error && error.message) || otherwise;

export function forgetPreparation(): void {
  prepared = { product: '', at: 0 };
}

/** The next check comes without delay. */
export function checkSoon(): void {
  checkedAt = Number.NEGATIVE_INFINITY;
}

/**
 * With the editor open each call is due, unless a check is running or the page is hidden. With it
 * closed only a handheld checks, and a connected printer rests for 15 seconds: checked at 20000, a
 * call at 30000 is refused and one at 35000 goes through. That yes also stores the time, so ask
 * only once per round.
 */
function isDue(): boolean {
  if (isChecking || document.hidden) return false;
  if (isEditorOpen()) return true;
  if (!isSunmiHandheldMode()) return false;
  if (printer.isConnected && performance.now() - checkedAt < closedCheckMs) return false;
  checkedAt = performance.now();
  return true;
}

/** With the fonts at hand the first label of the day comes as quickly as the others. */
function warmFonts(scope: string): void {
  const warm = (): void => {
    const isIdle = !isEditorOpen() && !document.hidden && printer.isConnected;
    // Asked again inside the callback, because the editor, the printer or the scope may have
    // changed before the idle moment came.
    if (isIdle && scope === services.posProductMetadataCacheKey()) {
      window.VarnoImmediateProductPrint?.warmFonts().catch(() => {});
    }
  };
  if ('requestIdleCallback' in window) requestIdleCallback(warm, { timeout: 1500 });
  else setTimeout(warm, 250);
}

function take({ connected, phase = '', transportWarm, immediateReady }: PrinterConnectionState, scope: string): void {
  const wasConnected = printer.isConnected;
  printer.isConnected = connected === true;
  // A warm transport without a connection is shown as 'checking-settings', for which the bar has a
  // text about restoring the connection.
  printer.phase = transportWarm && !connected ? 'checking-settings' : phase;
  printer.checkError = '';
  if (!wasConnected && printer.isConnected && !isEditorOpen() && isSunmiHandheldMode()) warmFonts(scope);
  const form = editorForm();
  // Only an explicit false counts; a missing immediateReady changes nothing. Forgetting the
  // preparation lets the prepareLabel that follows start again within the same minute.
  if (form && immediateReady === false && labelMode(form) === 'local') {
    window.VarnoImmediateProductPrint?.invalidate();
    forgetPreparation();
  }
}

async function prepareLabel(): Promise<void> {
  const form = editorForm();
  if (!form || !isEditorOpen() || !printer.isConnected || form.dataset.productLoaded !== 'true') return;
  const product = openProductKey();
  if (prepared.product === product && performance.now() - prepared.at < preparedMs) return;
  // Noted before the waiting begins, so that a round that comes meanwhile doesn't prepare the same
  // product twice. A failure clears it, and the next round tries again.
  prepared = { product, at: performance.now() };
  const immediate = window.VarnoImmediateProductPrint;
  const mayDraw = form.dataset.mode !== 'create' && immediate?.available() === true;
  try {
    // What the phone can't draw the server draws.
    if (!mayDraw || !(await immediate.prepare(barcodeOf(form)))) await window.VarnoLabelPrinting?.prepareEditorPrint();
    // The user may have opened another product meanwhile; its printError must not be touched by
    // this result.
    if (product !== openProductKey()) return;
    printer.printError = '';
  } catch (error) {
    if (product !== openProductKey()) return;
    forgetPreparation();
    printer.printError = messageOf(error, '价签没有准备好，请重试');
  }
  sync();
}

export async function refreshConnection(): Promise<void> {
  const scope = services.posProductMetadataCacheKey();
  if (printer.scope !== scope) {
    forgetPrinter(scope);
    // Lifts the 15 second rest, which belonged to the previous scope.
    checkSoon();
    sync();
  }
  if (!isDue()) return;
  isChecking = true;
  const isWanted = (): boolean =>
    scope === services.posProductMetadataCacheKey() && (isEditorOpen() || isSunmiHandheldMode());
  try {
    const answer = await window.VarnoLabelPrinting?.editorConnection();
    if (!isWanted()) return;
    take(answer ?? { connected: false }, scope);
    sync();
    // Not awaited, so isChecking is released while the label is still being prepared.
    void prepareLabel();
  } catch (error) {
    if (!isWanted()) return;
    printer.checkError = messageOf(error, notChecked);
    sync();
  } finally {
    // Also runs after the early returns above; without it no later round would be due.
    isChecking = false;
  }
}
