/*
 * Keeps one popup window filled with the connection state and the latest payments from
 * `mpConsole`. Opening, updating and closing share `smallWindow`, and content goes through
 * `write`, which notices when the window is gone and forgets it. Until it is opened again, updates
 * then do nothing.
 */
import type { MPPaymentRecord } from '../../../contract/payment-notices';
import { html, type Markup, setHtml } from '../../core/dom';
import { isAndroidApp } from '../../core/host/mode';
import { services } from '../../core/services';
import { connectionText, interruptedText } from '../console-state/connection';
import { minorMoney, paymentTime } from '../console-state/formats';
import { currentScope } from '../console-state/place';
import { mpConsole } from '../console-state/state';

/** A small window of its own with the latest payments, to leave beside another program. */

const name = 'varno-payments';
const size = 'width=400,height=520,resizable=yes';
const mostPayments = 6;

let smallWindow: Window | null = null;

/** `about:blank` brings nothing along, neither its title nor the page's look. */
function furnish({ document: page }: Window): void {
  // Runs before every write, so the title serves as the mark that the page is furnished. Without
  // it each update would append the stylesheets again.
  if (page.title) return;
  page.title = '最新流水 · 柏砚';
  page.documentElement.lang = 'zh-CN';
  for (const sheet of document.querySelectorAll<HTMLLinkElement>('link[rel="stylesheet"]')) {
    const link = page.createElement('link');
    link.rel = 'stylesheet';
    link.href = sheet.href;
    page.head.append(link);
  }
  page.body.className = 'mp-small-window';
}

function write(content: Markup): void {
  if (!smallWindow || smallWindow.closed) {
    smallWindow = null;
    return;
  }
  try {
    // Touching the document of another origin throws, hence the `try` around both calls.
    furnish(smallWindow);
    setHtml(smallWindow.document.body, content);
  } catch {
    // The user has taken it to another address.
    smallWindow = null;
  }
}

const paymentHtml = (payment: MPPaymentRecord): Markup =>
  html`<article><b>${payment.direction === 'expense' && '− '}${minorMoney(payment.amount_minor, payment.currency)}</b><small>${paymentTime(payment.timestamp)}</small><span>${[payment.status_label, payment.channel_label, payment.method_label].join(' · ')}</span></article>`;

export function updateMiniWindow(): void {
  const { snapshot, scope, isInterrupted } = mpConsole;
  if (!smallWindow) return;
  // A snapshot of the former account or shop isn't shown under the new one.
  if (!snapshot || scope !== currentScope()) {
    write(html`<p>正在等待收款资料…</p>`);
    return;
  }
  write(
    html`<h1>最新流水</h1><p>${isInterrupted ? interruptedText : connectionText(snapshot)}${snapshot.demonstration && ' · 演示数据，流水都是虚构的'}</p>${snapshot.items.slice(0, mostPayments).map(paymentHtml)}`,
  );
}

export function openMiniWindow(): void {
  if (isAndroidApp()) {
    services.notice('手机上不能打开悬浮播报，请在电脑上使用。', true);
    return;
  }
  // With an empty address and a fixed name, the browser hands back a window of that name that is
  // still open instead of making a second. A blocked popup gives null.
  const opened = window.open('', name, size);
  if (!opened) {
    services.notice('浏览器拦住了悬浮播报，请允许本页弹出窗口后再试。', true);
    return;
  }
  // The popup loses its reference to this page, while this page keeps its own in `smallWindow`.
  opened.opener = null;
  smallWindow = opened;
  updateMiniWindow();
}

export function closeMiniWindow(reason = ''): void {
  if (reason) write(html`<p>${reason}</p>`);
  // `write` may just have set this to null.
  smallWindow?.close();
  smallWindow = null;
}
