/*
 * Takes the scanner from a request to a shown picture and back to nothing. openBarcodeScanner
 * claims the shared state for one target, prepares the panel and the history entry and starts the
 * camera; run shows the panel once a picture has been read; stopBarcodeScanner gives everything
 * back, after failures too. Each start carries the generation that was current when it began. Code
 * that has waited compares it with the state's before it goes on, so that a start that was
 * overtaken ends with false and leaves its successor alone.
 */
import { $ } from '../../core/dom';
import { services } from '../../core/services';
import { state } from '../../core/state';
import {
  hideBarcodeScannerMissingProduct,
  hideBarcodeScannerProduct,
  prepareBatchScanFeedback,
} from '../camera-codes/cards';
import { clearBarcodeScanSafetyGuard, renderBarcodeScanSafetyCountdown, startPause } from '../camera-codes/pause';
import { preferredCamera } from '../camera-start/choice';
import { nextCamera } from '../camera-start/choice-rules';
import { barcodeStartErrorMessage, insecurePage, unsupportedCamera } from '../camera-start/messages';
import { awaitBarcodeCameraStep, barcodeCameraIsCurrent } from '../camera-start/operation';
import { releaseBarcodeCameraStream, startBarcodeCamera } from '../camera-start/stream';
import {
  beginBarcodeScanTiming,
  finishBarcodeCameraTiming,
  markBarcodeScanTiming,
  recordBarcodeCameraError,
} from '../camera-start/timing';
import { watchContainerOf } from './container';
import { enterHistory, leaveHistory } from './history';
import {
  hideBarcodeScannerPanel,
  isCovered,
  letPanelPrepare,
  returnContent,
  showRunningPanel,
  showStartingPanel,
  takeContent,
} from './panel';
import type { ScanOptions, ScanTarget } from './services';

/** One scanner for all purposes, open for one of them at a time. */

const firstReadLimitMs = 8000;
/**
 * Used when the caller names no formats; window.VarnoCameraQr, where present, may still change the
 * list for the target.
 */
const productFormats = ['ean_13', 'ean_8', 'upc_a', 'upc_e', 'code_128'];

/** The key of each screen that has one of its own, and the line that says why the scanner didn't open. */
const screens: Partial<Record<ScanTarget, readonly [key: string, statusLine: string]>> = {
  outage: ['#openOutageBarcodeScanner', '#outageCameraStatus'],
  'sales-details': ['#openSalesDetailsBarcodeScanner', '#salesDetailsCameraStatus'],
};

/**
 * The key does more than start the scanner: the panel is shown for it, its container is watched,
 * and it carries the busy mark.
 */
interface Opener {
  readonly key: HTMLElement | null;
  readonly statusLine: HTMLElement | null;
}

/**
 * What the caller passes wins over the table, and targets without an entry use the main pair:
 * "label" without options gets #openBarcodeScanner and #cameraStatus. Either may be null when the
 * page lacks it.
 */
function openerOf(target: ScanTarget, { button, statusElement }: ScanOptions): Opener {
  const [key, statusLine] = screens[target] ?? ['#openBarcodeScanner', '#cameraStatus'];
  return { key: button ?? $(key), statusLine: statusElement ?? $(statusLine) };
}

/**
 * Kept outside the opening because the mark is taken off in other places, by run once the picture
 * shows and by stopBarcodeScanner.
 */
let startingKey: HTMLElement | null = null;

/** The panel shows nothing until the camera does: the key says that it is coming. */
function markStarting(key: HTMLElement | null): void {
  startingKey?.classList.remove('is-request-busy');
  startingKey?.removeAttribute('aria-busy');
  startingKey = key;
  key?.classList.add('is-request-busy');
  key?.setAttribute('aria-busy', 'true');
}

/**
 * Gives false without asking for the camera when the page is hidden or another target has the
 * scanner. From the claim of the phase to holdOpening nothing is awaited, so a second call can't
 * slip in between.
 */
