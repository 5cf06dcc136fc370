import { isRecord } from '../../core/json-record';
import { validPosShortcut } from './keys';
import { defaultPosShortcuts, type PosShortcuts, posShortcutDefinitions } from './table';

/** What a user keeps of the editor's keys and cells, and what older forms of that record meant. */

interface PosEditorPreferences {
  shortcuts: PosShortcuts;
  /** As stored: the cells of the editor decide which of them exist. */
  hiddenCells: unknown;
}

export const recordVersion = 4;

function migrated(stored: Record<string, unknown>, version: number): Record<string, unknown> {
  const shortcuts = { ...stored };
  if (version < 2 && shortcuts.save === 'Control+S') delete shortcuts.save;
  // Once this was the carton size's own key; the carton price, which came later, then takes the other one.
  if (shortcuts.carton_quantity === 'Control+Z') shortcuts.carton_price ??= 'Alt+Z';
  return shortcuts;
}

/** The shortcuts when each is valid and none stands twice. */
export function completeShortcuts(stored: Record<string, unknown>): PosShortcuts | null {
  const merged: Record<string, unknown> = { ...defaultPosShortcuts(), ...stored };
  const shortcuts: PosShortcuts = {};
  for (const { key } of posShortcutDefinitions) {
    const shortcut = merged[key];
    if (typeof shortcut !== 'string' || !validPosShortcut(shortcut)) return null;
    shortcuts[key] = shortcut;
  }
  return new Set(Object.values(shortcuts)).size === posShortcutDefinitions.length ? shortcuts : null;
}

/** One bad shortcut drops the whole record: the defaults hold, and every cell is shown. */
export function parsePosEditorPreferences(record: unknown): PosEditorPreferences {
  const stored = isRecord(record) ? record : {};
  const map = isRecord(stored.shortcuts) ? stored.shortcuts : stored;
  const shortcuts = completeShortcuts(migrated(map, Number(stored.version) || 0));
  return shortcuts
    ? { shortcuts, hiddenCells: stored.hiddenCells ?? [] }
    : { shortcuts: defaultPosShortcuts(), hiddenCells: [] };
}
