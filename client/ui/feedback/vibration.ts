import { isAndroidApp } from '../../core/host/mode';
import { changeSettings, settings, strengthWithin } from './settings';

/** A device that has refused once is not asked again. */
let hasFailed = false;

export function hapticSupported(): boolean {
  const canVibrate =
    typeof window.VarnoAndroid?.vibrate === 'function' || typeof Reflect.get(navigator, 'vibrate') === 'function';
  return !hasFailed && isAndroidApp() && canVibrate;
}

/** Answers whether the device took it. After a failure vibration stays off, and `failed` is called once. */
export function vibrate(strength: unknown, failed: () => void): boolean {
  if (!hapticSupported()) return false;
  if (startVibration(strengthWithin(strength, settings.hapticStrength))) return true;
  hasFailed = true;
  changeSettings({ hapticEnabled: false });
  failed();
  return false;
}

function startVibration(strength: number): boolean {
  try {
    const bridge = window.VarnoAndroid;
    if (typeof bridge?.vibrate === 'function') return bridge.vibrate(Math.round(strength)) !== false;
    return navigator.vibrate(8 + Math.round(0.22 * strength)) !== false;
  } catch {
    return false;
  }
}
