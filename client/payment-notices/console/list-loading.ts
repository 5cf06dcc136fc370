import { $, html, type Markup, setHtml } from '../../core/dom';
import { hasPhoneShell } from '../../core/host/mode';
import { prefersReducedMotion } from '../../ui/motion/preference';
import { consolePanel, isConsoleVisible } from '../console-state/place';
import type { MPHistoryLoading } from '../published';

/**
 * On the phone the list itself says that it is being read or couldn't be. After its pager was pressed, it says so there,
 * and the list comes back into view once the next page is in it.
 */

type Phase = '' | 'loading' | 'error';
type Control = HTMLButtonElement | HTMLInputElement | HTMLSelectElement;

let load: number | null = null;
let phase: Phase = '';
let isPaging = false;
/** The next load is the one that the pager asked for. */
let isPagerPressed = false;
/** Raised by whatever must keep the list from being brought into view. */
let generation = 0;
/** What each control was like before the load. */
const disabledBefore = new Map<Control, boolean>();

const spinner = html`<span class="mp-spinner" aria-hidden="true"></span>`;

function unlock(): void {
  for (const [control, wasDisabled] of disabledBefore) if (control.isConnected) control.disabled = wasDisabled;
  disabledBefore.clear();
}

function lock(list: Element): void {
  for (const control of list.querySelectorAll<Control>('button, input, select')) {
    if (!disabledBefore.has(control)) disabledBefore.set(control, control.disabled);
    control.disabled = true;
  }
}

/** Draws what is to be said where `place` is, once. */
function say(place: Element | null, className: string, words: Markup | null): void {
  const present = place?.querySelector<HTMLElement>(':scope > .mp-history-feedback');
  if (!words) present?.remove();
  if (!words || !place || present?.dataset.phase === phase) return;
  const box = present ?? document.createElement('div');
  box.className = `mp-history-feedback ${className}`.trim();
  box.dataset.phase = phase;
  box.setAttribute('role', 'status');
  setHtml(box, words);
  if (!present) place.prepend(box);
}

const retryKey = (word: string): Markup => html`<button class="key" type="button" id="mpHistoryRetry">${word}</button>`;

function pagerWords(): Markup | null {
  if (!isPaging || !phase) return null;
  if (phase === 'error') return html`<span>没有加载出来</span>${retryKey('重试')}`;
  return html`<span class="mp-page-loading">${spinner}正在加载…</span>`;
}

function listWords(): Markup | null {
  if (isPaging || !phase) return null;
  if (phase === 'error') return html`<p>流水暂时没加载出来，请重试。</p>${retryKey('重新加载')}`;
  return html`${spinner}<span>正在读取流水…</span>`;
}

/** After every change of the state, and after every drawing of the list. */
export function drawListLoading(): void {
  const panel = consolePanel();
  if (!hasPhoneShell() || !panel) return;
  if (phase) panel.dataset.mpHistoryFetch = phase;
  else delete panel.dataset.mpHistoryFetch;
  panel.toggleAttribute('data-mp-history-paging', isPaging && phase !== '');
  const list = $('#mpViewContent .mp-records');
  if (phase !== 'loading') unlock();
  if (!list) return;
  list.setAttribute('aria-busy', String(phase === 'loading'));
  say(list.querySelector('.mp-pagination'), phase === 'error' ? 'mp-page-error' : '', pagerWords());
  say(list.querySelector('.mp-records-body'), '', listWords());
  if (phase === 'loading') lock(list);
}

function begin(started: number): void {
  if (!hasPhoneShell()) return;
  generation += 1;
  load = started;
  phase = 'loading';
  isPaging = isPagerPressed;
  isPagerPressed = false;
  drawListLoading();
}

function end(ended: number): void {
  if (ended !== load || phase !== 'loading') return;
  const wasPaging = isPaging;
  load = null;
  phase = '';
  isPaging = false;
  drawListLoading();
  if (wasPaging) showListStart(generation);
}

function fail(failed: number, status?: number): void {
  if (failed !== load) return;
  const isSignInLost = status === 401 || status === 403;
  if (isSignInLost) clear();
  generation += 1;
  isPagerPressed = false;
  phase = isSignInLost ? '' : 'error';
  drawListLoading();
}

function clear(): void {
  generation += 1;
  load = null;
  phase = '';
  isPaging = false;
  isPagerPressed = false;
  drawListLoading();
}

/** Rows and sums that other filters chose would be taken for the new ones. */
function resetForFilters(): void {
  if (!hasPhoneShell() || !consolePanel()) return;
  generation += 1;
  isPaging = false;
  isPagerPressed = false;
  unlock();
  setHtml($('.mp-records-body'), html`<div class="mp-mobile-list mp-activity-list"></div>`);
  $('#mpStats')?.classList.remove('mp-direction-stats');
  setHtml($('#mpStats'), html`${['金额', '笔数'].map(waitingFigure)}`);
  $('#mpCurrencies')?.replaceChildren();
  const count = $('.mp-records-count');
  if (count) count.textContent = '';
  phase = 'loading';
  drawListLoading();
}

const waitingFigure = (label: string): Markup =>
  html`<article class="mp-stat" aria-busy="true"><span>${label}</span><strong>—</strong><small>正在读取</small></article>`;

const mostFrames = 12;

/** The fold above the list may be laid out a few frames later. */
function showListStart(wanted: number, frames = mostFrames): void {
  requestAnimationFrame(() => {
    if (wanted !== generation || phase || !isConsoleVisible()) return;
    const fold = $('#mpHistoryToggle');
    if (fold?.checkVisibility()) {
      fold.scrollIntoView({ block: 'start', behavior: prefersReducedMotion() ? 'auto' : 'smooth' });
    } else if (frames > 0) showListStart(wanted, frames - 1);
  });
}

const pagerKeys = '#mpPrev, #mpNext, .mp-page-error #mpHistoryRetry';

/** Whoever presses something else meanwhile isn't taken back to the list. */
function noticePress({ target }: MouseEvent): void {
  const key = target instanceof Element ? target.closest(pagerKeys) : null;
  if (key && !key.matches(':disabled')) isPagerPressed = true;
  else forgetPaging();
}

function forgetPaging(): void {
  if (!isPagerPressed && !isPaging) return;
  generation += 1;
  isPagerPressed = false;
  isPaging = false;
  drawListLoading();
}

export function startListLoading(): void {
  window.VarnoMPHistoryLoading = Object.freeze({ begin, end, fail, clear, resetForFilters } satisfies MPHistoryLoading);
  if (!hasPhoneShell()) return;
  document.addEventListener('click', noticePress, true);
  document.addEventListener('visibilitychange', () => document.hidden && forgetPaging());
  consolePanel()?.addEventListener('click', ({ target }) => {
    if (target instanceof Element && target.closest('#mpHistoryRetry')) void window.VarnoMPBroadcast?.load();
  });
}
