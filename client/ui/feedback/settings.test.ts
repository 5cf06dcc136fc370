/*
 * Feeds odd stored values to `feedbackSettings` and expects a complete record each time, with a
 * bad field at its default or its nearest limit.
 */
import { expect, test } from 'vitest';
import { feedbackSettings } from './settings';

const unset = { soundEnabled: false, soundVolume: 50, soundChoice: 'bamboo', hapticEnabled: false, hapticStrength: 50 };

// The text '0' is a real volume, while null for the strength falls back to 50.
test.each([
  ['nothing', null, unset],
  ['a text', 'on', unset],
  ['values out of range', { soundVolume: 130, hapticStrength: 0 }, { ...unset, soundVolume: 100, hapticStrength: 1 }],
  ['values that are no numbers', { soundVolume: 'laut', hapticStrength: null }, unset],
  ['numbers as texts', { soundVolume: '0', hapticEnabled: 1 }, { ...unset, soundVolume: 0, hapticEnabled: true }],
  ['a sound that is gone', { soundEnabled: true, soundChoice: 'gong' }, { ...unset, soundEnabled: true }],
])('%s in storage still gives usable settings', (_, stored, settings) => {
  expect(feedbackSettings(stored)).toEqual(settings);
});
