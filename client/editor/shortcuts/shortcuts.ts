import { $, supplierDialogOpen } from '../../core/dom';
import { isWindowsProductClient } from '../../core/host/mode';
import { editorDialog, editorField, isEditorOpen } from '../../core/navigation/product-editor';
import { services } from '../../core/services';
import { takeEvent } from '../../core/taken-event';
import { lastOpenDialog } from '../../ui/dialogs/open-dialogs';
import { isComposingKey } from '../cursor/keys';
import { selectForOverwriting } from '../numbers/overwrite';
import { isDesktopPosShortcutEnvironment } from '../surroundings';
import { currentPosHiddenCells } from './hidden-cells';
import { posShortcutFromEvent } from './keys';
import { currentPosShortcutSettings } from './store';
import { type PosShortcutDefinition, posShortcutDefinitions } from './table';

/** The editor's key combinations. */

const unavailable = ':disabled, [inert], [inert] *, [aria-disabled="true"]';

function definitionOf(event: KeyboardEvent): PosShortcutDefinition | undefined {
  const pressed = posShortcutFromEvent(event);
  const shortcuts = currentPosShortcutSettings();
  const definition = posShortcutDefinitions.find(({ key }) => shortcuts[key] === pressed);
  const isHidden =
    definition && window.LumatraProductEditorVisibility?.isShortcutHidden(definition.key, currentPosHiddenCells());
  return isHidden ? undefined : definition;
}

/** In the desktop shell a key does what a click could do, and nothing more. */
function windowsPosShortcutTargetAvailable(control: Element | null): boolean {
  if (!control || control.matches(`${unavailable}, [readonly]`)) return false;
  return control.checkVisibility({ visibilityProperty: true });
}

function isUsable(field: Element | null): field is HTMLElement {
  if (isWindowsProductClient() && !windowsPosShortcutTargetAvailable(field)) return false;
  return field instanceof HTMLElement && !field.matches(unavailable) && field.checkVisibility();
}

function focusPosEditorShortcut(name: string): void {
  const field = editorField<HTMLElement>(name);
  if (!isUsable(field)) {
    services.notice('这个单元格现在不能填写', true);
    return;
  }
  if (field instanceof HTMLInputElement && field.matches('[data-pos-money]')) services.rawPosMoneyField(field);
  field.focus({ preventScroll: true });
  selectForOverwriting(field);
  field.scrollIntoView({ block: 'nearest', inline: 'nearest' });
}

function togglePrinting(): void {
  const toggle = $<HTMLInputElement>('#posPrintAfterSaveDesktop');
  if (!toggle?.checkVisibility() || toggle.disabled) return;
  toggle.click();
  const [message, tone] = toggle.checked
    ? (['保存时加入待打印列表', 'success'] as const)
    : (['价签内容有变化时才加入待打印列表', 'cancel'] as const);
  services.notice(message, false, { tone });
}

function run({ key, field }: PosShortcutDefinition): void {
  if (field) focusPosEditorShortcut(field);
  else if (key === 'close') void services.leavePosProductEditor();
  else if (key === 'print') togglePrinting();
  else $<HTMLButtonElement>('#savePosProductDesktop')?.click();
}

/**
 * A dialog that lies over the editor has the keys to itself, and so has the camera's scanner, which lies in it. Without a
 * focused field they come from the page's body.
 */
function isForEditor({ target }: Event): boolean {
  const dialog =
    target === document.body
      ? lastOpenDialog()
      : target instanceof Element && target.closest('dialog, [role="dialog"]');
  return dialog === editorDialog();
}

export function handlePosEditorShortcut(event: KeyboardEvent, fromWindows = false): void {
  if (supplierDialogOpen() || fromWindows !== isWindowsProductClient()) return;
  if (!isEditorOpen() || !isDesktopPosShortcutEnvironment() || !isForEditor(event)) return;
  if (isComposingKey(event) || event.repeat) return;
  const definition = definitionOf(event);
  if (!definition) return;
  takeEvent(event);
  run(definition);
}

const isUnitListOpen = (): boolean => $('#posUnitPickerMenu')?.checkVisibility() === true;
/** An open list closes before the editor, and sees to that itself. */
const isListOpen = (): boolean =>
  [...(editorDialog()?.querySelectorAll('.menu') ?? [])].some((menu) => menu.checkVisibility());

/** Gives up the product that is on its way; null while none is. */
const loadingCancelKey = (): HTMLElement | null =>
  $('#posProductLoadingOverlay:not([aria-hidden="true"]) [data-cancel-product-loading]');

/** What Escape must not do: close the editor from an open list, or at all once another key does that. */
export function guardEscape(event: KeyboardEvent): void {
  if (event.key !== 'Escape') return;
  const cancel = loadingCancelKey();
  if (cancel) {
    takeEvent(event);
    cancel.click();
    return;
  }
  if (!isEditorOpen() || !isForEditor(event)) return;
  if (isUnitListOpen()) {
    takeEvent(event);
    services.closePosUnitPicker();
  } else if (isDesktopPosShortcutEnvironment() && currentPosShortcutSettings().close !== 'Escape') {
    // At the second Escape in a row a browser closes a dialog without asking.
    event.preventDefault();
  }
}

/** While a product is on its way nothing under the notice takes keys, and Escape gives up waiting. */
function loadingTakesKey(event: KeyboardEvent): boolean {
  const cancel = loadingCancelKey();
  if (!cancel) return false;
  event.stopImmediatePropagation();
  if (!isComposingKey(event)) event.preventDefault();
  if (event.key === 'Escape') cancel.click();
  return true;
}

/** The desktop shell's keys come here before any other listener. */
export function handleWindowsPosEditorShortcut(event: KeyboardEvent): void {
  if (supplierDialogOpen() || !isWindowsProductClient() || loadingTakesKey(event)) return;
  if (!isEditorOpen() || !document.hasFocus() || document.hidden || !isForEditor(event)) return;
  if (isComposingKey(event)) {
    event.stopImmediatePropagation();
    return;
  }
  const definition = event.key === 'Escape' && isListOpen() ? undefined : definitionOf(event);
  if (!definition) return;
  takeEvent(event);
  if (event.repeat) return;
  const controls = [...document.querySelectorAll(definition.targets)];
  const canRun = definition.field || definition.key === 'close' || controls.some(windowsPosShortcutTargetAvailable);
  if (canRun) handlePosEditorShortcut(event, true);
}
