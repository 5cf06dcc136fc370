/*
 * Describes the device behind the main page and tells the server of it for the signed-in user. The
 * description joins what the native app reports with what the browser shows, and the app's word
 * goes first. provideLoginDevice puts both functions among the services, which has to happen
 * before either is called there. A refresh asks the browser for a model when the first description
 * has none, then posts the result unless the state says that the same user and device were already
 * told.
 */
import type { LoginDeviceIdentity, User } from '../../../contract/core';
import { type DeviceInfo, readBridgeRecord } from '../host/bridges';
import { provide, services } from '../services';
import { state } from '../state';
import { readText } from '../storage';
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

declare module '../services' {
  interface Services {
    /** This device as the account's list of devices names it; the hint is the model that the browser tells. */
    currentLoginDeviceIdentity(modelHint?: string): LoginDeviceIdentity;
    /** Tells the server of this device, once for each user and each change. Never fails. */
    refreshCurrentLoginDeviceInfo(user: Pick<User, 'id'> | null | undefined): Promise<void>;
  }
}

declare module '../state' {
  interface AppState {
    /** The user and the device that the server was last told of, as JSON. */
    loginDevicePosted?: string;
  }
}

const currentDevicePath = '/api/account/terminals/current';

export function provideLoginDevice(): void {
  provide({ currentLoginDeviceIdentity, refreshCurrentLoginDeviceInfo });
}

/** Empty for what browsers say in place of a model. */
function meaningfulModel(text: unknown): string {
  if (typeof text !== 'string') return '';
  const model = cleanModelText(text);
  // Tested on the cleaned text from end to end: "Android 15" counts as no model, while "Android
  // One" stays one.
  const isNone = /^(K|Mobile|Tablet|Unknown|iPhone|iPad|Linux|Macintosh|(Android|Windows)[\d .]*)$/i.test(model);
  return isNone ? '' : model;
}

function currentLoginDeviceIdentity(modelHint = ''): LoginDeviceIdentity {
  const { userAgent } = navigator;
  const { form, system, browser } = classifyDevice(userAgent);
  const device = deviceReportedByApp();
  const device_key = loginDeviceKey(screenSize());
  const friendlyModel = friendlyName(device, modelHint);
  // The name that the sign-in page stored goes first, so that both pages call the device the same.
  // With no stored name and no model, Edge on a Windows computer gives "Windows 电脑 · Edge".
  const device_name = readText(deviceNameKey) || friendlyModel || `${system} ${form}${separator}${browser}`;
  // Empty and false parts drop out below. The labelled model is there only when one was found, and
  // refreshCurrentLoginDeviceInfo goes by that label.
  const parts = [
    friendlyModel && modelLabel + friendlyModel.slice(0, 80),
    device.android_version ? `Android ${cleanModelText(device.android_version)}` : system,
    device.is_sunmi ? 'Sunmi 手持终端' : `${form} ${browser}`,
    clientPart(device),
    `屏幕 ${screenSize()}`,
    isTouchDevice() && '触摸屏',
  ];
  return { device_key, device_name, device_info: parts.filter(Boolean).join(separator).slice(0, 500) };
}

function deviceReportedByApp(): Partial<DeviceInfo> {
  try {
    return readBridgeRecord<DeviceInfo>(window.VarnoAndroid?.getDeviceInfo?.());
  } catch {
    // An empty record lets the callers fall back to the browser's answers.
    return {};
  }
}

function friendlyName(device: Partial<DeviceInfo>, modelHint: string): string {
  const reported = meaningfulModel(device.model);
  const model = reported || meaningfulModel(modelHint) || meaningfulModel(userAgentModel(navigator.userAgent));
  // The maker comes from the app and is joined only to a model from the app. "SUNMI" and "V2s"
  // give "SUNMI V2s"; "Xiaomi" and "Xiaomi 14" stay "Xiaomi 14".
  const maker = reported ? cleanModelText(device.manufacturer) : '';
  const isSaid = !maker || /^(unknown|android)$/i.test(maker) || model.toLowerCase().includes(maker.toLowerCase());
  return isSaid ? model : `${maker} ${model}`;
}

function clientPart(device: Partial<DeviceInfo>): string {
  const client = window.LumatraPlatform?.clientIdentity();
  const name = !client || client.platform === 'WEB' ? '柏砚网页版' : '柏砚';
  return `${name} ${cleanModelText(device.app_version || client?.version)}`.trim();
}

/**
 * The promise itself is kept, so that overlapping refreshes share one question to the browser. It
 * can't reject: browserModelHint turns a failure into an empty text.
 */
let modelHint: Promise<string> | null = null;

async function refreshCurrentLoginDeviceInfo(user: Pick<User, 'id'> | null | undefined): Promise<void> {
  if (!user) return;
  let identity = services.currentLoginDeviceIdentity();
  if (!identity.device_info.includes(modelLabel)) {
    modelHint ??= browserModelHint();
    identity = services.currentLoginDeviceIdentity(await modelHint);
  }
  // The account may have changed during the wait above; this device must not be posted for a user
  // who is no longer the current one.
  if (String(state.account?.id) !== String(user.id)) return;
  const posted = JSON.stringify([user.id, identity]);
  if (posted === state.loginDevicePosted) return;
  try {
    await services.api(currentDevicePath, { method: 'POST', json: identity });
    // Set only after the server has answered, so a failed post isn't taken for a finished one.
    state.loginDevicePosted = posted;
  } catch {
    // the next load of the account tells the server again
  }
}
