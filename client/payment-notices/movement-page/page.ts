/*
 * Shows one movement in a modal dialog, reads it from the server, and takes the dialog away when
 * the reader leaves or the shop changes. The variable `open` holds the one page there is; opening
 * another closes it first. A page remembers the scope it began in, and whatever arrives after a
 * wait is used only if page and scope are still the current ones. Everything that leaves goes
 * through closeMovementPage, which stops the timer and the key listener.
 */
import { type MPPaymentDetail, type MPPaymentDetailReply, paymentNoticePaths } from '../../../contract/payment-notices';
import { $, html, rawHtml, setHtml } from '../../core/dom';
import { errorMessage } from '../../core/requests/error';
import { services } from '../../core/services';
import { lastOpenDialog } from '../../ui/dialogs/open-dialogs';
import { icon } from '../../ui/look/icons';
import { consolePanel, currentScope, isAccessRefused } from '../console-state/place';
import { askPayments } from '../console-state/requests';
import { drawOnPhone } from '../movement/drawing';
import type { MPDetailOptions } from '../published';
import { phoneLoadingView, plainHeading } from './loading';

/** One movement over the whole of the phone's screen. */

interface MovementPage {
  readonly dialog: HTMLDialogElement;
  readonly body: HTMLElement;
  readonly merchantId: string;
  readonly id: string;
  /**
   * Taken once at opening. When it is empty nothing is read, and the page asks for a login and a
   * shop instead.
   */
  readonly scope: string;
  readonly options: MPDetailOptions;
  /** Ends what runs and listens for the page. */
  readonly ended: AbortController;
}

let open: MovementPage | null = null;

const scopeLookMs = 250;
const openClass = 'mp-detail-page-open';

export const isMovementPageOpen = (): boolean => open !== null;

export async function openMovementPage(merchantId: string, id: string, options: MPDetailOptions = {}): Promise<void> {
  closeMovementPage();
  // The ids become text here because readMovement compares them with ===; a number 1001 would
  // never equal '1001'.
  const page = showPage({ merchantId: String(merchantId), id: String(id), options });
  if (page.scope) await load(page);
  else setHtml(page.body, html`${plainHeading}<p class="mp-detail-error">请先登录并选择门店，再查看交易。</p>`);
}

function showPage(asked: Pick<MovementPage, 'merchantId' | 'id' | 'options'>): MovementPage {
  const dialog = document.createElement('dialog');
  dialog.id = 'mpTransactionPage';
  dialog.setAttribute('aria-labelledby', 'mpTransactionTitle');
  const back = html`<button class="key bare mp-detail-back" type="button" aria-label="返回">${rawHtml(icon('back'))}</button>`;
  setHtml(dialog, html`<header class="mp-detail-top">${back}<span>交易详情</span></header>`);
  const body = document.createElement('div');
  body.className = 'mp-detail-page-body';
  dialog.append(body);
  const page = { ...asked, dialog, body, scope: currentScope(), ended: new AbortController() };
  open = page;
  document.body.append(dialog);
  document.documentElement.classList.add(openClass);
  // The page behind can be neither reached nor read out, and the back key and the toasts find their way by themselves.
  dialog.showModal();
  followPage(page);
  return page;
}

function followPage({ dialog, scope, ended: { signal } }: MovementPage): void {
  const leave = (): void => {
    // The browser sends `close` some time after dialog.close(), when the next page may already be
    // open. Without this comparison the old dialog's event would close the new page.
    if (open?.dialog === dialog) closeMovementPage();
  };
  dialog.querySelector('.mp-detail-back')?.addEventListener('click', leave);
  dialog.addEventListener('close', leave);
  const leaveByEscape = (event: KeyboardEvent): void => {
    // Escape belongs to the topmost dialog, so one that stands above this page gets the key
    // itself.
    if (event.key !== 'Escape' || lastOpenDialog() !== dialog) return;
    event.preventDefault();
    event.stopPropagation();
    leave();
  };
  window.addEventListener('keydown', leaveByEscape, { capture: true, signal });
  const look = setInterval(() => {
    // The comparison with false matters: a missing panel gives undefined and leaves the page open,
    // and only a panel that is there but not active closes it.
    if (currentScope() !== scope || consolePanel()?.classList.contains('active') === false) leave();
  }, scopeLookMs);
  // An interval knows nothing of abort signals, so it is cleared by hand.
  signal.addEventListener('abort', () => clearInterval(look));
}

