/*
 * Keeps the header of the connection records card in step with the record elements on the page.
 * One pass runs at once, and another on the next frame after a watched change inside the settings;
 * each reads the newest record from the DOM and writes its result, time and history button back.
 * The observer sees those writes too, so they are made only where something differs, and a pass
 * that changes nothing ends the cycle. Elements are created when they aren't found, so they return
 * after the card is redrawn. The header's button keeps no state of its own: it mirrors the card's
 * own toggle and passes clicks on to it.
 */
import { $, rawHtml, setHtml, whenParsed } from '../../core/dom';
import { isAndroidApp } from '../../core/host/mode';
import { icon } from '../../ui/look/icons';

const styleId = 'connection-record-disclosure-style';
const statusId = 'databaseConnectionLatestStatus';

/** The card's header says how the newest connection went, so the record below needs no heading of its own. */
const styles = `
.database-connection-records-card > header > .connection-records-title { display: contents; }
.database-connection-records-card > header h3 { flex: none; }
#${statusId} { order: 1; flex: 1; min-width: 0; color: var(--ink-2); font-size: var(--t-body);
  line-height: 20px; font-weight: var(--bold); text-align: right; word-break: keep-all; overflow-wrap: anywhere; }
#${statusId}[data-result="success"] { color: var(--ok); }
#${statusId}[data-result="failed"] { color: var(--bad); }
.connection-record-history-toggle { order: 2; display: grid; place-items: center; width: var(--touch); height: var(--touch);
  margin-left: auto; padding: 0; border: 0; border-radius: var(--r-key); background: none; color: var(--ink-2); }
.connection-record-history-toggle[data-empty="true"] { opacity: 0.5; }
.connection-record.latest:has(> dl) > .connection-record-heading, .connection-record.latest .connection-record-title { display: none; }
`;

/** Writing only what differs: the page's own changes would call for the next pass for ever. */
function setText(element: Element, text: string): void {
  if (element.textContent !== text) element.textContent = text;
}
function setAttributes(element: Element, values: Record<string, string>): void {
  for (const [name, value] of Object.entries(values)) {
    // Setting an attribute counts as a mutation even when the value stays the same, and
    // aria-expanded is among the watched ones.
    if (element.getAttribute(name) !== value) element.setAttribute(name, value);
  }
}

function addStyles(): void {
  // The id marks the style element, so later calls add no second copy.
  if (document.getElementById(styleId)) return;
  const style = document.createElement('style');
  style.id = styleId;
  style.textContent = styles;
  document.head.append(style);
}

function resultOf(latest: Element | null): string {
  // The record's class carries its result. No record, or one with another class, gives "none", for
  // which the styles above have no colour.
  return ['success', 'failed', 'cancelled'].find((word) => latest?.classList.contains(word)) ?? 'none';
}

function showLatestResult(header: Element, latest: Element | null): void {
  // Looked up by id on each pass: a redrawn header may have dropped the element, and one that is
  // still there is reused.
  let status = document.getElementById(statusId);
  if (!status) {
    status = document.createElement('span');
    status.id = statusId;
    status.setAttribute('role', 'status');
    header.append(status);
  }
  const text = latest?.querySelector('.connection-record-title')?.textContent.trim() ?? '';
  setText(status, text);
  // Without a record or a title the text is empty and the status is hidden.
  if (status.hidden !== (text === '')) status.hidden = text === '';
  setAttributes(status, { 'data-result': resultOf(latest) });
}

function showLatestTime(latest: Element | null): void {
  const fields = latest?.querySelector('dl');
  const time = latest?.querySelector('.connection-record-time')?.textContent.trim();
  // Needs both the field list and a time; otherwise the record is left as it is.
  if (!fields || !time) return;
  let row = fields.querySelector('[data-connection-latest-time]');
  if (!row) {
    // Built once per field list and found again by its data attribute, so later passes only update
    // the value.
    row = document.createElement('div');
    row.setAttribute('data-connection-latest-time', '');
    row.append(document.createElement('dt'), document.createElement('dd'));
    row.firstElementChild?.replaceChildren('连接时间');
    fields.append(row);
  }
  const value = row.querySelector('dd');
  if (value) setText(value, time);
}

/**
 * Asked anew on each pass and each click, since a redraw may have replaced the button.
 */
const historyToggle = (card: Element): HTMLButtonElement | null => card.querySelector('[data-more-connection-records]');

