/*
 * Shows one help at a time in a single element, which is built at the first opening and used again
 * afterwards. `open` is the state shared by all functions: opening closes the former card before
 * setting it, and closing empties it. Each opening has its own AbortController, through which
 * closing ends the countdown and the listener on the dialog. Closing answers whether there was a
 * card, which lets callers decide if a tap or key has been used up.
 */
import { html, setHtml } from '../../core/dom';
import { viewport } from '../../ui/dialogs/help-floating';
import { placeHelp } from '../../ui/dialogs/help-place';
import { extractQuestionHelp, readingTime } from './reading';
import type { QuestionHelpCard } from './services';

/** The one card of the phone that shows every help of the page, beside what was tapped for it, until it has been read. */

interface OpenHelp {
  readonly panel: HTMLElement;
  readonly trigger: HTMLElement;
  readonly cards: readonly QuestionHelpCard[];
  /** Ends its timers and listeners. */
  readonly end: AbortController;
}

/**
 * In CSS pixels: a view 360 wide gives the card 360 - 2 * 12 = 336, and from 504 on it stays at
 * 480.
 */
const widest = 480;
const margin = 12;

let panel: HTMLElement | null = null;
let open: OpenHelp | null = null;

export const openTrigger = (): HTMLElement | null => open?.trigger ?? null;
export const isInQuestionHelp = (target: Element): boolean => open?.panel.contains(target) ?? false;

function buildPanel(): HTMLElement {
  const built = document.createElement('section');
  built.id = 'androidQuestionHelp';
  built.className = 'android-question-help';
  built.hidden = true;
  built.setAttribute('role', 'dialog');
  built.setAttribute('aria-modal', 'false');
  built.setAttribute('aria-labelledby', 'aqhTitle');
  setHtml(
    built,
    html`<header>
      <h3 id="aqhTitle"></h3>
      <span data-aqh-time role="timer" aria-live="off"></span>
      <button class="key bare close-sign" type="button" data-aqh-close aria-label="关闭说明">×</button>
    </header><div data-aqh-body tabindex="0"></div>`,
  );
  built.querySelector('[data-aqh-close]')?.addEventListener('click', () => {
    // Has to be read before closing, which empties `open`; the focus then goes back to the
    // question mark without moving the page.
    const trigger = openTrigger();
    closeQuestionHelp();
    trigger?.focus({ preventScroll: true });
  });
  return built;
}

export function closeQuestionHelp(): boolean {
  if (!open) return false;
  const { panel: shown, trigger, end } = open;
  open = null;
  end.abort();
  // A card that couldn't become a popover is put away by `hidden` alone.
  if (shown.matches(':popover-open')) shown.hidePopover();
  shown.hidden = true;
  trigger.setAttribute('aria-expanded', 'false');
  return true;
}

/** False for a help that says nothing. */
export function openQuestionHelp(container: Element, trigger: HTMLElement): boolean {
  // Read before anything is closed, so a help without content leaves the present card as it is.
  const { title, cards } = extractQuestionHelp(container, trigger);
  if (cards.length === 0) return false;
  window.VarnoHelpAutoClose?.closeOtherQuestionMarkHelp();
  if (container instanceof HTMLDetailsElement) container.open = false;
  // Must come before `open` is set anew: otherwise the former countdown would close the new card,
  // and the former question mark would still be marked as expanded.
  closeQuestionHelp();
  panel ??= buildPanel();
  const end = new AbortController();
  open = { panel, trigger, cards, end };
  // What lies outside an open dialog can't be touched.
  const dialog = trigger.closest('dialog[open]');
  (dialog ?? document.body).append(panel);
  dialog?.addEventListener('close', closeQuestionHelp, { signal: end.signal });
  const heading = panel.querySelector('h3');
  if (heading) heading.textContent = title;
  // Has to be visible before it is placed, since a hidden element measures 0 high.
  panel.hidden = false;
  trigger.setAttribute('aria-expanded', 'true');
  showAbovePage(panel);
  renderQuestionHelp(open);
  return true;
}

/**
 * A popover stands in the top layer, above whatever z-index the page uses, and 'manual' keeps the
 * browser from closing it on an outside tap. Where `showPopover` fails, the card stays an ordinary
 * element.
 */
function showAbovePage(shown: HTMLElement): void {
  try {
    shown.popover = 'manual';
    shown.showPopover();
  } catch {
    shown.popover = null;
  }
}

function renderQuestionHelp({ panel: shown, cards, end }: OpenHelp): void {
  const body = shown.querySelector('[data-aqh-body]');
  const rows = cards.map(
    ({ icon, label, body: text, note }) => html`<div class="aqh-card ${note && 'is-note'}">
      <span aria-hidden="true">${icon}</span><p class="aqh-copy"><b>${label}</b>${text}</p></div>`,
  );
  setHtml(body, html`${rows}`);
  // The element is used again, so it could still be scrolled from the help before.
  body?.scrollTo({ top: 0 });
  countDown(shown, readingTime(cards), end.signal);
  positionQuestionHelp();
}

function countDown(shown: HTMLElement, seconds: number, signal: AbortSignal): void {
  const time = shown.querySelector('[data-aqh-time]');
  // Each tick counts from this fixed end, so a late tick still shows the right number: 1000 ms
  // before the end it says 1.
  const closesAt = Date.now() + seconds * 1000;
  const tell = (): void => {
    const left = Math.max(0, Math.ceil((closesAt - Date.now()) / 1000));
    if (time) time.textContent = `${left} 秒`;
  };
  tell();
  const tick = setInterval(tell, 1000);
  const close = setTimeout(closeQuestionHelp, seconds * 1000);
  signal.addEventListener('abort', () => {
    clearInterval(tick);
    clearTimeout(close);
  });
}

export function positionQuestionHelp(): void {
  if (!open?.trigger.isConnected) return;
  const { panel: shown, trigger } = open;
  const seen = viewport();
  const width = Math.min(widest, seen.width - 2 * margin);
  shown.style.width = `${width}px`;
  shown.style.maxHeight = `${Math.floor((seen.height * 2) / 3)}px`;
  // Measured only after width and greatest height are set, because the width decides how the text
  // wraps.
  const { height } = shown.getBoundingClientRect();
  const { left, top } = placeHelp({ width, height, rightAligned: false }, trigger.getBoundingClientRect(), seen, false);
  // Important, so that even `!important` rules in the page's stylesheets can't move the card.
  shown.style.setProperty('left', `${left}px`, 'important');
  shown.style.setProperty('top', `${top}px`, 'important');
}
