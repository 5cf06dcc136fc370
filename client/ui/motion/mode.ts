/*
 * Works out one motion state from the user's choice, the handheld switch, the system's wish, the
 * device's strength and whether the page is hidden or scanning. The sources of change lead to
 * apply(), which computes the state afresh, writes it as marks on the root element, updates the
 * settings and sends varnomotionchange if the mode or the pause differs. The marks double as the
 * memory of the last state.
 */
import { $, whenParsed } from '../../core/dom';
import { readBridgeRecord } from '../../core/host/bridges';
import { isAndroidApp } from '../../core/host/mode';
import { withMarkup } from '../../core/later-markup';
import { readText, writeText } from '../../core/storage';
import { followPage } from '../page-observer';
import type { MotionPreference, MotionState } from '../services';
import { deviceIsCapable, effectiveMotionMode, motionPreference } from './mode-rules';
import { buildMotionSettings, showMotionState } from './mode-settings';
import { followReducedMotion, prefersReducedMotion } from './preference';

const preferenceKey = 'varno.android.motion.v1';
const handheldKey = 'varno-sunmi-handheld-mode-v1';
const scannerSelector = '#barcodeScannerDialog';
const visibilityMarks = ['class', 'hidden', 'aria-hidden'];

let preference: MotionPreference = 'auto';
let capable = false;
/** Only for pages without the handheld module. */
let storedHandheld = false;

/**
 * A bridge call that throws gives undefined, so the start goes on without a tier.
 */
function hostTier(): unknown {
  try {
    return readBridgeRecord<{ tier: unknown }>(window.VarnoAndroid?.getMotionProfile?.()).tier;
  } catch {
    return undefined;
  }
}

/** The camera needs the device's whole strength. */
function scannerIsShown(): boolean {
  return $(scannerSelector)?.matches(':not([hidden], .hidden, [aria-hidden="true"])') ?? false;
}

function getState(): MotionState {
  // With ?? a module that answers false wins over a stored true.
  const handheld = Boolean(window.VarnoSunmiHandheld?.enabled?.() ?? storedHandheld);
  return {
    preference,
    handheld,
    mode: effectiveMotionMode({ preference, handheld, reducedBySystem: prefersReducedMotion(), capable }),
    paused: document.hidden || scannerIsShown(),
  };
}

function apply(): void {
  const state = getState();
  const marks = document.documentElement.dataset;
  // Compared before the marks are overwritten. Where they are still missing, as on a first run,
  // this is true and the event is sent.
  const changed = marks.varnoMotion !== state.mode || marks.varnoMotionPaused !== String(state.paused);
  marks.varnoMotion = state.mode;
  marks.varnoMotionPaused = String(state.paused);
  if (state.handheld) marks.varnoPerformance = 'handheld';
  else delete marks.varnoPerformance;
  // Comes before the early return: choosing "standard" while "auto" already gives standard changes
  // no mark but must still show as chosen.
  showMotionState(state);
  if (!changed) return;
  window.dispatchEvent(new Event('varnomotionchange'));
  if (state.handheld) endAnimations();
}

function endAnimations(): void {
  for (const animation of document.getAnimations()) {
    try {
      animation.finish();
    } catch {
      // one without an end
      animation.cancel();
    }
  }
}

function setPreference(value: unknown): void {
  preference = motionPreference(value);
  writeText(preferenceKey, preference);
  apply();
}

function takeOverFromOtherPage({ key, newValue }: StorageEvent): void {
  // Not written back, as the other page has stored it already. A removed key arrives with a null
  // value; localStorage.clear() sends a null key, which is ignored.
  if (key === preferenceKey) preference = motionPreference(newValue);
  else if (key === handheldKey) storedHandheld = newValue === 'true';
  else return;
  apply();
}

/** How much the phone app moves. Start it before whatever moves; on other hosts it does nothing. */
export function startMotionMode(): void {
  if (!isAndroidApp() || window.VarnoMotion) return;
  preference = motionPreference(readText(preferenceKey));
  storedHandheld = readText(handheldKey) === 'true';
  capable = deviceIsCapable(hostTier(), [Reflect.get(navigator, 'deviceMemory'), navigator.hardwareConcurrency]);
  // Published before the first apply(), because listeners of its event ask VarnoMotion for the
  // state.
  window.VarnoMotion = Object.freeze({ getState, setPreference });
  apply();

  document.addEventListener('visibilitychange', apply);
  window.addEventListener('pageshow', apply);
  window.addEventListener('storage', takeOverFromOtherPage);
  window.addEventListener('varno-sunmi-handheld-change', apply);
  followReducedMotion(apply);
  whenParsed(() => {
    followPage((changes) => {
      const scanner = $(scannerSelector);
      // Changes of these attributes on other elements don't cost a new state.
      if (scanner && changes.withAttribute(visibilityMarks).has(scanner)) apply();
    }, visibilityMarks);
    withMarkup('settings', () => {
      buildMotionSettings(setPreference);
      // The settings are built after the first apply(), so they need the current state filled in.
      apply();
    });
  });
}
