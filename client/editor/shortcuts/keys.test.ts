/*
 * Checks how key presses become shortcut texts and which of those texts a user may choose.
 */
import { expect, test } from 'vitest';
import { formatPosShortcut, posShortcutFromEvent, validPosShortcut } from './keys';

const press = (key: string, held: string[] = []) =>
  posShortcutFromEvent({
    key,
    ctrlKey: held.includes('ctrl'),
    metaKey: held.includes('meta'),
    shiftKey: held.includes('shift'),
    altKey: held.includes('alt'),
  });

// Meta counts as Control and the modifiers come in a fixed order, so a combination has one
// spelling. "Control+Shift+Q" is built and shown here although validPosShortcut would refuse it.
test.each([
  ['q', ['ctrl'], 'Control+Q', 'Ctrl+Q'],
  ['Q', ['shift', 'meta'], 'Control+Shift+Q', 'Ctrl+Shift+Q'],
  ['f10', ['shift'], 'Shift+F10', 'Shift+F10'],
  ['Esc', [], 'Escape', 'Esc'],
  [' ', ['alt'], 'Alt+Space', 'Alt+Space'],
  ['Control', ['ctrl'], '', ''],
])('%s with %o is %s', (key, held, shortcut, shown) => {
  expect(press(key, held)).toBe(shortcut);
  expect(formatPosShortcut(shortcut)).toBe(shown);
});

test('a shortcut is a function key or one modifier with a key, and never one that the browser needs', () => {
  const valid = ['Escape', 'F1', 'F12', 'Shift+F1', 'Control+Z', 'Alt+7', 'Control+F12', 'Alt+F1'];
  // Shift goes only with function keys, and "Control+C" has a valid form but is blocked.
  const invalid = ['', 'Q', 'F0', 'F13', 'Enter', 'Shift+Q', 'Control+Shift+S', 'Alt+Shift+F1', 'Alt+Ñ', 'Control+C'];
  expect(valid.filter(validPosShortcut)).toEqual(valid);
  expect(invalid.filter(validPosShortcut)).toEqual([]);
});
