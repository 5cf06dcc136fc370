import type { DeviceInfo, NetworkInfo, VersionInfo } from '../client/core/host/bridges';
import { readRecord } from './records';

declare const __RELEASE_VERSION__: string;

const devices = {
  phone: { model: '24129PN74C', manufacturer: 'Xiaomi', android: '15' },
  /** The handheld terminal with a scanner and a receipt printer of its own. */
  sunmi: { model: 'V2s', manufacturer: 'SUNMI', android: '11' },
} as const;

/** A phone, unless `localStorage['stand-in:device']` is "\"sunmi\"". */
const kind = readRecord<keyof typeof devices>('device', 'phone');
const device = devices[kind] ?? devices.phone;
export const isSunmi = kind === 'sunmi';

/** The package that the phone has installed last; at first the one that came with the pages. */
export function versionInfo(): VersionInfo {
  return readRecord('installed', { version_name: __RELEASE_VERSION__, released_at: '2026-09-07T12:00:00Z' });
}

export const androidUserAgent =
  `Mozilla/5.0 (Linux; Android ${device.android}; ${device.model} Build/UKQ1; wv) AppleWebKit/537.36 ` +
  `(KHTML, like Gecko) Version/4.0 Chrome/136.0.0.0 Mobile Safari/537.36 VarnoAndroid/${versionInfo().version_name}`;

/** Holds for all later scripts of the page; request headers and workers keep the browser's own. */
export function pretendUserAgent(userAgent: string): void {
  Object.defineProperty(navigator, 'userAgent', { configurable: true, value: userAgent });
}

export function deviceInfo(): DeviceInfo {
  return {
    model: device.model,
    manufacturer: device.manufacturer,
    app_version: versionInfo().version_name,
    android_version: device.android,
    is_sunmi: isSunmi,
  };
}

export function networkInfo(): NetworkInfo {
  const isOnline = navigator.onLine;
  const transport = isOnline ? 'wifi' : 'offline';
  return {
    transport,
    active_transport: transport,
    internet_validated: isOnline,
    active_internet_validated: isOnline,
    ssid: isOnline ? 'Yongxing' : '',
    wifi_ip: isOnline ? '192.168.1.23' : '',
    internet: isOnline,
    wifi_is_default: isOnline,
    permission: 'granted',
  };
}
