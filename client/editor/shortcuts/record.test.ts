/*
 * Checks how a stored record of any age becomes a full set of shortcuts, or falls back to the
 * defaults.
 */
import { expect, test } from 'vitest';
import { parsePosEditorPreferences } from './record';
import { defaultPosShortcuts } from './table';

const defaults = defaultPosShortcuts();

test('what a user has changed stands beside the defaults', () => {
  const shortcuts = { ...defaults, save: 'Control+S', close: 'Alt+X' };
  expect(parsePosEditorPreferences({ version: 4, shortcuts, hiddenCells: ['name'] })).toEqual({
    shortcuts,
    hiddenCells: ['name'],
  });
  expect(parsePosEditorPreferences(null)).toEqual({ shortcuts: defaults, hiddenCells: [] });
});

// The hidden cell "name" is lost along with the shortcuts: a bad record isn't kept in part.
test.each([
  ['an impossible key', { save: 'Control+Shift+S' }],
  ['a key used twice', { save: 'F1' }],
  ['something else than a text', { save: 12 }],
])('%s drops the whole record', (_, shortcuts) => {
  expect(parsePosEditorPreferences({ version: 4, shortcuts, hiddenCells: ['name'] })).toEqual({
    shortcuts: defaults,
    hiddenCells: [],
  });
});

test('older records are read as they were meant', () => {
  // Without a version the record counts as version 0, where "Control+S" for save gives way to the
  // default.
  expect(parsePosEditorPreferences({ save: 'Control+S', name: 'Alt+N' }).shortcuts).toEqual({
    ...defaults,
    name: 'Alt+N',
  });
  // Carton price must move to "Alt+Z", or its default would clash with "Control+Z".
  const { shortcuts } = parsePosEditorPreferences({ version: 2, shortcuts: { carton_quantity: 'Control+Z' } });
  expect([shortcuts.carton_quantity, shortcuts.carton_price]).toEqual(['Control+Z', 'Alt+Z']);
});
