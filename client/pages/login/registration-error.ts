/*
 * Shows a registration problem in one modal dialog and, once that closes, puts the user back at
 * the field concerned. showRegistrationError stores the field and opens the dialog, which
 * errorDialog builds on first use and keeps. The dialog's close event leads to returnToField,
 * which uses up the stored field. Dialog and target are module state, so a second message while
 * the dialog is open replaces both the text and the target.
 */
import { html, setHtml } from '../../core/dom';
import type { FormField } from './field-problems';
import { goToField, regainFocus } from './focus';
import { page } from './page';

/** Problems of a registration stand in a dialog: on a phone the field concerned is often out of sight. */
let registrationErrorDialog: HTMLDialogElement | null = null;
let registrationErrorTarget: FormField | null = null;

export function showRegistrationError(message: string, field: FormField | null): void {
  const dialog = errorDialog();
  registrationErrorTarget = field;
  const text = dialog.querySelector('#authErrorMessage');
  if (text) text.textContent = message || '注册没有完成，请检查后重试。';
  if (!dialog.open) dialog.showModal();
}

/** Answers whether it was open. */
export function closeRegistrationError(): boolean {
  if (!registrationErrorDialog?.open) return false;
  registrationErrorDialog.close();
  return true;
}

/**
 * After this a closing dialog falls back to regainFocus. It still works right after close(),
 * because the browser delivers the close event later.
 */
export function forgetRegistrationErrorTarget(): void {
  registrationErrorTarget = null;
}

function errorDialog(): HTMLDialogElement {
  // showModal throws on a dialog outside the document, so a detached one is built anew.
  if (registrationErrorDialog?.isConnected) return registrationErrorDialog;
  const dialog = document.createElement('dialog');
  dialog.id = 'authErrorDialog';
  dialog.className = 'ask';
  dialog.setAttribute('aria-labelledby', 'authErrorTitle');
  dialog.setAttribute('aria-describedby', 'authErrorMessage');
  setHtml(
    dialog,
    html`<header><span class="badge" aria-hidden="true">核</span><div><small>注册没有提交</small><h2 id="authErrorTitle">请检查注册资料</h2></div></header>
      <p id="authErrorMessage"></p>
      <footer><button id="authErrorClose" class="key main" type="button">知道了</button></footer>`,
  );
  dialog.querySelector('#authErrorClose')?.addEventListener('click', () => dialog.close());
  // The event covers the button, the Escape key and closeRegistrationError alike.
  dialog.addEventListener('close', returnToField);
  document.body.append(dialog);
  registrationErrorDialog = dialog;
  return dialog;
}

function returnToField(): void {
  const field = registrationErrorTarget;
  registrationErrorTarget = null;
  if (page.mode === 'register' && field?.isConnected && !field.matches(':disabled')) goToField(field);
  else regainFocus();
}