export async function openBarcodeScanner(target: ScanTarget = 'inquiry', options: ScanOptions = {}): Promise<boolean> {
  if (target === 'inquiry') prepareBatchScanFeedback();
  if (document.hidden) return false;
  if (state.barcodeScannerBackPending) return openAfterStepBack(target, options);
  if (state.barcodeScannerPhase) {
    // The same target gets the promise of the start under way, or true when the camera already
    // runs. Another target gets false and the open scanner stays as it is.
    return target === state.barcodeScanTarget && (state.barcodeCameraOpening ?? true);
  }
  // Clears whatever an earlier scanner left. It takes no step back, because that would arrive
  // after enterHistory below and remove the new entry. The generation is read only afterwards, so
  // that it belongs to the new start.
  stopBarcodeScanner({ historyBack: false });
  const generation = state.barcodeCameraGeneration;
  beginCamera(target);
  Object.assign(state, { barcodeScanTarget: target, barcodeScanOptions: options, barcodeScanPendingStatus: '' });
  state.barcodeScanAbort = new AbortController();
  startPause(options.safetyDelayMs ?? 0);
  const opener = openerOf(target, options);
  showStartingPanel(opener.key);
  if (options.contentElement) takeContent(options.contentElement);
  watchContainerOf(opener.key);
  enterHistory(generation);
  markStarting(opener.key);
  hideFailure();
  return holdOpening(start(generation, options, opener.statusLine));
}

/** While the camera starts, it is neither opened nor changed again. */
function holdOpening(opening: Promise<boolean>): Promise<boolean> {
  const generation = state.barcodeCameraGeneration;
  // An opening that ends late must not clear its successor's promise: if generation 4 ends when 5
  // has begun, the state keeps the promise of 5. Callers are given `held` and not `opening`, so by
  // the time they go on the state has been cleared.
  const held = opening.finally(() => {
    if (generation === state.barcodeCameraGeneration) state.barcodeCameraOpening = null;
  });
  state.barcodeCameraOpening = held;
  return held;
}

/** Else that step would take away the new scanner's own. */
async function openAfterStepBack(target: ScanTarget, options: ScanOptions): Promise<boolean> {
  // If something else opens or stops the scanner during the wait, the generation moves on and this
  // request gives up with false.
  const generation = state.barcodeCameraGeneration;
  await state.barcodeScannerBackPending?.arrived;
  return generation === state.barcodeCameraGeneration && openBarcodeScanner(target, options);
}

/**
 * Shared by opening and changing the camera. The abort controller made here covers one camera,
 * while barcodeScanAbort covers the whole scanner and outlives a change.
 */
function beginCamera(target: ScanTarget): void {
  state.barcodeScannerPhase = 'starting';
  state.barcodeCameraAbort = new AbortController();
  beginBarcodeScanTiming(target);
}

/**
 * Browsers leave out mediaDevices on insecure pages, so the page is judged first; the other way
 * round the user would be told that the camera isn't supported.
 */
function checkCamera(): void {
  const isLocal = ['localhost', '127.0.0.1'].includes(location.hostname);
  if (!window.isSecureContext && !isLocal) throw new Error(insecurePage);
  if (!navigator.mediaDevices?.getUserMedia) throw new Error(unsupportedCamera);
}

async function start(generation: number, options: ScanOptions, statusLine: HTMLElement | null): Promise<boolean> {
  try {
    checkCamera();
    const formats = options.formats ?? productFormats;
    const target = state.barcodeScanTarget ?? 'inquiry';
    await services.prepareBarcodeReading(window.VarnoCameraQr?.formats(formats, target) ?? formats);
    // An empty cameraId counts as none. Only a camera that the caller has named is remembered, not
    // the preferred one. The await keeps a failure inside this try; a bare return would let it
    // past the catch.
    return await run(generation, options.cameraId || preferredCamera(), Boolean(options.cameraId));
  } catch (error) {
    // A start that was stopped may fail as well, but by then there is nothing to report, and
    // stopping here would close the scanner that has taken its place.
    if (!barcodeCameraIsCurrent(generation)) return false;
    recordBarcodeCameraError(error, generation);
    stopBarcodeScanner();
    tellFailure(statusLine, barcodeStartErrorMessage(error));
    return false;
  }
}

/**
 * The text is kept along with the line, so that hideFailure hides only its own message and not one
 * that other code has written there since.
 */
let failure: { readonly line: HTMLElement; readonly message: string } | null = null;

function tellFailure(line: HTMLElement | null, message: string): void {
  if (line) {
    failure = { line, message };
    line.textContent = message;
    line.hidden = false;
    line.classList.remove('hidden');
  }
  // It may stand on another page than the one that is shown.
  if (!line?.checkVisibility()) services.notice(message, true);
}

