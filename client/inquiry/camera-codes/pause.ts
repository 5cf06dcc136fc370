import { $ } from '../../core/dom';
import { state } from '../../core/state';

/** Between two codes the hand needs time to go from one product to the next. */

const renderMs = 100;

export function startPause(ms: number): void {
  state.barcodeScanSafetyUntil = ms > 0 ? Date.now() + ms : 0;
}

export function barcodeScanSafetySeconds(): number {
  return Math.max(0, Math.ceil(((state.barcodeScanSafetyUntil ?? 0) - Date.now()) / 1000));
}

/** True while the pause lasts; then what was kept for the status line is said. */
export function renderBarcodeScanSafetyCountdown(): boolean {
  window.clearTimeout(state.barcodeScanSafetyTimer);
  const seconds = barcodeScanSafetySeconds();
  const isPausing = seconds > 0;
  $('#barcodeScannerSafetyCountdown')?.replaceChildren(isPausing ? `请稍候 ${seconds}秒` : '');
  $('#barcodeScannerStatus')?.replaceChildren(isPausing ? '' : (state.barcodeScanPendingStatus ?? ''));
  if (isPausing) state.barcodeScanSafetyTimer = window.setTimeout(renderBarcodeScanSafetyCountdown, renderMs);
  else state.barcodeScanSafetyUntil = 0;
  return isPausing;
}

export function clearBarcodeScanSafetyGuard(): void {
  window.clearTimeout(state.barcodeScanSafetyTimer);
  state.barcodeScanSafetyUntil = 0;
  state.barcodeScanPendingStatus = '';
  $('#barcodeScannerSafetyCountdown')?.replaceChildren();
}