/** Answers whether one was open. */
export function closeMovementPage(): boolean {
  if (!open) return false;
  const { dialog, ended } = open;
  // Cleared before anything else happens, so that whatever the closing sets off finds no page open
  // and a second call answers false.
  open = null;
  ended.abort();
  // A toast that was shown on the page outlives it.
  const toast = $('#notice');
  // contains(null) is false, so nothing is moved when there is no toast.
  if (dialog.contains(toast)) document.body.append(toast ?? '');
  // close() has to come before remove(): it is what gives the focus back to the element that had
  // it.
  dialog.close();
  dialog.remove();
  document.documentElement.classList.remove(openClass);
  return true;
}

/**
 * A reply isn't cancelled when its page goes; it is dropped here, by identity of the page and by
 * scope.
 */
const isCurrent = (page: MovementPage): boolean => open === page && currentScope() === page.scope;

/**
 * Runs at opening and again for each retry, and every run replaces the whole body. Drawing errors
 * are caught like reading errors and end in the failure view.
 */
async function load(page: MovementPage): Promise<void> {
  const { dialog, body, merchantId, id, options } = page;
  dialog.ariaBusy = 'true';
  setHtml(body, phoneLoadingView(merchantId, id, options));
  try {
    const payment = await readMovement(merchantId, id);
    if (!isCurrent(page)) return;
    drawOnPhone(body, payment, options.accounts);
  } catch (error) {
    if (!isCurrent(page)) return;
    if (isAccessRefused(error)) return refuse(page, error);
    showFailure(page, errorMessage(error));
  }
  // Success and ordinary failure both arrive here. The copy button is absent after a failure, and
  // the heading takes the focus because the old contents are gone.
  dialog.ariaBusy = 'false';
  body.querySelector('#mpCopyTransaction')?.addEventListener('click', () => void copyNumber(page));
  body.querySelector('h1')?.focus({ preventScroll: true });
}

async function readMovement(merchantId: string, id: string): Promise<MPPaymentDetail> {
  // Encoding keeps each id within its own part of the path: 'a/b' becomes 'a%2Fb'.
  const path = `${paymentNoticePaths.detail}${encodeURIComponent(merchantId)}/${encodeURIComponent(id)}`;
  const { payment } = await askPayments<Partial<MPPaymentDetailReply>>(path);
  if (payment && String(payment.id) === id && String(payment.merchant_id) === merchantId) return payment;
  throw new Error('收到的不是这笔交易的资料，请重新读取');
}

function refuse({ options }: MovementPage, error: unknown): void {
  const message = errorMessage(error) || '没有查看收款的权限';
  // The page goes first, so the callback and the notice meet an app without it.
  closeMovementPage();
  options.onUnauthorized?.(message);
  services.notice(message, true);
}

function showFailure(page: MovementPage, message: string): void {
  const retry = html`<button class="key mp-detail-retry" type="button">重新读取</button>`;
  setHtml(
    page.body,
    html`${plainHeading}<p class="mp-detail-error" role="alert">${message || '读取失败，请稍后重试'}</p>${retry}`,
  );
  page.body.querySelector('.mp-detail-retry')?.addEventListener('click', () => void load(page));
}

async function copyNumber(page: MovementPage): Promise<void> {
  // The second handler turns a refusal into false, so a failed copy becomes a notice and not an
  // unhandled rejection.
  const isCopied = await navigator.clipboard.writeText(page.id).then(
    () => true,
    () => false,
  );
  if (isCurrent(page)) services.notice(isCopied ? '单号已复制' : '无法复制，请长按单号选择后复制', !isCopied);
}
