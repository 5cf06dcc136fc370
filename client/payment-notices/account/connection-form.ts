/*
 * Shows the form that connects a payment account and sends it to the server. While the number is
 * typed, the other fields follow the accounts already known in `mpConsole`. After a successful
 * answer the form gives way to the notification address, the payments are loaded and the caller is
 * told. If the account or shop changes during the wait, the answer is not shown and the console
 * checks its scope instead.
 */
import { type MPAccountReply, paymentNoticePaths } from '../../../contract/payment-notices';
import { holdCurrent } from '../../core/current';
import { html, type Markup, setHtml, setOptionalFormValue } from '../../core/dom';
import { errorMessage } from '../../core/requests/error';
import { services } from '../../core/services';
import { setWorking } from '../../ui/working-button';
import { currentScope } from '../console-state/place';
import { askPayments } from '../console-state/requests';
import { mpConsole } from '../console-state/state';
import { shownAccount } from '../views/account-header';

const textField = (name: string, label: string, attributes = html``): Markup =>
  html`<label class="field"><span class="cap">${label}</span><input class="box" name="${name}" autocomplete="off"${attributes}></label>`;

const digits = html` inputmode="numeric" pattern="[0-9]*"`;

/**
 * The field names are the keys of the JSON that is sent, and `followAccount` and `openAccountForm`
 * find their inputs by them.
 */
const formHtml = html`<form class="mp-account-form" autocomplete="off">${textField('merchant_id', '收款账户编号', html` required maxlength="30"${digits}`)}${textField('name', '账户名称', html` required maxlength="80"`)}${textField('display_name', '显示名称', html` maxlength="80"`)}${textField('alias', 'Alias', html` maxlength="80" autocapitalize="off" spellcheck="false"`)}${textField('cvu', 'CVU', html` maxlength="22"${digits}`)}<label class="field"><span class="cap">访问令牌（Access Token）</span><input class="box" type="password" name="access_token" autocomplete="new-password" aria-describedby="mpTokenNote"><span class="sub" id="mpTokenNote">加密保存，不会再显示。已连接的账户留空即保留原来的。</span></label><button class="key main" type="submit">连接账户</button></form>`;

/** Writes what is known of the account whose number stands in the form. The access token never comes back. */
function followAccount(form: HTMLFormElement, number: HTMLInputElement): void {
  // The number whose account last filled the fields, or '' while they hold only what was typed.
  let filledFrom = '';
  const follow = (): void => {
    const id = number.value.trim();
    const account = mpConsole.snapshot?.accounts.find((known) => String(known.id) === id);
    // What was typed for a new account stays while its number is put right.
    if (!account && !filledFrom) return;
    // Going from a known 123 to an unknown 1234 clears the three profile fields once. `filledFrom`
    // is then '', so what is typed after that survives further changes of the number.
    filledFrom = account ? id : '';
    // Without an account, or with a profile that lacks some of these, the missing ones become ''.
    // The account name isn't among them and stays as it stands.
    const { display_name = '', alias = '', cvu = '' } = account?.profile ?? {};
    for (const [name, value] of Object.entries({ display_name, alias, cvu })) setOptionalFormValue(form, name, value);
    if (account) setOptionalFormValue(form, 'name', account.name);
  };
  number.value = String(shownAccount()?.id ?? '');
  number.addEventListener('input', follow);
  // Setting `value` from code fires no input event, so the first filling has to be called for.
  follow();
}

/** `onConnected` runs once the payments of the account have been read. */
export function openAccountForm(container: HTMLElement, onConnected: () => void): void {
  setHtml(container, formHtml);
  const form = container.querySelector('form');
  const number = container.querySelector<HTMLInputElement>('[name="merchant_id"]');
  if (!form || !number) return;
  followAccount(form, number);
  form.addEventListener('submit', (event) => {
    // Without this the browser would submit the form itself and load the page anew.
    event.preventDefault();
    void connect(form, container, onConnected);
  });
  number.focus();
}

/** The provider itself is asked whether it knows the account. */
const connectingLimitMs = 60_000;

/**
 * Every named field goes along, a token left blank as '' rather than missing.
 */
function send(form: HTMLFormElement): Promise<MPAccountReply> {
  return askPayments<MPAccountReply>(paymentNoticePaths.account, {
    method: 'POST',
    json: Object.fromEntries(new FormData(form)),
    answerLimitMs: connectingLimitMs,
  });
}

async function connect(form: HTMLFormElement, container: HTMLElement, onConnected: () => void): Promise<void> {
  const key = form.querySelector('button');
  // Held before the request, so that it stands for the account and shop the form was sent for.
  const isCurrent = holdCurrent(currentScope);
  setWorking(key, true);
  try {
    const { notification_url } = await send(form);
    if (!isCurrent()) return services.checkConsoleScope();
    // The fields have no default values, so this empties all of them, the token included. `send`
    // has already read them by now.
    form.reset();
    services.notice('收款账户连接成功');
    setHtml(
      container,
      html`<p class="mp-account-address">官方通知地址：<b>${notification_url}</b></p><p class="note">请在 Mercado Pago 开发者后台的 Webhooks 里填写这个地址，到账后就会立即通知本店。</p>`,
    );
    // The new account's records of these dates haven't been asked for yet.
    mpConsole.autoSyncedRange = '';
    // Where `VarnoMPBroadcast` isn't present there is nothing to wait for, and `onConnected`
    // follows directly.
    await window.VarnoMPBroadcast?.load();
    onConnected();
  } catch (error) {
    // An error that belongs to the former scope isn't reported in the new one.
    if (isCurrent()) services.notice(errorMessage(error) || '收款账户没有连接成功，请稍后再试。', true);
    else services.checkConsoleScope();
  } finally {
    setWorking(key, false);
  }
}
