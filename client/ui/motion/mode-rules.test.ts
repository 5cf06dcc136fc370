/*
 * Checks in tables how device figures become a yes or no, and how that, the preference and the
 * surroundings decide the mode.
 */
import { expect, test } from 'vitest';
import { deviceIsCapable, effectiveMotionMode, motionPreference } from './mode-rules';

// A known tier overrules the figures. Without one, exactly 4 is too little, and a missing figure
// counts against the device.
test.each([
  ['standard', [], true],
  ['lite', [8, 8], false],
  ['medium', [8, 8], true],
  ['medium', [8, 4], false],
  [undefined, [undefined, 8], false],
  [undefined, [Number.NaN, 8], false],
])('a device of tier %s with the figures %j is capable: %s', (tier, figures, capable) => {
  expect(deviceIsCapable(tier, figures)).toBe(capable);
});

const calm = { handheld: false, reducedBySystem: false, capable: true };
test.each([
  ['auto', calm, 'standard'],
  ['auto', { ...calm, capable: false }, 'lite'],
  ['standard', { ...calm, capable: false }, 'standard'],
  ['lite', calm, 'lite'],
  ['off', calm, 'off'],
  ['standard', { ...calm, reducedBySystem: true }, 'off'],
  ['standard', { ...calm, handheld: true }, 'off'],
  ['fast', calm, 'standard'],
])('the preference %s with %j gives the mode %s', (preference, given, mode) => {
  // The unknown word `fast` is read as `auto` first.
  expect(effectiveMotionMode({ preference: motionPreference(preference), ...given })).toBe(mode);
});
