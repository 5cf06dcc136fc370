/*
 * Works out how this device presents itself when somebody signs in. The model comes from the
 * native app, else from the browser's hint, else from the user agent, and known maker codes turn
 * into the names that people use. Resolving also stores the device name, which the main page reads
 * later, and puts it into the sign-in form. loginDeviceIdentity shares one result for the whole
 * page, while resolveLoginDeviceIdentity works everything out anew on each call.
 */
import type { LoginDeviceIdentity } from '../../../contract/core';
import { type DeviceInfo, readBridgeRecord } from '../host/bridges';
import { textsRestored } from '../kept-texts';
import { writeText } from '../storage';
import {
  browserModelHint,
  classifyDevice,
  cleanModelText,
  deviceNameKey,
  isTouchDevice,
  loginDeviceKey,
  modelLabel,
  screenSize,
  separator,
  userAgentModel,
} from './login-device';

/** The device as the login page names it, with the client that runs on it. */
interface SignInDeviceIdentity extends LoginDeviceIdentity {
  client_platform: string;
  client_version: string;
}

/** Makers report a code; people know the name on the box. */
const friendlyModels: Readonly<Record<string, string>> = {
  '24129PN74C': '小米 15',
  '24101PNB7C': '小米 15 Pro',
  '23116PN5BC': '小米 14 Pro',
  '23127PN0CC': '小米 14',
};

/** Empty for what browsers say in place of a model. */
function cleanDeviceModel(text: unknown): string {
  const model = cleanModelText(text);
  return /^(K|Android|Mobile|Tablet|Unknown)$/i.test(model) ? '' : model;
}

/** Maker and model as one name, the maker said once; empty when the text names no model. */
export function reportedLoginDeviceModel(model: unknown, maker: unknown): string {
  if (typeof model !== 'string') return '';
  const cleaned = cleanDeviceModel(model);
  // These name a platform and not a model: "iPhone" may serve as a device name, but it is not
  // reported as a model.
  if (!cleaned || /^(iPhone|iPad|Windows[\d .]*|Linux|Macintosh)$/i.test(cleaned)) return '';
  const brand = cleanDeviceModel(maker);
  // An empty maker, which is also what "Unknown" is cleaned to, leaves the model as it is. "Redmi
  // Note 12" by "Xiaomi" becomes "Xiaomi Redmi Note 12".
  const isNamed = !brand || cleaned.toLowerCase().includes(brand.toLowerCase());
  return (isNamed ? cleaned : `${brand} ${cleaned}`).slice(0, 80);
}

function detectedLoginDevice(modelHint: unknown): { name: string; info: string } {
  const { userAgent } = navigator;
  const { form, system, browser } = classifyDevice(userAgent);
  const model = cleanDeviceModel(modelHint) || cleanDeviceModel(userAgentModel(userAgent));
  // The code 24129PN74C becomes "小米 15", and a model that isn't in the table keeps its own text.
  // Without a model an iPhone or iPad is named as such, and a Windows computer becomes "Windows
  // 电脑".
  const name = friendlyModels[model] || model || appleName(userAgent) || `${system} ${form}`;
  const described = [name, system, form, browser].join(separator);
  const touch = isTouchDevice() ? '触摸屏' : '无触摸屏';
  return { name, info: `${described}${separator}屏幕 ${screenSize()}${separator}${touch}` };
}

function appleName(userAgent: string): string {
  if (/iphone/i.test(userAgent)) return 'iPhone';
  return /ipad/i.test(userAgent) ? 'iPad' : '';
}

let identity: Promise<SignInDeviceIdentity> | null = null;

/** This device for the sign-in requests; worked out once a page. */
export function loginDeviceIdentity(): Promise<SignInDeviceIdentity> {
  identity ??= resolveLoginDeviceIdentity();
  return identity;
}

export async function resolveLoginDeviceIdentity(): Promise<SignInDeviceIdentity> {
  const reported = deviceReportedByApp();
  // The browser is asked only when the app named no usable model.
  const model = reported.model || cleanDeviceModel(await browserModelHint());
  const detected = detectedLoginDevice(model);
  // This starts from the maker's code and not from the friendly name, so device_info can hold
  // both. The maker is empty unless the app also gave the model.
  const reportedModel = reportedLoginDeviceModel(model || userAgentModel(navigator.userAgent), reported.maker);
  // loginDeviceKey makes a new key when it reads none, so the kept texts have to be back before it
  // runs.
  await textsRestored();
  const client = window.LumatraPlatform?.clientIdentity() ?? { platform: 'WEB', version: '5.14.6' };
  const device_key = loginDeviceKey(`${window.screen?.width || 0}x${window.screen?.height || 0}`);
  // currentLoginDeviceIdentity reads this first, which keeps the name the same after the sign-in.
  writeText(deviceNameKey, detected.name);
  fillDeviceName(detected.name);
  return {
    device_key,
    device_name: detected.name,
    device_info: [detected.info, reportedModel && modelLabel + reportedModel]
      .filter(Boolean)
      .join(separator)
      .slice(0, 500),
    client_platform: client.platform,
    client_version: client.version,
  };
}

function deviceReportedByApp(): { model: string; maker: string } {
  try {
    const device = readBridgeRecord<DeviceInfo>(window.VarnoAndroid?.getDeviceInfo?.());
    // A report without a real model is dropped together with its maker, so that the maker isn't
    // put before a model found elsewhere.
    if (reportedLoginDeviceModel(device.model, device.manufacturer)) {
      return { model: cleanDeviceModel(device.model), maker: cleanDeviceModel(device.manufacturer) };
    }
  } catch {
    // the browser's own answer serves
  }
  return { model: '', maker: '' };
}

function fillDeviceName(name: string): void {
  // Whatever the field held is overwritten; a page without this form is left alone.
  const field = document.querySelector<HTMLInputElement>('#authForm input[name="device_name"]');
  if (field) field.value = name;
}
