/*
 * Asks the signed-in person for the login again, fetches a supplier's stored password and writes
 * it into that supplier's field of the settings form for some seconds. Opening the dialog sets the
 * supplier, submitting its form sends the request, and the reply fills the field and starts the
 * timer that empties it. One field at a time is shown; it and its timer are kept together, so a
 * new reveal first hides the old one. A turn counter ties a reply to the dialog that asked for it.
 * The listeners are bound once at the start, when the dialog has to be in the document already.
 */
import {
  crawlerParts,
  crawlerPaths,
  type PasswordRevealRequest,
  type RevealedPassword,
} from '../../../contract/crawlers';
import { holdCurrent } from '../../core/current';
import { $ } from '../../core/dom';
import { showFailure } from '../../core/requests/show-failure';
import { services } from '../../core/services';
import { isAccountSupplier, supplierCredentialFields } from '../wholesalers';

/** Shows a stored password for a while, to whoever proves that he is the one who is signed in. */

const shortestSeconds = 10;
const usualSeconds = 30;

let supplierRevealInput: HTMLInputElement | null = null;
let supplierRevealTimer = 0;
/** Raised whenever the dialog opens or closes: what was asked for before is no longer wanted. */
let dialogTurn = 0;

const dialog = (): HTMLDialogElement | null => $<HTMLDialogElement>('#supplierPasswordDialog');
const typedIn = (id: string): string => $<HTMLInputElement>(`#${id}`)?.value ?? '';

/**
 * Empties the field whatever it holds by now, typed text included. The timer is stopped even when
 * no field is shown, so an old one can't hide a later password early.
 */
export function clearSupplierRevealedPassword(): void {
  clearTimeout(supplierRevealTimer);
  if (!supplierRevealInput) return;
  supplierRevealInput.value = '';
  window.VarnoPasswordVisibility?.set(supplierRevealInput, false);
  supplierRevealInput = null;
}

function closeSupplierPasswordDialog(): void {
  // A request still under way is stale from here on: its reply neither fills a field nor reports a
  // failure.
  dialogTurn += 1;
  const element = dialog();
  element?.querySelector('form')?.reset();
  if (element) window.VarnoPasswordVisibility?.reset(element);
  if (element?.open) element.close();
}

export function openSupplierPasswordDialog(supplier: string): void {
  clearSupplierRevealedPassword();
  // Closing resets the form, so the supplier's name is written after it.
  closeSupplierPasswordDialog();
  const name = $<HTMLInputElement>('#supplierPasswordName');
  if (name) name.value = supplier;
  const title = $('#supplierPasswordTitle');
  if (title) title.textContent = `查看保存的密码 · ${services.supplierLabel(supplier)}`;
  // A request from an earlier turn no longer frees the button, so a new dialog has to do it.
  setConfirming(false);
  dialog()?.showModal();
  $('#supplierRevealLoginNumber')?.focus();
}

function setConfirming(isConfirming: boolean): void {
  const button = $<HTMLButtonElement>('#confirmSupplierPassword');
  if (button) button.disabled = isConfirming;
}

async function revealSupplierPassword(event: Event): Promise<void> {
  event.preventDefault();
  const supplier = typedIn('supplierPasswordName');
  // Taken before the wait, so that it stands for the dialog that was submitted.
  const isWanted = holdCurrent(() => dialogTurn);
  setConfirming(true);
  try {
    const reply = await services.api<RevealedPassword>(
      `${crawlerPaths.crawlers}/${encodeURIComponent(supplier)}${crawlerParts.passwordReveal}`,
      {
        method: 'POST',
        json: {
          login_identifier: typedIn('supplierRevealLoginNumber').trim(),
          login_password: typedIn('supplierRevealAccountPassword'),
        } satisfies PasswordRevealRequest,
        // A wrong password here says nothing about the connection to the shop.
        preserveDatabaseSessionOnForbidden: true,
        changesNothing: true,
      },
    );
    if (isWanted()) show(supplier, reply);
  } catch (error) {
    if (isWanted()) showFailure(error);
  } finally {
    // After a success the dialog has closed and raised the turn, so the button stays disabled
    // until the next opening.
    if (isWanted()) setConfirming(false);
  }
}

function show(supplier: string, { password, visible_seconds }: RevealedPassword): void {
  const name = isAccountSupplier(supplier) && supplierCredentialFields[supplier].password;
  const input = name && $<HTMLInputElement>(`#settingsForm [name="${name}"]`);
  // Thrown before anything is changed: the dialog stays open, and the caller shows the message and
  // frees the button.
  if (!input) throw new Error('这个网站没有密码栏。');
  clearSupplierRevealedPassword();
  supplierRevealInput = input;
  input.value = password;
  window.VarnoPasswordVisibility?.set(input, true);
  // An open modal dialog keeps the focus from the form behind it, so it closes before the field is
  // focused.
  closeSupplierPasswordDialog();
  input.scrollIntoView({ behavior: 'smooth', block: 'center' });
  input.focus({ preventScroll: true });

  const label = services.supplierLabel(supplier);
  // A missing or zero time becomes 30 seconds and a shorter one than 10 is raised: 0 gives 30, 5
  // gives 10, 45 stays 45.
  const seconds = Math.max(shortestSeconds, visible_seconds || usualSeconds);
  services.notice(`${label} 的密码显示 ${seconds} 秒`);
  supplierRevealTimer = window.setTimeout(() => {
    clearSupplierRevealedPassword();
    services.notice(`${label} 的密码已重新隐藏`);
  }, seconds * 1000);
}

/** Nobody takes a password out of its field; only the attempt to copy it is explained. */
export function guardPassword(input: HTMLInputElement): void {
  for (const leaving of ['copy', 'cut', 'dragstart']) {
    input.addEventListener(leaving, (event) => {
      event.preventDefault();
      if (leaving === 'copy') services.notice('为了安全，密码不能复制。', true);
    });
  }
}

export function startPasswordReveal(): void {
  const element = dialog();
  element?.querySelector('form')?.addEventListener('submit', (event) => void revealSupplierPassword(event));
  for (const id of ['closeSupplierPassword', 'cancelSupplierPassword']) {
    document.getElementById(id)?.addEventListener('click', closeSupplierPasswordDialog);
  }
  // Escape and the phone's back key close it too, and leave what was typed.
  element?.addEventListener('close', () => {
    // The event comes after close() has returned. If the dialog was closed and opened again in one
    // go, it is open by now, and closing here would take away the new one.
    if (!element.open) closeSupplierPasswordDialog();
  });
}
