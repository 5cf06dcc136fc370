import { randomHex } from '../bytes';
import { keepText } from '../kept-texts';
import { readText } from '../storage';

/** What both pages tell the server of this device, so that the owner recognises it in the account's list. */

export const deviceNameKey = 'lumatraLoginDeviceName';
const deviceKeyKey = 'varno-device-key';
/** The account page takes the description apart again at the middle dots. */
export const separator = ' · ';
export const modelLabel = '设备型号：';

/** A device's model as text: "Redmi_Note_12 Build/SKQ1" is "Redmi Note 12". */
export function cleanModelText(text: unknown): string {
  return String(text ?? '')
    .replaceAll('_', ' ')
    .replace(/\sBuild\/.*$/is, '')
    .replace(/\s+/g, ' ')
    .trim()
    .slice(0, 80);
}

/** What an Android browser's user agent says of the model, with whatever it carries along. */
export function userAgentModel(userAgent: string): string {
  const match = /Android[^;)]*;\s*(?:[a-z]{2}-[A-Z]{2};\s*)?([^;)]+)/.exec(userAgent);
  return (match?.[1] ?? '').replace(/\sBuild\/.*$/i, '').trim();
}

type DeviceForm = '手机' | '平板' | '电脑';

interface DeviceClass {
  form: DeviceForm;
  system: string;
  browser: string;
}

const systems = [
  ['windows', 'Windows'],
  ['android', 'Android'],
  ['iphone', 'iOS / iPadOS'],
  ['ipad', 'iOS / iPadOS'],
  ['macintosh', 'macOS'],
  ['linux', 'Linux'],
] as const;

/** In this order: Edge also calls itself Chrome, and Chrome calls itself Safari. */
const browsers = [
  ['edg/', 'Edge'],
  ['chrome/', 'Chrome'],
  ['crios/', 'Chrome'],
  ['firefox/', 'Firefox'],
  ['fxios/', 'Firefox'],
  ['safari/', 'Safari'],
] as const;

export function classifyDevice(userAgent: string): DeviceClass {
  const text = userAgent.toLowerCase();
  const labelled = (table: readonly (readonly [string, string])[], fallback: string): string =>
    table.find(([word]) => text.includes(word))?.[1] ?? fallback;
  return { form: deviceForm(text), system: labelled(systems, '未知系统'), browser: labelled(browsers, '其他浏览器') };
}

function deviceForm(text: string): DeviceForm {
  if (text.includes('ipad') || (text.includes('android') && !text.includes('mobile'))) return '平板';
  return /iphone|android|mobile/.test(text) ? '手机' : '电脑';
}

export function screenSize(): string {
  return window.screen?.width ? `${window.screen.width}×${window.screen.height}` : '未知';
}

export function isTouchDevice(): boolean {
  return navigator.maxTouchPoints > 0;
}

/** The device's own random key, made once. Where nothing can be kept it is told by browser and screen. */
export function loginDeviceKey(screen: string): string {
  const stored = readText(deviceKeyKey);
  const key = stored || randomHex();
  const isKept = Boolean(stored) || keepText(deviceKeyKey, key);
  return (isKept ? key : `unstored-${navigator.userAgent}-${screen}`).slice(0, 128);
}

/** The model that the browser itself knows, where it tells. */
export async function browserModelHint(): Promise<string> {
  try {
    const hints = await navigator.userAgentData?.getHighEntropyValues(['model']);
    return typeof hints?.model === 'string' ? hints.model : '';
  } catch {
    return '';
  }
}

declare global {
  interface Navigator {
    readonly userAgentData?: { getHighEntropyValues(names: string[]): Promise<{ model?: string }> };
  }
}
