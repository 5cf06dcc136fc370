/*
 * Draws the state of a batch scan into the page: counts, status line, feedback box and keys. Data
 * flows one way, from the gate through renderGate, which scanning.ts calls after each change, to
 * small writers that do nothing when their element is absent. showStart puts the display back to
 * its beginning before any gate exists. What must outlive a single drawing, the last saved label
 * and the last result, is kept on the scan and not here.
 */
import type { ScaleRegistered } from '../../../contract/scale-labels';
import { $, html, setHtml } from '../../core/dom';
import type { ScanGate } from '../scale-labels-core/scan-gate';
import { formatMinor, formatScaleTime } from '../scale-labels-page/formats';
import { joined, unknownProduct } from '../scale-labels-page/words';
import { type BatchScan, currentScan } from './batch';

/** What the user sees below the camera's picture, from an arm's length. */

const saving = '正在保存，摄像头继续识别；请确认待保存数量归零后离开。';
const ready = '已全部保存，可以继续扫描或关闭。';
const undoing = '正在撤销…';
const retryHint = '请点“重试保存”。';

const write = (selector: string, text: string): void => $(selector)?.replaceChildren(text);

export const showScanStatus = (text: string): void => write('#scaleScanStatus', text);
export const showFrame = (text: string): void => write('#scaleFrameStatus', text);
/**
 * The feedback box is shared with showSaved, so its green state has to go before guidance is
 * written there.
 */
export const showGuidance = (text: string): void => {
  $('#scaleScanFeedback')?.classList.remove('saved');
  write('#scaleScanFeedback', text);
};

function allow(selector: string, isAllowed: boolean): void {
  const key = $<HTMLButtonElement>(selector);
  if (key) key.disabled = !isAllowed;
}

function showCount(saved: number, waiting: number): void {
  setHtml(
    $('#scaleScanCount'),
    html`已确认 <b>${saved}</b> 张 · 待保存 <b class="${waiting > 0 && 'waiting'}">${waiting}</b> 张`,
  );
}

export function showStart(): void {
  showScanStatus('正在准备扫描…');
  showGuidance('对准整批标签，清晰识别后自动纳入，无需两秒等待。');
  write('#scaleScanCount', '已确认 0 张');
  showFrame('');
  allow('#scaleUndo', false);
  allow('#scaleNextBatch', false);
  $('#scaleRetry')?.setAttribute('hidden', '');
}

/** Nobody looks at the screen while he holds the camera over a tray. */
function confirmByTouch(): void {
  const feedback = window.lumatraInteractionFeedback;
  const settings = feedback?.getSettings();
  if (settings?.soundEnabled) feedback?.playTapSound();
  if (settings?.hapticEnabled) feedback?.vibrate();
}

function showSaved({ product_name, amount_minor, created_at }: ScaleRegistered['label']): void {
  const box = $('#scaleScanFeedback');
  box?.classList.add('saved');
  const what = joined(product_name || unknownProduct, formatMinor(amount_minor));
  const time = html`<span class="scale-time">${formatScaleTime(created_at)}</span>`;
  setHtml(box, html`<b>✓ 已纳入系统</b><span>${what} · ${time}</span>`);
  confirmByTouch();
}

function statusOf({ mode, error }: ScanGate<ScaleRegistered>): string {
  if (mode === 'undoing') return undoing;
  // The error gets a full stop only if it doesn't end a sentence already: "A" becomes "A。" and
  // then the hint, while "A。" takes the hint directly.
  if (mode === 'paused') return `${error}${/[。！？]$/.test(error) ? '' : '。'}${retryHint}`;
  return error || (mode === 'saving' ? saving : ready);
}

/** After every change of the labels that wait. */
export function renderGate(scan: BatchScan, gate: ScanGate<ScaleRegistered>): void {
  // Late reports of an ended or replaced scan must not touch the display. A gate that reports
  // while it is being constructed isn't yet scan.gate either, so openGate draws once by itself
  // after assigning it.
  if (scan !== currentScan() || gate !== scan.gate || gate.mode === 'closed') return;
  // Results are compared by identity. A gate reports many changes with the same result, and
  // without lastResult the sound and vibration would come again with each of them.
  if (gate.result && gate.result !== scan.lastResult) {
    scan.lastResult = gate.result;
    scan.last = gate.result.label;
    showSaved(scan.last);
  }
  $('#scaleRetry')?.toggleAttribute('hidden', gate.mode !== 'paused');
  allow('#scaleUndo', gate.mode === 'ready' && scan.last !== null);
  allow('#scaleNextBatch', gate.mode === 'ready');
  showCount(gate.count, gate.queue.length);
  showScanStatus(statusOf(gate));
}
