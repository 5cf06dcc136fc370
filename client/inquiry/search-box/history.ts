/*
 * Keeps the last keyword searches of the account in storage and offers them in a menu.
 * startSearchHistory binds the boxes of both layouts; later calls look up the parts that belong to
 * the host. The menu is redrawn from storage when a search is remembered and when the toggle is
 * clicked. Choosing an entry fills the box and switches to keyword mode, but starts no search
 * here.
 */
import { $, html, setHtml } from '../../core/dom';
import { isWindowsFullCatalogMode } from '../../core/host/mode';
import { currentUser } from '../../core/rights/scoped-identity';
import { readJson, writeJson } from '../../core/storage';
import { searchHistoryEntries, withSearchRemembered } from './history-rules';
import { setInquirySearchMode } from './modes';

/** The account's last keyword searches, in a menu below the search box. */

const boxes = {
  windows: { menu: '#windowsSearchHistoryMenu', toggle: '#windowsSearchHistoryToggle', input: '#windowsInquiryInput' },
  page: { menu: '#globalSearchHistoryMenu', toggle: '#searchHistoryToggle', input: '#globalSearchInput' },
} as const;

type Box = (typeof boxes)[keyof typeof boxes];

/**
 * The elements are looked up at each call and may be missing, so callers test them first. Without
 * an argument the host decides which box is meant.
 */
export function inquirySearchHistoryParts(box: Box = isWindowsFullCatalogMode() ? boxes.windows : boxes.page) {
  return { menu: $(box.menu), toggle: $(box.toggle), input: $<HTMLInputElement>(box.input) };
}

/**
 * Built anew at each call, so that another account gets its own history at once; without a user
 * the entries go under 'local'.
 */
function searchHistoryKey(): string {
  return `varno-search-history-v1:${currentUser()?.id ?? 'local'}`;
}

export function readSearchHistory(): string[] {
  return searchHistoryEntries(readJson(searchHistoryKey()));
}

export function rememberSearch(query: string): void {
  const before = readSearchHistory();
  const entries = withSearchRemembered(before, query);
  // Repeating the newest search touches neither storage nor menu. The same words in other capitals
  // do count as a change, since the latest spelling is kept.
  if (entries.length === before.length && entries.every((entry, index) => entry === before[index])) return;
  writeJson(searchHistoryKey(), entries);
  renderSearchHistory();
}

function renderSearchHistory(): void {
  const { menu, toggle } = inquirySearchHistoryParts();
  if (!menu || !toggle) return;
  const entries = readSearchHistory();
  const options = entries.map(
    (entry) =>
      html`<button class="search-history-option" type="button" data-history-query="${entry}">${entry}</button>`,
  );
  setHtml(menu, entries.length > 0 ? html`${options}` : html`<p class="search-history-empty">还没有搜索记录</p>`);
  toggle.classList.toggle('has-history', entries.length > 0);
}

/**
 * The menu's hidden class is the one record of whether it is open; aria-expanded follows it on
 * both controls.
 */
export function setSearchHistoryOpen(open: boolean): void {
  const { menu, toggle, input } = inquirySearchHistoryParts();
  // Asked at every letter typed
  if (!menu || !toggle || !input || open !== menu.classList.contains('hidden')) return;
  menu.classList.toggle('hidden', !open);
  for (const control of [toggle, input]) control.setAttribute('aria-expanded', String(open));
}

/** Down from the box or its sign: to the first entry of the open history; false when there is none. */
export function enterSearchHistory(): boolean {
  const { menu } = inquirySearchHistoryParts();
  const entry = menu?.classList.contains('hidden') ? null : menu?.querySelector('button');
  entry?.focus();
  return Boolean(entry);
}

function bindBox(box: Box): void {
  const { menu, toggle, input } = inquirySearchHistoryParts(box);
  if (!menu || !toggle || !input) return;
  toggle.addEventListener('click', (event) => {
    // Keeps the click from the document's handler, which closes the menu for clicks outside the
    // history control.
    event.stopPropagation();
    setInquirySearchMode('keyword', { focus: false });
    renderSearchHistory();
    setSearchHistoryOpen(menu.classList.contains('hidden'));
  });
  toggle.addEventListener('keydown', (event) => {
    if (event.key === 'Escape') setSearchHistoryOpen(false);
    else if (event.key === 'ArrowDown' && enterSearchHistory()) event.preventDefault();
  });
  menu.addEventListener('click', (event) => {
    const option = event.target instanceof Element ? event.target.closest('[data-history-query]') : null;
    if (!option) return;
    input.value = option.getAttribute('data-history-query') ?? '';
    setSearchHistoryOpen(false);
    setInquirySearchMode('keyword');
  });
  menu.addEventListener('keydown', (event) => moveThroughMenu(event, input));
}

function moveThroughMenu(event: KeyboardEvent, input: HTMLElement): void {
  const entry = event.target instanceof Element ? event.target.closest('[data-history-query]') : null;
  const { key } = event;
  if (key === 'Escape') setSearchHistoryOpen(false);
  else if (!entry || (key !== 'ArrowDown' && key !== 'ArrowUp')) return;
  const next = key === 'ArrowDown' ? entry?.nextElementSibling : entry?.previousElementSibling;
  // Above the first entry stands the box itself.
  if (next instanceof HTMLElement) next.focus();
  else if (key !== 'ArrowDown') input.focus();
  // Also reached by ArrowDown on the last entry, where the focus stays: the key must not scroll
  // the page instead.
  event.preventDefault();
  event.stopPropagation();
}

/**
 * To be called once. A second call would bind every listener again, and one click on the toggle
 * would then open the menu and close it.
 */
export function startSearchHistory(): void {
  bindBox(boxes.windows);
  bindBox(boxes.page);
  document.addEventListener('click', ({ target }) => {
    if (!(target instanceof Element && target.closest('.search-history-control'))) setSearchHistoryOpen(false);
  });
}
