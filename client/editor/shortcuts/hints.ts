/*
 * Reads the stored preferences once and spreads them over the page. The shortcuts go into the
 * shared state and, definition by definition, into attributes, tooltips and visible key texts; the
 * hidden cells are applied next and the direct retail mode is synced last. Texts and attributes
 * are overwritten, not appended to, so it can run again after a save.
 */
import { state } from '../../core/state';
import { syncDirectRetailEditMode } from '../cursor/direct-retail';
import { applyPosEditorCellVisibility } from './hidden-cells';
import { formatPosShortcut } from './keys';
import { readPosEditorPreferences } from './store';
import { type PosShortcutDefinition, type PosShortcuts, posShortcutDefinitions } from './table';

/** Writes the key combinations beside what they do. */

function describeTarget(target: HTMLElement, { key }: PosShortcutDefinition, shown: string): void {
  if (target instanceof HTMLButtonElement) target.title = `快捷键 ${shown}`;
  const label = key === 'print' ? target.closest('label') : null;
  if (label) label.title = `快捷键 ${shown}；勾选后保存时加入收银软件待打印列表，不会立即打印`;
  if (key !== 'unit_code' || !(target instanceof HTMLInputElement)) return;
  target.placeholder = `单位 · ${shown}`;
  target.ariaLabel = `单位，快捷键 ${shown}`;
}

function showShortcut(definition: PosShortcutDefinition, shortcut: string): void {
  const shown = formatPosShortcut(shortcut);
  for (const target of document.querySelectorAll<HTMLElement>(definition.targets)) {
    // The attribute takes the stored form, such as "Control+S"; the texts for people get "Ctrl+S".
    target.setAttribute('aria-keyshortcuts', shortcut);
    describeTarget(target, definition, shown);
  }
  for (const display of document.querySelectorAll(definition.displays)) display.textContent = shown;
}

/** Takes the signed-in user's settings into use. */
export function applyPosShortcutSettings(): PosShortcuts {
  const { shortcuts, hiddenCells } = readPosEditorPreferences();
  state.posShortcutSettings = shortcuts;
  for (const definition of posShortcutDefinitions) showShortcut(definition, shortcuts[definition.key] ?? '');
  applyPosEditorCellVisibility(hiddenCells);
  syncDirectRetailEditMode();
  return shortcuts;
}
