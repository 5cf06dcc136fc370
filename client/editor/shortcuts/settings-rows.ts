/*
 * Builds the markup of the settings rows from the shortcut definitions and the editor's cell
 * definitions. Both are gathered by group, and each row gets its default keys and its capture
 * inputs. The chosen values live in the markup itself, as data attributes and ticks, from which
 * the dialog later collects them.
 */
import { html, type Markup, rawHtml } from '../../core/dom';
import type { EditorCellDefinition } from '../../editor-layout/services';
import { icon } from '../../ui/look/icons';
import { formatPosShortcut } from './keys';
import { type PosShortcutDefinition, type PosShortcuts, posShortcutDefinitions } from './table';

/** The rows of the editor's settings: its actions first, then its cells with the keys that lead to them. */

const cellsOfEditor = (): readonly EditorCellDefinition[] =>
  window.LumatraProductEditorVisibility?.cellDefinitions ?? [];

/**
 * The result follows the order of the definitions, not of shortcutKeys; a key without a definition
 * gets no input.
 */
const actionsOf = ({ shortcutKeys = [] }: EditorCellDefinition): PosShortcutDefinition[] =>
  posShortcutDefinitions.filter(({ key }) => shortcutKeys.includes(key));

/**
 * A Map keeps the order of insertion, so groups stand where their first entry stood: entries of
 * groups A, B, A give A with two entries, then B with one.
 */
const byGroup = <Entry extends { group: string }>(entries: readonly Entry[]): [string, Entry[]][] => {
  const groups = new Map<string, Entry[]>();
  for (const entry of entries) groups.set(entry.group, [...(groups.get(entry.group) ?? []), entry]);
  return [...groups];
};

/** Read-only, so that Chinese input doesn't take the letters first. */
function posShortcutCaptureMarkup(
  { key, label }: PosShortcutDefinition,
  shortcuts: PosShortcuts,
  withLabel = false,
): Markup {
  // The input carries both forms: data-shortcut, such as "Control+Q", is compared and saved, while
  // the value "Ctrl+Q" is only for reading.
  const shortcut = shortcuts[key] ?? '';
  return html`<label class="pos-shortcut-key">${withLabel && html`<span class="note">${label}</span>`}<input
    class="box" readonly data-pos-shortcut-capture="${key}" data-shortcut="${shortcut}"
    value="${formatPosShortcut(shortcut)}" aria-label="${label}的快捷键"
  ></label>`;
}

function defaultsNote(actions: readonly PosShortcutDefinition[]): Markup {
  // Taken from the definitions, so the note still shows the default after the user has chosen
  // another key.
  const defaults = actions.map(({ shortcut }) => formatPosShortcut(shortcut)).join('、');
  return html`<span class="note pos-shortcut-default">${defaults ? `默认 ${defaults}` : '无快捷键'}</span>`;
}

function actionRow(action: PosShortcutDefinition, shortcuts: PosShortcuts): Markup {
  return html`<div class="pos-shortcut-row">
    <span class="pos-shortcut-name">${action.label}</span>${defaultsNote([action])}
    ${posShortcutCaptureMarkup(action, shortcuts)}
  </div>`;
}

function cellRow(cell: EditorCellDefinition, shortcuts: PosShortcuts, hidden: readonly string[]): Markup {
  const actions = actionsOf(cell);
  // Only a cell with several actions names each input; with one, the cell's own label is enough.
  const inputs = actions.map((action) => posShortcutCaptureMarkup(action, shortcuts, actions.length > 1));
  // A tick means the cell is shown, the reverse of the hidden list.
  return html`<div class="pos-shortcut-row">
    <label class="tick pos-shortcut-name"><input
      type="checkbox" data-pos-cell="${cell.key}" ${rawHtml(hidden.includes(cell.key) ? '' : 'checked')}
    ><i>${rawHtml(icon('check'))}</i><span>${cell.label}</span></label>
    ${defaultsNote(actions)}${inputs}
  </div>`;
}

function section([group, rows]: [string, Markup[]]): Markup {
  return html`<section class="pos-shortcut-group"><h3>${group}</h3>${rows}</section>`;
}

export function settingsMarkup(shortcuts: PosShortcuts, hidden: readonly string[]): Markup {
  const cells = cellsOfEditor();
  // An action that belongs to a cell is left out of the first rows. A second input for it would
  // hold the same key and be reported as a clash. Without cell definitions this set is empty, and
  // all actions are listed.
  const inCells = new Set(cells.flatMap(({ shortcutKeys = [] }) => shortcutKeys));
  const actions = posShortcutDefinitions.filter(({ key }) => !inCells.has(key));
  return html`${byGroup(actions).map(([group, entries]) =>
    section([group, entries.map((action) => actionRow(action, shortcuts))]),
  )}${byGroup(cells).map(([group, entries]) =>
    section([group, entries.map((cell) => cellRow(cell, shortcuts, hidden))]),
  )}`;
}
