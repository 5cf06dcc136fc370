/*
 * Loads and saves the editor's key combinations and hidden cells as one JSON record, under a
 * storage key that ends in the account key. Stored data passes through the record parser before
 * use. The current shortcuts come from the shared state when it holds them, otherwise from
 * storage.
 */
import { state } from '../../core/state';
import { readJson, writeJson } from '../../core/storage';
import { editorAccountKey } from '../surroundings';
import { parsePosEditorPreferences, recordVersion } from './record';
import type { PosShortcuts } from './table';

interface StoredPreferences {
  shortcuts: PosShortcuts;
  hiddenCells: string[];
}

export const posShortcutStorageKey = (): string => `varno-editor-preferences-v1:${editorAccountKey()}`;

export function readPosEditorPreferences(): StoredPreferences {
  const { shortcuts, hiddenCells } = parsePosEditorPreferences(readJson(posShortcutStorageKey()));
  // Without the page's visibility helper no cell counts as hidden, whatever the record says.
  return { shortcuts, hiddenCells: window.LumatraProductEditorVisibility?.normalizeHiddenCells(hiddenCells) ?? [] };
}

/** Answers whether they were kept. */
export function writePosEditorPreferences(preferences: StoredPreferences): boolean {
  return writeJson(posShortcutStorageKey(), { version: recordVersion, ...preferences });
}

export function currentPosShortcutSettings(): PosShortcuts {
  return state.posShortcutSettings ?? readPosEditorPreferences().shortcuts;
}
