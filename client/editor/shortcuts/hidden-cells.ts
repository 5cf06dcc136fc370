import { state } from '../../core/state';
import { readPosEditorPreferences } from './store';

/** Cells of the editor that a user never fills in and has taken off the screen. What they hold stays as it is. */

export function currentPosHiddenCells(): string[] {
  return state.posEditorHiddenCells ?? readPosEditorPreferences().hiddenCells;
}

export function applyPosEditorCellVisibility(hidden: unknown = currentPosHiddenCells()): string[] {
  const cells = window.LumatraProductEditorVisibility?.normalizeHiddenCells(hidden) ?? [];
  state.posEditorHiddenCells = cells;
  window.LumatraProductEditorVisibility?.apply(document, cells);
  return cells;
}
