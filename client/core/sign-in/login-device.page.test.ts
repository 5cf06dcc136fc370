/*
 * Tests how a device is named, keyed and reported, from the sign-in to the main page. A pretended
 * user agent and a pretended app bridge stand for the device, and the real modules work on them.
 * Storage, bridge and spies are reset around each test, because the stored key and name would
 * otherwise decide the next result.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { pretendHost } from '../../ui/page-under-test';
import { provide, services } from '../services';
import { state } from '../state';
import { classifyDevice } from './login-device';
import { provideLoginDevice } from './login-device-current';
import { reportedLoginDeviceModel, resolveLoginDeviceIdentity } from './login-device-sign-in';

/**
 * The user agent carries a model code of its own, so a bridge that names no usable model still
 * leads to "小米 15".
 */
function pretendPhone(device: object): void {
  pretendHost('(Linux; Android 15; 24129PN74C Build/UKQ1) Mobile VarnoAndroid/1.0');
  window.VarnoAndroid = { getDeviceInfo: () => JSON.stringify(device) };
}

beforeEach(() => localStorage.clear());
afterEach(() => {
  pretendHost();
  delete window.VarnoAndroid;
  vi.restoreAllMocks();
});

test('a device keeps its random key from the sign-in to the main page', async () => {
  provideLoginDevice();
  const signedIn = await resolveLoginDeviceIdentity();
  expect(signedIn.device_key).toMatch(/^[0-9a-f]{32}$/);
  expect(services.currentLoginDeviceIdentity()).toMatchObject({
    device_key: signedIn.device_key,
    device_name: signedIn.device_name,
  });
});

test('without device storage the key is told by browser and screen', async () => {
  // Storage methods live on the prototype, so the spy goes there. With every write failing, the
  // new key can't be kept and the fallback is used.
  vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new DOMException('full', 'QuotaExceededError');
  });
  const { device_key } = await resolveLoginDeviceIdentity();
  // The prefix "unstored-" takes 9 characters, so the first 60 of the user agent survive the cut
  // at 128.
  expect(device_key).toContain(navigator.userAgent.slice(0, 60));
  expect(device_key.length).toBeLessThanOrEqual(128);
});

// The three rows are a code from the table, a word that is no model and gives way to the user
// agent, and an unlisted model whose underscores become spaces.
test.each([
  ['24129PN74C', '小米 15'],
  ['Unknown', '小米 15'],
  ['Redmi_Note_12', 'Redmi Note 12'],
])('a phone that calls itself %s is named %s', async (model, name) => {
  pretendPhone({ model, manufacturer: 'Xiaomi' });
  expect((await resolveLoginDeviceIdentity()).device_name).toBe(name);
});

test.each([
  ['Redmi Note 12', 'Xiaomi', 'Xiaomi Redmi Note 12'],
  ['Xiaomi 14', 'Xiaomi', 'Xiaomi 14'],
  ['iPhone', 'Apple', ''],
  [undefined, 'Xiaomi', ''],
])('the model %s of %s is reported as "%s"', (model, maker, expected) => {
  expect(reportedLoginDeviceModel(model, maker)).toBe(expected);
});

// The first row also contains "chrome/" and "safari/", so it holds only while Edge is looked for
// first. The third differs from the second by the missing "Mobile", which makes it a tablet.
test.each([
  ['Windows NT 10.0 Chrome/136 Safari/537 Edg/136', '电脑 Windows Edge'],
  ['Linux; Android 15; K Chrome/136 Mobile Safari/537', '手机 Android Chrome'],
  ['Linux; Android 15; K Chrome/136 Safari/537', '平板 Android Chrome'],
  ['iPhone; CPU iPhone OS 18 Version/18 Mobile Safari/604', '手机 iOS / iPadOS Safari'],
])('%s is %s', (userAgent, expected) => {
  const { form, system, browser } = classifyDevice(userAgent);
  expect(`${form} ${system} ${browser}`).toBe(expected);
});

test('the server is told once of a user at a device, and again after a failure', async () => {
  pretendPhone({ model: 'V2s', manufacturer: 'SUNMI', app_version: '1.32.48', android_version: '11', is_sunmi: true });
  const api = vi.fn().mockRejectedValueOnce(new Error('offline')).mockResolvedValue(null);
  provide({ api });
  provideLoginDevice();
  Object.assign(state, { account: { id: '7' }, loginDevicePosted: '' });
  // The first load fails and records nothing, the second posts and records, and the third finds
  // the same user and device recorded: two calls for three loads.
  for (let load = 0; load < 3; load += 1) await services.refreshCurrentLoginDeviceInfo({ id: '7' });
  expect(api).toHaveBeenCalledTimes(2);
  const identity = api.mock.lastCall?.[1].json;
  expect(identity.device_info).toContain('设备型号：SUNMI V2s · Android 11 · Sunmi 手持终端');
  // The state still holds account 7, so the refresh for user 8 stops before it posts.
  await services.refreshCurrentLoginDeviceInfo({ id: '8' });
  expect(api, 'someone else has signed in meanwhile').toHaveBeenCalledTimes(2);
});
