import { $, whenParsed } from '../../core/dom';
import { followPhoneLayout, isPhoneLayout } from '../phone-layout';

/**
 * The first-level tabs beyond a press on one: the desktop's page title, the start tab of narrow windows, the overview's
 * entries and the sheet with further areas. All of it presses the real tab, so that rights and loading stay in one place.
 */

const narrowStartTab = 'priceSearch';

/** Titles that differ from what the tab says. */
const pageTitles: Partial<Record<string, string>> = {
  overview: '概览',
  priceSearch: '商品管理',
  promotions: '促销活动',
  sales: '销售管理',
  results: '采购分析',
  tools: '工具',
  team: '团队',
  management: '系统设置',
  labels: '标签',
  outage: '收银',
  scaleTracking: '称重核销',
};

const sheetTabs = ['results', 'tools', 'scaleTracking'];

function tabBar(): HTMLElement | null {
  return $('nav.tabs');
}

/** Some areas are reached through another one's bar. */
function tabOf(key: string): HTMLElement | null {
  const tabs = document.querySelectorAll<HTMLElement>('nav.tabs [data-tab], nav.subtabs [data-tab]');
  return [...tabs].find((tab) => tab.dataset.tab === key) ?? null;
}

function init(): void {
  showNarrowStartTab();
  followActiveTab();
  leaveOverviewOnNarrowWindows();
  document.addEventListener('click', pressTabOfShortcut);
  wireMoreSheet();
}

/** Only the marks move: the start tab is opened, and loaded, once the signed-in user is known. */
function showNarrowStartTab(): void {
  if (!isPhoneLayout() || !tabOf('overview')?.classList.contains('active')) return;
  for (const [key, active] of [
    ['overview', false],
    [narrowStartTab, true],
  ] as const) {
    tabOf(key)?.classList.toggle('active', active);
    document.getElementById(key)?.classList.toggle('active', active);
  }
}

function followActiveTab(): void {
  const bar = tabBar();
  const title = $('#desktopPageTitle');
  if (!bar || !title) return;
  const showTitle = (): void => {
    const active = bar.querySelector<HTMLElement>('.tab.active');
    if (!active) return;
    const text = pageTitles[active.dataset.tab ?? ''] ?? active.textContent?.trim() ?? '';
    if (title.textContent !== text) title.textContent = text;
  };
  new MutationObserver(showTitle).observe(bar, { attributeFilter: ['class'], subtree: true });
  showTitle();
}

function leaveOverviewOnNarrowWindows(): void {
  followPhoneLayout((isPhone) => {
    if (isPhone && tabOf('overview')?.classList.contains('active')) tabOf(narrowStartTab)?.click();
  });
}

function pressTabOfShortcut(event: MouseEvent): void {
  if (!(event.target instanceof Element)) return;
  const key = event.target.closest('[data-overview-tab]')?.getAttribute('data-overview-tab');
  if (key) tabOf(key)?.click();
}

function wireMoreSheet(): void {
  const sheet = $<HTMLDialogElement>('#mobileMoreMenu');
  const button = $('#mobileMoreButton');
  if (!sheet || !button) return;
  button.addEventListener('click', () => {
    render();
    button.setAttribute('aria-expanded', 'true');
    sheet.showModal();
  });
  sheet.addEventListener('close', () => button.setAttribute('aria-expanded', 'false'));
  sheet.addEventListener('click', (event) => {
    if (!(event.target instanceof Element)) return;
    const key = event.target.closest<HTMLElement>('[data-open-tab]')?.dataset.openTab;
    if (!key && !event.target.closest('[data-close-mobile-more]')) return;
    sheet.close();
    if (key) tabOf(key)?.click();
  });
}

/** Fills the sheet with the tabs that the account may see at this moment. */
function render(): void {
  const actions = sheetTabs.flatMap((key) => {
    const tab = tabBar()?.querySelector<HTMLElement>(`[data-tab="${key}"]`);
    if (!tab || tab.classList.contains('hidden')) return [];
    const action = document.createElement('button');
    action.type = 'button';
    action.className = 'key more-action';
    action.dataset.openTab = key;
    action.textContent = tab.querySelector('[data-ui-nav-label]')?.textContent?.trim() || (tab.dataset.label ?? '');
    return [action];
  });
  $('[data-mobile-more-actions]')?.replaceChildren(...actions);
}

export function startNavigation(): void {
  window.VarnoUiNavigation = { init, render };
  whenParsed(init);
}
