import { $ } from '../../core/dom';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { takeEvent } from '../../core/taken-event';
import { endStepBack, followHistory } from './history';
import { isCovered, scannerPanel, showTiming } from './panel';

/** What the user and the page do to close the scanner. They are heard before anything that lies below it. */

const edgePx = 20;
const swipePx = 75;
const tapsMs = 900;

const close = (): void => services.stopBarcodeScanner();
const isOpen = (): boolean => Boolean(state.barcodeScannerPhase);
const isRunning = (): boolean => state.barcodeScannerPhase === 'running';
/** A question that is asked over the camera's picture closes first. */
const isInFront = (): boolean => isOpen() && !(isRunning() && isCovered());

/** Tab stays in the panel: what lies below can't be seen. */
function keepFocus(event: KeyboardEvent): void {
  const panel = scannerPanel();
  const controls = [...(panel?.querySelectorAll<HTMLElement>('button, input, select, textarea') ?? [])].filter(
    (control) => !control.matches(':disabled') && control.checkVisibility(),
  );
  const [first, last] = [controls[0], controls.at(-1)];
  const { activeElement } = document;
  const leaves = event.shiftKey ? [first, panel] : [last];
  if (!leaves.some((edge) => edge === activeElement)) return;
  event.preventDefault();
  (event.shiftKey ? last : first)?.focus();
}

function followKeys(event: KeyboardEvent): void {
  if (event.key === 'Escape' && isInFront()) {
    takeEvent(event);
    close();
  } else if (event.key === 'Tab' && isRunning()) keepFocus(event);
}

function followCancel(event: Event): void {
  if (!isInFront()) return;
  takeEvent(event);
  close();
}

/** As on the phone's other pages: a finger that comes in from the side goes back. */
function followSwipes(): void {
  let began: PointerEvent | null = null;
  window.addEventListener('pointerdown', (event) => {
    const isAtEdge = event.clientX <= edgePx || event.clientX >= window.innerWidth - edgePx;
    began = isRunning() && event.isPrimary && isAtEdge ? event : null;
  });
  window.addEventListener('pointerup', (event) => {
    const start = began?.pointerId === event.pointerId ? began : null;
    began = null;
    if (!start || !isRunning()) return;
    const inwards = (event.clientX - start.clientX) * (start.clientX <= edgePx ? 1 : -1);
    if (inwards >= swipePx && inwards > 2 * Math.abs(event.clientY - start.clientY)) close();
  });
  window.addEventListener('pointercancel', () => {
    began = null;
  });
}

/** Three quick taps on the title show how long the camera took. */
function followTaps(): void {
  let taps: { readonly at: number; readonly generation: number }[] = [];
  $('#barcodeScannerTitle')?.addEventListener('click', () => {
    const at = performance.now();
    const generation = state.barcodeCameraGeneration;
    const recent = taps.filter((tap) => tap.generation === generation && at - tap.at <= tapsMs);
    taps = isRunning() ? [...recent, { at, generation }] : [];
    if (taps.length < 3) return;
    taps = [];
    showTiming($('#barcodeScannerTiming')?.hidden === true);
  });
}

export function followClosing(): void {
  $('#closeBarcodeScanner')?.addEventListener('click', close);
  window.addEventListener('keydown', followKeys, true);
  window.addEventListener('cancel', followCancel, true);
  document.addEventListener('visibilitychange', () => {
    if (document.hidden && isOpen()) close();
  });
  // A step back now would lead away from where the user is going.
  window.addEventListener('pagehide', () => {
    services.stopBarcodeScanner({ historyBack: false });
    endStepBack();
  });
  followHistory();
  followSwipes();
  followTaps();
}
