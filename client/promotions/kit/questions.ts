import { isPhoneLayout } from '../../ui/phone-layout';

let isAlertOpen = false;

/**
 * On the phone a message gets a dialog: the line for errors may lie outside the screen there. Answers whether the message
 * was taken; if not, the caller says it in its line.
 */
export function showPhoneAlert(message: string): boolean {
  const dialog = window.LumatraDialog;
  if (!isPhoneLayout() || !dialog) return false;
  if (isAlertOpen) return true;
  isAlertOpen = true;
  const answered = (): void => {
    isAlertOpen = false;
  };
  dialog.alert({ title: '柏砚提示', message, confirmText: '知道了' }).then(answered, answered);
  return true;
}

/** Asks from within an open editor, about what stands in the marks: “可口可乐”将从这个活动移除。 */
export async function confirmPromotionAction(
  editor: HTMLElement,
  title: string,
  subject: string,
  text: string,
  confirmLabel: string,
): Promise<boolean> {
  const isOpen = (): boolean => editor.isConnected && editor.hasAttribute('open');
  const question = { icon: '删', title, message: `“${subject}”${text}`, confirmText: confirmLabel, focusCancel: true };
  const isConfirmed = await window.LumatraDialog?.confirm({ ...question, isCurrent: isOpen });
  return isConfirmed === true && isOpen();
}
