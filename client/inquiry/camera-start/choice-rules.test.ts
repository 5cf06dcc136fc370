/*
 * Tests how cameras are rated by name, put in order and switched, and which zoom and focus are
 * asked of them. The cameras are plain objects, so no device is needed.
 */
import { expect, test } from 'vitest';
import { barcodeCameraScore, nextCamera, usableCameras, wantedSettings } from './choice-rules';

// The merits add up: "Rear Wide Camera" gets 80 + 35 = 115, "Rear Telephoto Camera" 80 - 300 =
// -220, and 后置主摄 80 + 55 = 135. A name that tells nothing is worth 0.
test.each([
  ['camera2 0, facing back', 80],
  ['Rear Wide Camera', 115],
  ['Rear Telephoto Camera', -220],
  ['后置主摄', 135],
  ['camera2 1, facing front', -1000],
  ['USB2.0 HD', 0],
])('a camera named %s is worth %i', (label, score) => {
  expect(barcodeCameraScore({ label })).toBe(score);
});

const camera = (label: string) => ({ label, deviceId: label });
const named = (cameras: readonly { label: string }[]): string[] => cameras.map(({ label }) => label);

test('the best rear camera comes first; one that faces the user only serves alone', () => {
  const phone = ['front', 'rear tele', 'back', 'other', 'back wide'].map(camera);
  // By score 115, 80, 0 and -220; the front camera is left out because others exist.
  expect(named(usableCameras(phone))).toEqual(['back wide', 'back', 'other', 'rear tele']);
  expect(named(usableCameras([camera('User facing')]))).toEqual(['User facing']);
  // Equal scores keep the order in which the cameras were given.
  expect(named(usableCameras(['B', 'A'].map(camera)))).toEqual(['B', 'A']);
});

test('after the last camera comes the first, also when the present one is gone', () => {
  const cameras = ['a', 'b'].map(camera);
  // An unknown id is found at -1, and one further is 0, the first camera.
  expect(['a', 'b', 'unplugged'].map((id) => nextCamera(cameras, id)?.label)).toEqual(['b', 'a', 'a']);
});

// Zoom 1 is the aim, held within the range: from 2 to 10 the nearest is 2. What is already so, or
// can't be done, is not asked for.
test.each([
  [{ zoom: { min: 2, max: 10 } }, { zoom: 4 }, { zoom: 2 }],
  [{ zoom: { min: 0.5, max: 8 } }, { zoom: 0.5 }, { zoom: 1 }],
  [{ zoom: { min: 1, max: 8 } }, { zoom: 1 }, {}],
  [{ focusMode: ['manual', 'continuous'] }, { focusMode: 'manual' }, { focusMode: 'continuous' }],
  [{ focusMode: ['manual'] }, { focusMode: 'manual' }, {}],
  [{}, {}, {}],
])('a camera that can %j and has %j gets %j', (can, has, wanted) => {
  expect(wantedSettings(can, has)).toEqual(wanted);
});
