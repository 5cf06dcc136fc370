/*
 * Puts a hint below the camera's picture and shows it when the scanner has run for a while without
 * a find. Changes in the panel, events of the video and the page, and a timer all lead to the same
 * refresh, which takes a snapshot, lets the state decide and shows or hides the paragraph. The
 * timer runs only while the camera is active; the other triggers start it again.
 */
import { $ } from '../../core/dom';
import { isAndroidApp } from '../../core/host/mode';
import { state as scan } from '../../core/state';
import { createState, type LensHintDiagnostics, type LensSnapshot } from './lens-hint-state';

interface LensHint {
  refresh(): void;
  dispose(): void;
  diagnostics(): LensHintDiagnostics;
}

declare global {
  interface Window {
    VarnoBarcodeScanHint?: LensHint | null;
  }
}

const hintText = '还没扫到？擦一擦镜头，离条码远一点再试。';
const refreshMs = 500;

const isShown = (selector: string): boolean => $(selector)?.checkVisibility() === true;

/** Helps who aims at a code and finds nothing. Only the phone app's reader tells when it last found one. */
export function mount(): LensHint | null {
  const panel = $('#barcodeScannerDialog');
  const video = $<HTMLVideoElement>('#barcodeScannerVideo');
  const area = video?.parentElement;
  if (!isAndroidApp() || !panel || !video || !area) return null;
  const hint = document.createElement('p');
  hint.className = 'barcode-scanner-lens-hint';
  hint.setAttribute('role', 'status');
  hint.setAttribute('aria-live', 'polite');
  hint.hidden = true;
  hint.textContent = hintText;
  // Placed before the watching starts, so adding it doesn't cause a refresh.
  area.after(hint);

  const state = createState();
  let hasLeft = false;
  let timer: number | undefined;

  // Without a scan session the abort check compares undefined with false, so the camera counts as
  // inactive.
  const snapshot = (): LensSnapshot => ({
    active:
      !hasLeft &&
      !document.hidden &&
      panel.isConnected &&
      !panel.matches('.hidden, .preparing, [aria-hidden="true"]') &&
      scan.barcodeScanAbort?.signal.aborted === false &&
      video.readyState >= HTMLMediaElement.HAVE_CURRENT_DATA &&
      area.classList.contains('camera-ready'),
    blocked:
      Boolean($('#barcodeScannerStatus')?.textContent?.trim()) ||
      isShown('#barcodeScannerProduct') ||
      isShown('#barcodeScannerMissingProduct'),
    session: video.srcObject,
    lastFound: window.VarnoLocalBarcodeDecoder?.diagnostics().lastFoundAt ?? 0,
  });

  function refresh(): void {
    const seen = snapshot();
    const isHidden = !state.update(seen, performance.now());
    // The panel is watched: only a real change may touch it.
    if (hint.hidden !== isHidden) hint.hidden = isHidden;
    // Time passing changes nothing in the page, so only the timer can notice that the threshold is
    // reached. A blocked hint keeps it running, as the count must begin again once the other
    // message is gone.
    if (seen.active) timer ??= window.setInterval(refresh, refreshMs);
    else stopChecking();
  }

  function stopChecking(): void {
    window.clearInterval(timer);
    timer = undefined;
  }

  const end = new AbortController();
  const { signal } = end;
  const watch = new MutationObserver(refresh);
  watch.observe(panel, {
    subtree: true,
    childList: true,
    characterData: true,
    attributes: true,
    attributeFilter: ['class', 'aria-hidden'],
  });
  // The video's stream and readiness change without a mutation that the observer could see.
  for (const name of ['loadeddata', 'playing', 'emptied']) video.addEventListener(name, refresh, { signal });
  document.addEventListener('visibilitychange', refresh, { signal });
  for (const name of ['pagehide', 'pageshow']) {
    const takeNote = (): void => {
      hasLeft = name === 'pagehide';
      refresh();
    };
    window.addEventListener(name, takeNote, { signal });
  }
  refresh();
  return {
    refresh,
    // Ends every source of a refresh before hiding the hint, so none can show it again.
    dispose() {
      end.abort();
      watch.disconnect();
      stopChecking();
      state.reset();
      hint.hidden = true;
    },
    diagnostics: state.diagnostics,
  };
}
