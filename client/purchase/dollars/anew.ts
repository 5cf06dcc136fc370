import { editorField } from '../../core/navigation/product-editor';
import { setInDollars } from './amounts';
import { controls, isAndroidHost } from './controls';
import { editorRate, pesoFields, redraw } from './editor-fields';
import { forgetEntry } from './entry';
import { phoneMode } from './intent';
import { readDeviceRate, shownRate } from './rate';
import { showRateStatus } from './status';

/** Nobody may change the amounts while it is being read in which currency they are. */

let locked: HTMLInputElement[] = [];

const setRateDisabled = (isDisabled: boolean): void => {
  const { enabled, rate, shared, apply } = controls;
  for (const control of [enabled, rate, shared, apply, editorRate.input]) control.disabled = isDisabled;
};

export function lockAmounts(): void {
  const amounts = [
    ...['cost_price', 'carton_price', 'carton_quantity'].map((name) => editorField(name)),
    ...Object.values(pesoFields).map(({ input }) => input),
  ];
  // Who may not see them keeps what locks them.
  locked = amounts.filter((field) => field !== null).filter((field) => !field.readOnly);
  for (const field of locked) field.readOnly = true;
}

export function lockRate(): void {
  setRateDisabled(true);
}

export function unlock(): void {
  for (const field of locked) field.readOnly = false;
  locked = [];
  setRateDisabled(false);
}

export function showPanel(): void {
  controls.panel.hidden = isAndroidHost() && !phoneMode.isOpen;
}

/** As for a product of which nothing is known yet. */
export function beginAnew(): void {
  unlock();
  forgetEntry();
  setInDollars(false);
  controls.rate.value = shownRate(readDeviceRate());
  controls.shared.checked = true;
  showPanel();
  showRateStatus();
  redraw();
}
