/*
 * Runs the settings dialog from opening to saving. While it is open, the rows in the page are the
 * draft: key presses and ticks change only them, and restoring the defaults redraws them.
 * Submitting collects the draft, checks it as a whole, writes it to the store and only then
 * applies it to the editor. Failures on the way are thrown and end up as text in the status line,
 * with the dialog still open.
 */
import { $, setHtml } from '../../core/dom';
import { services } from '../../core/services';
import { isDesktopPosShortcutEnvironment } from '../surroundings';
import { currentPosHiddenCells } from './hidden-cells';
import { applyPosShortcutSettings } from './hints';
import { blockedPosShortcuts, formatPosShortcut, posShortcutFromEvent, validPosShortcut } from './keys';
import { completeShortcuts } from './record';
import { settingsMarkup } from './settings-rows';
import { currentPosShortcutSettings, writePosEditorPreferences } from './store';
import { defaultPosShortcuts, type PosShortcuts, posShortcutDefinitions } from './table';

/** The dialog in which each user sets the editor's keys and takes cells off the screen. */

const howTo = '点一下快捷键，再按新的按键；不用的单元格可以取消勾选。';
const pressMore = '请再按一个字母、数字或功能键。';
const blocked = '留给浏览器和文字编辑，请换一个。';
const invalid = '请用 F1 到 F12，或者 Ctrl、Alt 加一个字母、数字或功能键。';

const settingsDialog = (): HTMLDialogElement | null => $<HTMLDialogElement>('#posShortcutSettingsDialog');
/**
 * Queried anew each time, because rendering replaces the rows.
 */
const captureInputs = (): HTMLInputElement[] => [
  ...document.querySelectorAll<HTMLInputElement>('#posShortcutSettingsRows [data-pos-shortcut-capture]'),
];
const actionOf = (input: HTMLInputElement): string => input.dataset.posShortcutCapture ?? '';
/**
 * An action without a definition is called by its key.
 */
const labelOf = (action: string): string => posShortcutDefinitions.find(({ key }) => key === action)?.label ?? action;

function setPosShortcutSettingsStatus(text: string, isError = false): void {
  const status = $('#posShortcutSettingsStatus');
  status?.replaceChildren(text);
  status?.classList.toggle('bad', isError);
}

function renderPosShortcutSettings(shortcuts: PosShortcuts, hidden: readonly string[]): void {
  setHtml($('#posShortcutSettingsRows'), settingsMarkup(shortcuts, hidden));
}

export function openPosShortcutSettings(): void {
  const dialog = settingsDialog();
  if (!dialog || !isDesktopPosShortcutEnvironment()) return;
  renderPosShortcutSettings(currentPosShortcutSettings(), currentPosHiddenCells());
  setPosShortcutSettingsStatus(howTo);
  // showModal can throw on a dialog that is already open.
  if (!dialog.open) dialog.showModal();
  captureInputs()[0]?.focus();
}

function closePosShortcutSettings(): void {
  settingsDialog()?.close();
}

/** What is wrong with the combination for this input; empty when nothing is. */
function complaintAbout(shortcut: string, input: HTMLInputElement): string {
  // Holding only Control gives an empty text, so the user is asked for the rest of the
  // combination.
  if (!shortcut) return pressMore;
  const shown = formatPosShortcut(shortcut);
  // Asked before validity, since validPosShortcut refuses blocked keys too and the user would get
  // the less fitting message.
  if (blockedPosShortcuts.has(shortcut)) return `${shown} ${blocked}`;
  if (!validPosShortcut(shortcut)) return invalid;
  // Compares with the draft, not the stored settings: a key that another input has just given up
  // is free at once. The input itself is skipped, so pressing its present key again is no clash.
  const other = captureInputs().find((entry) => entry !== input && entry.dataset.shortcut === shortcut);
  return other ? `${shown} 已经用于“${labelOf(actionOf(other))}”，请换一个。` : '';
}

