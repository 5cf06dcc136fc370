/*
 * Reads the camera's picture again and again while the scanner is open and passes on what it
 * finds. Each round plans the next one with a timer once it is done, so two never overlap, and a
 * failed round only leaves a message. The generation names the camera a round belongs to and is
 * checked again after each wait, because the scanner may have been closed meanwhile.
 */
import { isAbortError } from '../../core/connection-errors';
import { $ } from '../../core/dom';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { validatedBarcodeFrameCodes } from '../scanned-code';
import { decodeBarcodeFrame } from './reading';
import type { ScanFrame } from './services';

const pauseCheckMs = 120;
const readFailed = '这一帧没有读成，正在继续扫描…';

/** Why the phone's own reader can't read; it tries again with each picture. */
const decoderError = (): string | undefined => window.VarnoLocalBarcodeDecoder?.diagnostics().error;

/** As fast as the reader is; a request needs its time. */
function nextFrameMs(): number {
  // The order counts: a platform detector is used before a local decoder, so its pace applies even
  // if both are there.
  if (state.barcodeDetector) return 180;
  const decoder = window.VarnoLocalBarcodeDecoder;
  if (!decoder || decoderError()) return 650;
  return decoder.engine === 'compiled' ? 64 : 180;
}

/** Stays until a picture has been read. */
let shownFailure = '';

function showFailure(message: string): void {
  const status = $('#barcodeScannerStatus');
  // Others write there too.
  if (status && (message || status.textContent === shownFailure)) status.textContent = message;
  shownFailure = message;
}

function readLater(generation: number, waitMs: number): void {
  window.clearTimeout(state.barcodeScanLoopTimer);
  state.barcodeScanLoopTimer = window.setTimeout(() => void scanBarcodeVideoFrame(generation), waitMs);
}

export async function scanBarcodeVideoFrame(generation: number): Promise<void> {
  const isRunning = (): boolean => services.barcodeScannerVisible(generation);
  if (!isRunning() || state.barcodeScanDecoding || state.barcodeScanAccepting) return;
  // During the pause no picture is taken; the loop only looks again every 120 ms.
  if (services.barcodeScanSafetySeconds() > 0) {
    services.renderBarcodeScanSafetyCountdown();
    readLater(generation, pauseCheckMs);
    return;
  }
  state.barcodeScanDecoding = true;
  try {
    const frame = await decodeBarcodeFrame(generation);
    if (frame && isRunning()) await handOver(frame, generation);
    if (shownFailure && isRunning()) showFailure('');
  } catch (error) {
    if (isRunning() && !isAbortError(error)) showFailure(decoderError() ?? readFailed);
  }
  // Whoever has closed the scanner or changed the camera has cleared the marks, and perhaps set them anew.
  if (!isRunning()) return;
  state.barcodeScanDecoding = false;
  readLater(generation, nextFrameMs());
}

async function handOver(whole: ScanFrame, generation: number): Promise<void> {
  services.markBarcodeScanTiming('decodeMs', generation);
  const { barcodeScanAbort: session, barcodeScanOptions: options } = state;
  const signal = session?.signal;
  // A new session has another controller, so an older round sees that it is outdated even if its
  // own signal was never aborted.
  const isCurrent = (): boolean => state.barcodeScanAbort === session && !signal?.aborted;
  const target = state.barcodeScanTarget ?? 'inquiry';
  const panel = $('#barcodeScannerDialog');
  const frame = (await window.VarnoCameraQr?.prepare(whole, { target, panel, signal, isCurrent })) ?? whole;
  if (!services.barcodeScannerVisible(generation)) return;
  if (!options?.onCodes) {
    const [code] = validatedBarcodeFrameCodes(frame, target);
    if (code) await services.acceptScannedBarcode(code, generation);
    return;
  }
  const codes = frame.codes.filter((code) => options.validate?.(code) ?? true);
  // A continuous scan is told of empty pictures too; otherwise the loop just tries the next one.
  if (codes.length === 0 && !options.continuous) return;
  await options.onCodes(codes, { ...frame, signal, isCurrent });
  // Reached only if the callback succeeded: when it rejects, the scanner stays open and scanning
  // goes on. Leaving the option out doesn't close it either.
  if (options.continuous === false && services.barcodeScannerVisible(generation)) services.stopBarcodeScanner();
}
