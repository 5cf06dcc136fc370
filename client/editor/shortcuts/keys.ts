/** Key combinations as texts: one key, behind at most one of the modifiers, such as "F12" or "Control+Q". */

const functionKeys = /^(?:Shift\+)?F(?:[1-9]|1[0-2])$/;
const withModifier = /^(?:Control|Alt)\+(?:[A-Z0-9]|F(?:[1-9]|1[0-2]))$/;

/** What browser and system keep for themselves, and what every text field needs. */
export const blockedPosShortcuts: ReadonlySet<string> = new Set([
  'Control+A',
  'Control+C',
  'Control+V',
  'Control+X',
  'Control+N',
  'Control+P',
  'Control+R',
  'Control+T',
  'Control+W',
  'Control+F4',
  'Alt+F4',
]);

const modifierKeys = new Set(['Control', 'Shift', 'Alt', 'AltGraph', 'Meta']);

type PressedKey = Pick<KeyboardEvent, 'key' | 'ctrlKey' | 'metaKey' | 'shiftKey' | 'altKey'>;

function keyName(key: string): string {
  if (key === 'Esc') return 'Escape';
  if (key === ' ') return 'Space';
  return key.length === 1 || /^f\d+$/i.test(key) ? key.toUpperCase() : key;
}

/** Empty while only a modifier is held. */
export function posShortcutFromEvent({ key, ctrlKey, metaKey, shiftKey, altKey }: PressedKey): string {
  if (modifierKeys.has(key)) return '';
  const modifiers = [(ctrlKey || metaKey) && 'Control', shiftKey && 'Shift', altKey && 'Alt'];
  return [...modifiers, keyName(key)].filter(Boolean).join('+');
}

export function validPosShortcut(shortcut: string): boolean {
  if (blockedPosShortcuts.has(shortcut)) return false;
  return shortcut === 'Escape' || functionKeys.test(shortcut) || withModifier.test(shortcut);
}

export function formatPosShortcut(shortcut: string): string {
  return shortcut.replace('Control', 'Ctrl').replace('Escape', 'Esc');
}