function capturePosShortcut(event: KeyboardEvent): void {
  const { target: input } = event;
  // Tab passes through, so the keyboard can still move between the inputs.
  if (!(input instanceof HTMLInputElement) || !input.dataset.posShortcutCapture || event.key === 'Tab') return;
  // Done before the check, so refused keys are held back too, and Escape can be recorded instead
  // of closing the dialog.
  event.preventDefault();
  event.stopPropagation();
  const shortcut = posShortcutFromEvent(event);
  const complaint = complaintAbout(shortcut, input);
  // A refused combination leaves the input with its former key; only the status changes.
  if (!complaint) {
    input.dataset.shortcut = shortcut;
    input.value = formatPosShortcut(shortcut);
  }
  setPosShortcutSettingsStatus(
    complaint || `${labelOf(actionOf(input))}：${input.value}，保存后生效。`,
    complaint !== '',
  );
}

function collectPosShortcutSettings(): PosShortcuts {
  const collected: PosShortcuts = {};
  for (const input of captureInputs()) {
    const shortcut = input.dataset.shortcut ?? '';
    if (!validPosShortcut(shortcut)) throw new Error(`“${labelOf(actionOf(input))}”的快捷键不能用，请换一个。`);
    collected[actionOf(input)] = shortcut;
  }
  // completeShortcuts fills gaps with defaults, so a missing action has to be noticed before it is
  // called.
  const isWhole = posShortcutDefinitions.every(({ key }) => collected[key]);
  const shortcuts = isWhole ? completeShortcuts(collected) : null;
  if (!shortcuts) throw new Error('每个操作都要有自己的快捷键，请检查重复的按键。');
  return shortcuts;
}

function collectPosHiddenCells(): string[] {
  const boxes = document.querySelectorAll<HTMLInputElement>('#posShortcutSettingsRows [data-pos-cell]');
  // Unticked boxes are the hidden cells.
  const hidden = [...boxes].filter((box) => !box.checked).map((box) => box.dataset.posCell);
  return window.LumatraProductEditorVisibility?.normalizeHiddenCells(hidden) ?? [];
}

function savePosShortcutSettings(): void {
  // Both parts are collected before anything is written, so a bad shortcut leaves the stored
  // settings untouched.
  const preferences = { shortcuts: collectPosShortcutSettings(), hiddenCells: collectPosHiddenCells() };
  if (!writePosEditorPreferences(preferences)) throw new Error('这台电脑没有保存成功：浏览器的存储已满或被禁用。');
  // Reads the preferences back from the store, hence after the write.
  applyPosShortcutSettings();
  closePosShortcutSettings();
  services.notice('界面设置已保存，只对当前账号在这台电脑生效');
}

function restoreDefaults(): void {
  // Redraws the draft with every cell ticked; closing without saving keeps the old settings.
  renderPosShortcutSettings(defaultPosShortcuts(), []);
  setPosShortcutSettingsStatus('已恢复默认，保存后生效。');
  captureInputs()[0]?.focus();
}

function submitted(event: Event): void {
  // Keeps the browser from submitting the form itself, which could close the dialog or leave the
  // page before an error is shown.
  event.preventDefault();
  try {
    savePosShortcutSettings();
  } catch (error) {
    setPosShortcutSettingsStatus(error instanceof Error ? error.message : String(error), true);
  }
}

export function bindShortcutSettings(): void {
  const dialog = settingsDialog();
  $('#openPosShortcutSettings')?.addEventListener('click', openPosShortcutSettings);
  $('#resetPosShortcutSettings')?.addEventListener('click', restoreDefaults);
  // Bound to the container, so it keeps working when the rows inside are replaced.
  $('#posShortcutSettingsRows')?.addEventListener('keydown', capturePosShortcut);
  $('#posShortcutSettingsForm')?.addEventListener('submit', submitted);
  dialog?.addEventListener('click', ({ target }) => {
    // A click on the backdrop has the dialog itself as target; closest also finds the closing
    // button when something inside it was clicked.
    const closes = target === dialog || (target instanceof Element && target.closest('[data-close-shortcut-settings]'));
    if (closes) closePosShortcutSettings();
  });
}
