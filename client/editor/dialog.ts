import { $ } from '../core/dom';
import { isWindowsProductClient } from '../core/host/mode';
import { currentUser } from '../core/rights/scoped-identity';

/** Where products are edited, on what kind of screen and by whom. Ask each time: all of it can change. */

export const editorDialog = (): HTMLDialogElement | null => $<HTMLDialogElement>('#posProductEditor');
export const editorForm = (): HTMLFormElement | null => $<HTMLFormElement>('#posProductEditForm');
export const isEditorOpen = (): boolean => editorDialog()?.open === true;

export const isPhoneLayout = (): boolean => matchMedia('(max-width: 900px)').matches;

/** Where the editor is worked by key combinations. */
export const isDesktopPosShortcutEnvironment = (): boolean => isWindowsProductClient() || !isPhoneLayout();

/** What the user's own settings of the editor are stored under. */
export function editorAccountKey(): string {
  const user = currentUser();
  return String(user?.id || user?.user_number || 'local');
}
