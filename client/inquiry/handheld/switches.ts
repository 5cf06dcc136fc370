/*
 * Keeps three settings on the device and offers them to the page as window.VarnoSunmiHandheld.
 * Reads go through known, which is filled on first use; a new value enters it only after storage
 * has given the same value back, and then an event tells the page. A change made in another window
 * drops the remembered value, so the next read goes to storage again.
 */
import { isAndroidApp } from '../../core/host/mode';
import { showFailure } from '../../core/requests/show-failure';
import { services } from '../../core/services';
import { readText, writeText } from '../../core/storage';
import { qrSettingKey, readsQrCodes } from '../qr-setting';
import type { HardwareScan } from './services';

/** How the terminal is to work. The device remembers it, whoever signs in. */

const switches = {
  handheld: { key: 'varno-sunmi-handheld-mode-v1', usually: false },
  globalScan: { key: 'varno-sunmi-global-barcode-v1', usually: true },
  querySales: { key: 'varno-product-sales-query-v1', usually: true },
} as const;
export type HandheldSwitch = keyof typeof switches;

const names: readonly HandheldSwitch[] = ['handheld', 'globalScan', 'querySales'];

/** As they were read or last stored. */
const known: Partial<Record<HandheldSwitch, boolean>> = {};

function storedSwitch(name: HandheldSwitch): boolean {
  const { key, usually } = switches[name];
  const text = readText(key);
  // Missing or empty text gives the usual value; text other than 'true' means off.
  return text ? text === 'true' : usually;
}

export function isSwitchedOn(name: HandheldSwitch): boolean {
  known[name] ??= storedSwitch(name);
  return known[name];
}

const enabled = (): boolean => isAndroidApp() && isSwitchedOn('handheld');
/**
 * With the terminal switched off this is false, even while globalScan is stored as true.
 */
const globalEnabled = (): boolean => enabled() && isSwitchedOn('globalScan');

function announce(): void {
  // The class changes before the event goes out, so listeners find the page already in its new
  // state.
  document.documentElement.classList.toggle('sunmi-handheld-mode', enabled());
  const detail = { enabled: enabled(), globalEnabled: globalEnabled(), allowQr: readsQrCodes() };
  window.dispatchEvent(new CustomEvent('varno-sunmi-handheld-change', { detail }));
}

function announceSalesQuery(): void {
  window.dispatchEvent(new Event('varno-product-sales-query-change'));
}

/** False when the device didn't keep it: then everything stays as it was. */
export function storeSunmiHandheldFlag(name: HandheldSwitch, isOn: boolean): boolean {
  if (!isAndroidApp()) return false;
  // The check reads storage itself, because isSwitchedOn would answer from known. If 'false' is
  // written but 'true' is still stored, true !== false and the change is refused.
  if (!writeText(switches[name].key, String(isOn)) || storedSwitch(name) !== isOn) {
    const subject = name === 'querySales' ? '销量查询' : '手持机';
    services.notice(`${subject}设置没有保存：这台设备存不下新的设置，请先清理空间。`, true);
    return false;
  }
  // Must come before the announcement, which reads the switches through known.
  known[name] = isOn;
  if (name === 'querySales') announceSalesQuery();
  else announce();
  return true;
}

function methods(given: readonly string[]): string[] {
  if (!enabled()) return [...given];
  const others = given.filter((method) => method !== 'scan');
  return others.length > 0 ? others : ['keyword', 'barcode'];
}

/** What opens the products loads later, which may fail. */
async function receiveHardwareScan(scan: HardwareScan): Promise<boolean> {
  try {
    return await services.receiveHardwareScan(scan);
  } catch (error) {
    showFailure(error);
    return false;
  }
}

/** Another page of the app may have changed them. */
function followOtherPages({ key }: StorageEvent): void {
  const name = names.find((each) => switches[each].key === key);
  // Forgotten first, so that what is announced next is read from storage.
  if (name) delete known[name];
  // The QR setting is not one of the switches, but its value travels in the event's detail, so its
  // change is announced too.
  if (name === 'querySales') announceSalesQuery();
  else if (name || key === qrSettingKey) announce();
}

export function startHandheldSwitches(): void {
  window.VarnoSunmiHandheld = {
    enabled,
    setEnabled: (isOn) => storeSunmiHandheldFlag('handheld', Boolean(isOn)),
    methods,
    globalEnabled,
    receiveHardwareScan,
    querySales: () => !isAndroidApp() || isSwitchedOn('querySales'),
    setQuerySales: (isOn) => storeSunmiHandheldFlag('querySales', Boolean(isOn)),
  };
  // Only the class is set: an event here would make listeners act as if a switch had changed, and
  // one of them clears the inquiry.
  document.documentElement.classList.toggle('sunmi-handheld-mode', enabled());
  window.addEventListener('storage', followOtherPages);
  window.addEventListener('varno-qr-setting-change', () => {
    if (isAndroidApp()) announce();
  });
}