function showHistoryToggle(card: Element, titleArea: HTMLElement, opened: WeakSet<Element>): void {
  const toggle = historyToggle(card);
  if (!toggle) return;
  let button = titleArea.querySelector('[data-connection-history-toggle]');
  if (!button) {
    button = document.createElement('button');
    button.className = 'connection-record-history-toggle';
    setAttributes(button, { type: 'button', 'data-connection-history-toggle': '' });
    setHtml(button, rawHtml(icon('down')));
    titleArea.append(button);
  }
  // The card's toggle is the only source for open or closed; the header's button copies it here.
  const isOpen = toggle.getAttribute('aria-expanded') === 'true';
  setAttributes(button, {
    'aria-expanded': String(isOpen),
    'aria-controls': toggle.getAttribute('aria-controls') ?? 'databaseConnectionRecordHistoryList',
    'aria-label': toggle.disabled ? '暂无连接记录，查看提示' : isOpen ? '收起连接记录' : '查看更多连接记录',
    'data-empty': String(toggle.disabled),
  });
  // Once the toggle is enabled there are records to open, so the line saying there are none goes
  // away.
  if (!toggle.disabled) titleArea.parentElement?.querySelector('[data-connection-records-hint]')?.remove();
  // Each pass comes through here with a new arrow function, which addEventListener would add
  // again. A second listener would click the toggle twice and close what the first had opened. A
  // redrawn title area is a new element and gets its own listener, while the WeakSet doesn't hold
  // on to the old one.
  if (opened.has(titleArea)) return;
  opened.add(titleArea);
  titleArea.addEventListener('click', (event) => openHistory(event, card, titleArea));
}

function openHistory(event: MouseEvent, card: Element, titleArea: HTMLElement): void {
  // The whole title area reacts, not just the arrow. A tap on the heading finds no button and goes
  // on; a tap on the icon finds the history button around it; any other button keeps its own
  // action.
  const pressed = event.target instanceof Element ? event.target.closest('button') : null;
  if (pressed && !pressed.hasAttribute('data-connection-history-toggle')) return;
  event.preventDefault();
  const toggle = historyToggle(card);
  // The real toggle does the work. If that changes its aria-expanded, the observer brings the
  // header's button up to date.
  if (toggle && !toggle.disabled) toggle.click();
  else sayThatThereIsNone(titleArea);
}

function sayThatThereIsNone(titleArea: HTMLElement): void {
  const hint = '还没有连接记录，请先开始检测。';
  // Tries the page's notices in order of preference at the moment of the click; only without
  // either does it write a line below the title.
  if (window.VarnoSaveResultNotices) window.VarnoSaveResultNotices.showResult(hint, 'warning');
  else if (window.lumatraNotice) window.lumatraNotice(hint);
  else {
    // Reuses the line from an earlier click, so repeated clicks don't pile up hints.
    let line = titleArea.parentElement?.querySelector('[data-connection-records-hint]');
    if (!line) {
      line = document.createElement('p');
      setAttributes(line, { role: 'status', 'data-connection-records-hint': '' });
      titleArea.after(line);
    }
    setText(line, hint);
  }
}

/** In the phone app the header of the connection records tells how the newest one went, and opens the earlier ones. */
export function startConnectionRecordSummary(): void {
  if (!isAndroidApp()) return;
  whenParsed(() => {
    const settings = $('#settings');
    if (!settings) return;
    addStyles();
    const listening = new WeakSet<Element>();
    let isScheduled = false;
    const pass = (): void => {
      // Cleared before any work or early return, or else no later change could schedule a pass
      // again.
      isScheduled = false;
      const card = $('#databaseConnectionRecordsInline');
      const header = card?.tagName === 'SECTION' ? card.querySelector('header') : null;
      if (!card || !header) return;
      const latest = card.querySelector('.connection-record.latest');
      showLatestResult(header, latest);
      showLatestTime(latest);
      const diagnose = card.querySelector('[data-open-connection-diagnostics]');
      // The new text no longer matches the test, so this changes each button only once.
      if (diagnose?.textContent.trim() === '开始检测连接') diagnose.textContent = '开始检测';
      const titleArea = header.querySelector<HTMLElement>('.connection-records-title');
      if (titleArea) showHistoryToggle(card, titleArea, listening);
    };
    // Runs before the observer starts, so the first writes don't call for a second pass.
    pass();
    // Many changes within a frame lead to one pass. Of the attributes only aria-expanded and
    // disabled are watched, so writing data-result, aria-label or hidden wakes nothing.
    new MutationObserver(() => {
      if (isScheduled) return;
      isScheduled = true;
      requestAnimationFrame(pass);
    }).observe(settings, {
      subtree: true,
      childList: true,
      characterData: true,
      attributeFilter: ['aria-expanded', 'disabled'],
    });
  });
}