/** It stands until the next try. */
function hideFailure(): void {
  if (failure && failure.line.textContent === failure.message) failure.line.classList.add('hidden');
  failure = null;
}

/** The panel shows once a picture has been read: from then on a code is taken as soon as it is seen. */
async function run(generation: number, cameraId: string, remember: boolean): Promise<boolean> {
  const camera = await startBarcodeCamera(cameraId, remember, generation);
  if (!camera || !barcodeCameraIsCurrent(generation)) return false;
  // What the first picture holds is ignored: it only proves that reading works. After eight
  // seconds without an answer the start fails.
  await awaitBarcodeCameraStep(services.decodeBarcodeFrame(generation), 'decode', generation, firstReadLimitMs);
  if (!barcodeCameraIsCurrent(generation)) return false;
  if (isCovered()) {
    stopBarcodeScanner();
    return false;
  }
  state.barcodeScannerPhase = 'running';
  if (state.barcodeScanTiming) state.barcodeScanTiming.stage = 'ready';
  markBarcodeScanTiming('totalMs', generation);
  finishBarcodeCameraTiming(generation);
  markStarting(null);
  showRunningPanel();
  renderBarcodeScanSafetyCountdown();
  // Not awaited, so that the opening resolves now and not when the reading ends.
  void services.scanBarcodeVideoFrame(generation);
  return true;
}

/**
 * Lets go of the stream only: target, options, the caller's controls and the history entry stay,
 * and onClose isn't called. Nothing happens while no scanner is open, while a start is under way,
 * or with fewer than two cameras.
 */
export async function switchBarcodeCamera(): Promise<boolean> {
  const { barcodeCameraDevices: cameras, barcodeCameraCurrentId: currentId, barcodeScanTarget: target } = state;
  const next = nextCamera(cameras, currentId);
  if (!state.barcodeScannerPhase || state.barcodeCameraOpening || cameras.length < 2 || !next) return false;
  releaseBarcodeCameraStream();
  beginCamera(target ?? 'inquiry');
  letPanelPrepare();
  return holdOpening(change(next.deviceId, state.barcodeCameraGeneration));
}

/**
 * The old camera is already gone when this runs, so a failure closes the whole scanner, and a
 * toast says why. The chosen camera is passed on to be remembered.
 */
async function change(cameraId: string, generation: number): Promise<boolean> {
  try {
    return await run(generation, cameraId, true);
  } catch (error) {
    if (!barcodeCameraIsCurrent(generation)) return false;
    recordBarcodeCameraError(error, generation);
    stopBarcodeScanner();
    services.notice(`镜头没有切换成功：${barcodeStartErrorMessage(error)}`, true);
    return false;
  }
}

/**
 * May be called at any time, also with nothing open: the clean-up then runs again, but onClose is
 * told only when there was a phase. Phase, options and target are read first because the steps
 * below clear them.
 */
export function stopBarcodeScanner({ historyBack = true }: { historyBack?: boolean } = {}): void {
  const { barcodeScannerPhase: phase, barcodeScanOptions: options, barcodeScanTarget: target } = state;
  const hasFoundNothing = Boolean(phase) && target === 'inquiry' && !state.barcodeScanAccepting;
  // Cleared before anything else, so that a stop called from one of the steps below finds no phase
  // and doesn't tell onClose a second time.
  state.barcodeScannerPhase = null;
  state.barcodeScanAbort?.abort();
  state.barcodeScanAbort = null;
  markStarting(null);
  releaseBarcodeCameraStream();
  clearBarcodeScanSafetyGuard();
  hideBarcodeScannerProduct();
  hideBarcodeScannerMissingProduct();
  state.barcodeScannerContainerWatch?.disconnect();
  state.barcodeScannerContainerWatch = null;
  returnContent();
  hideBarcodeScannerPanel();
  state.barcodeScanOptions = null;
  if (hasFoundNothing) window.VarnoAndroidInquiryFocus?.returned();
  // Comes after the panel, the controls and the options have been given back, so the caller finds
  // the scanner closed.
  if (phase) tellClosed(options?.onClose);
  if (historyBack) leaveHistory();
}

function tellClosed(onClose: (() => void) | undefined): void {
  try {
    onClose?.();
  } catch (error) {
    // The scanner has closed all the same.
    console.error(error);
  }
}
