/*
 * Runs the light's key in a real page, with a canvas track whose answers about its light are made
 * up. Each test begins with a new title and status line, attaches a track through the window's
 * interface, and then presses the key or takes the camera away. Switching is asynchronous, so
 * results are read a frame later, while the disabled or hidden key can be checked at once.
 */
import { beforeEach, expect, test } from 'vitest';
import { element, nextFrame, pretendHidden, pretendHost } from '../../ui/page-under-test';
import { startBarcodeTorch } from './torch';

type Torch = boolean | undefined;

/** A real track with a light of its own, which can be stubborn. */
function cameraWithLight(offers: boolean | boolean[] | undefined, on: Torch) {
  // A canvas gives a genuine track, with its events and ready state; just the three methods that
  // concern the light are replaced.
  const [track] = document.createElement('canvas').captureStream().getVideoTracks();
  if (!track) throw new Error('A canvas always has a track.');
  // A stubborn light accepts the request without an error and stays as it was, so only the
  // settings betray it. What was asked is noted either way.
  const light = { on, isStubborn: false, asked: [] as Torch[] };
  Object.assign(track, {
    getCapabilities: () => ({ torch: offers }),
    getSettings: () => ({ torch: light.on }),
    applyConstraints: async ({ advanced: [wanted] = [] }: MediaTrackConstraints) => {
      light.asked.push(wanted?.torch);
      if (!light.isStubborn) light.on = wanted?.torch;
    },
  });
  return { track, light };
}

const attach = (track: MediaStreamTrack): void => window.VarnoBarcodeTorch?.attach(track);
const key = (): HTMLButtonElement => element<HTMLButtonElement>('#toggleBarcodeTorch');
const status = (): string => element('#barcodeScannerStatus').textContent;

// The title and the host must be in place before the start, which adds no key without them.
beforeEach(() => {
  document.body.innerHTML =
    '<header><button id="barcodeScannerTitle"></button></header><p id="barcodeScannerStatus">条码太远</p>';
  pretendHost('VarnoAndroid/1.0');
  startBarcodeTorch();
});

// An offer of true alone in a list gets no key, since such a light couldn't be switched off. A
// light that doesn't say whether it is on gets none either.
test.each([
  [true, false, true],
  [[true, false], true, true],
  [[true], false, false],
  [false, false, false],
  [undefined, false, false],
  [true, undefined, false],
])('a camera that offers %j and says %j has a key for its light: %s', (offers, on, hasKey) => {
  const { track } = cameraWithLight(offers, on);
  attach(track);
  expect(key().hidden).toBe(!hasKey);
});

// The first press disables the key before it returns, so the second asks nothing of the camera:
// one true is noted, not true and then false.
test('the key switches the light, once for two quick presses, and says which way', async () => {
  const { track, light } = cameraWithLight(true, false);
  attach(track);
  expect(key().ariaLabel).toBe('扫描闪光灯：开灯');
  key().click();
  key().click();
  expect(key().disabled).toBe(true);
  await nextFrame();
  expect([light.asked, key().disabled, key().ariaPressed, key().title]).toEqual([[true], false, 'true', '关灯']);
});

test('a light that is on when the camera starts goes out', async () => {
  const { track, light } = cameraWithLight(true, true);
  attach(track);
  await nextFrame();
  expect([light.on, key().ariaPressed]).toEqual([false, 'false']);
});

// The second press succeeds and must bring back the text from before the failure, not the
// failure's own message.
test('a light that stays dark is told until it shines, and then the line says again what it said', async () => {
  const { track, light } = cameraWithLight(true, false);
  attach(track);
  light.isStubborn = true;
  key().click();
  await nextFrame();
  expect([status(), key().ariaPressed]).toEqual(['灯没有打开，请再按一次。', 'false']);
  light.isStubborn = false;
  key().click();
  await nextFrame();
  expect([status(), key().ariaPressed]).toEqual(['条码太远', 'true']);
});

// Leaves while the request for light is still pending. The request to go dark has to follow it, or
// the light would stay on with nobody to switch it off.
test.each([
  ['the scanner lets go of the camera', () => window.VarnoBarcodeTorch?.release()],
  ['the page is hidden', () => pretendHidden(true)],
  ['another camera takes its place', () => attach(cameraWithLight(false, false).track)],
])('the light goes out when %s, also while it was just being switched on', async (_, leave) => {
  const { track, light } = cameraWithLight(true, false);
  attach(track);
  key().click();
  leave();
  // Makes the page visible again, so that the tests after this one don't run in a hidden page.
  pretendHidden(false);
  expect(key().hidden).toBe(true);
  await nextFrame();
  expect(light.on).toBe(false);
});
