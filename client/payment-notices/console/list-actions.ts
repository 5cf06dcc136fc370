/*
 * Answers presses on the parts of the payments page that are redrawn: rows, pager, currencies and
 * views. The listeners sit on containers that stay, and each handler finds the pressed key by its
 * id or data attribute. A handler then changes `mpConsole` and either loads again, when other
 * records are needed, or only draws anew from the snapshot at hand.
 */
import { $, html } from '../../core/dom';
import { services } from '../../core/services';
import { type MPView, mpConsole } from '../console-state/state';
import { dialogBody, openDetailDialog } from '../views/dialog';
import { markView } from '../views/view';
import { loadRecords } from './loading';

/** What is drawn anew all the time is found by its marks. */
function answerClick({ target }: MouseEvent): void {
  if (!(target instanceof Element)) return;
  // `closest` stops at the innermost mark, so a replay key inside a row with `data-mp-detail`
  // replays and doesn't open the detail.
  const key = target.closest<HTMLElement>('#mpReadAgain, #mpPrev, #mpNext, [data-mp-replay], [data-mp-detail]');
  if (!key || key.matches(':disabled')) return;
  const { mpReplay, mpDetail, mpMerchant = '' } = key.dataset;
  if (key.id === 'mpReadAgain') void loadRecords();
  else if (key.id === 'mpPrev') turnPage(-1);
  else if (key.id === 'mpNext') turnPage(1);
  else if (mpReplay) replay(mpMerchant, mpReplay);
  else if (mpDetail) void services.openPaymentDetail(mpMerchant, mpDetail);
}

/** The page before or after the one on the screen. */
function turnPage(step: -1 | 1): void {
  const shown = window.VarnoMPHistory?.pageBase(mpConsole.snapshot?.page, mpConsole.page) ?? mpConsole.page;
  // Back from page 1 stays at 1. There is no upper limit here; the disabled key for the next page
  // is what stops at the end.
  mpConsole.page = Math.max(1, shown + step);
  void loadRecords();
}

function replay(merchantId: string, id: string): void {
  // Both have to match, as an id is only looked for within its account. Marks in the page are
  // strings, hence `String`.
  const isMeant = (item: { id: string; merchant_id: string }): boolean =>
    String(item.id) === id && String(item.merchant_id) === merchantId;
  const payment = mpConsole.snapshot?.items.find(isMeant);
  // The payment may have left the snapshot since the row was drawn; then nothing is said.
  if (payment) services.announcePayment(payment, true);
}

function chooseCurrency({ target }: MouseEvent): void {
  const currency = target instanceof Element && target.closest<HTMLElement>('[data-mp-currency]')?.dataset.mpCurrency;
  if (!currency) return;
  mpConsole.currency = currency;
  services.renderConsoleView();
}

function chooseView({ target }: MouseEvent): void {
  const tab = target instanceof Element ? target.closest<HTMLElement>('[data-mp-view]') : null;
  if (!tab) return;
  // Set before the two calls below, which get no argument and so must find the view in
  // `mpConsole`.
  mpConsole.view = tab.dataset.mpView as MPView;
  $('#mpViewContent')?.replaceChildren();
  markView();
  services.renderConsoleView();
}

/** With the arrow keys from one view to the next, as in every list of tabs. */
function moveAmongTabs(event: KeyboardEvent): void {
  const step = { ArrowRight: 1, ArrowLeft: -1 }[event.key];
  if (!step || !(event.target instanceof HTMLElement)) return;
  const tabs = [...document.querySelectorAll<HTMLElement>('#mpBroadcast [data-mp-view]')];
  // Goes round at both ends. With five tabs, right from the last is 5 % 5 = 0; left from the first
  // is -1, which `at` counts from the end. Only the focus moves; the view changes at a click.
  tabs.at((tabs.indexOf(event.target) + step) % tabs.length)?.focus();
}

/** The phone has one view, which the settings must not take the place of. */
function openPhoneSettings(): void {
  openDetailDialog('播报设置', html``);
  const body = dialogBody();
  if (body) services.renderNoticeSettings(body);
}

export function startListActions(): void {
  // Each container is looked up once, so the page's HTML has to be there first; one that is
  // missing gets no listener.
  $('#mpViewContent')?.addEventListener('click', answerClick);
  $('#mpCurrencies')?.addEventListener('click', chooseCurrency);
  $('#mpPhoneSettings')?.addEventListener('click', openPhoneSettings);
  const views = $('#mpBroadcast .mp-views');
  views?.addEventListener('click', chooseView);
  views?.addEventListener('keydown', moveAmongTabs);
}
