import { isWindowsProductClient } from '../core/host/mode';
import { currentUser } from '../core/rights/scoped-identity';
import { isPhoneLayout } from '../ui/phone-layout';

/** On what kind of screen products are edited, and by whom. Ask each time: all of it can change. */

/** Where the editor is worked by key combinations. */
export const isDesktopPosShortcutEnvironment = (): boolean => isWindowsProductClient() || !isPhoneLayout();

/** What the user's own settings of the editor are stored under. */
export function editorAccountKey(): string {
  const user = currentUser();
  return String(user?.id || user?.user_number || 'local');
}
