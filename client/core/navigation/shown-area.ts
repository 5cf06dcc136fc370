import { $ } from '../dom';

/** The marks by which the page shows an area: its tab, its bar of sub-tabs, the page chosen in it, and its panel. */

const bars = {
  purchase: '#purchaseSubnav',
  sales: '#salesSubnav',
  settings: '#managementSubnav',
  team: '#teamSubnav',
  tools: '#toolsSubnav',
  rate: '#rateSubnav',
} as const;
export type SubNavigation = keyof typeof bars;

const subTabAttributes = {
  purchase: 'data-purchase-tab',
  sales: 'data-sales-tab',
  settings: 'data-management-tab',
  team: 'data-team-tab',
  tools: 'data-tools-tab',
  rate: 'data-rate-tab',
} as const satisfies Record<SubNavigation, string>;

function mark(element: Element, active: boolean): void {
  element.classList.toggle('active', active);
  if (active) element.setAttribute('aria-current', 'page');
  else element.removeAttribute('aria-current');
}

function markByAttribute(attribute: string, ...values: string[]): void {
  for (const button of document.querySelectorAll(`[${attribute}]`)) {
    mark(button, values.includes(button.getAttribute(attribute) ?? ''));
  }
}

/** One that stands within another area is marked together with that area. */
export function markTab(...tabs: string[]): void {
  markByAttribute('data-tab', ...tabs);
}

/** Without a target none is marked. */
export function markSubTab(bar: SubNavigation, target = ''): void {
  markByAttribute(subTabAttributes[bar], target);
  const tabs = $(bars[bar]);
  const tab = tabs?.querySelector('.active');
  if (tabs && tab) bringIntoBar(tab, tabs);
}

/** Where a small screen can't hold all of them, the one that is open isn't cut off. */
function bringIntoBar(tab: Element, tabs: Element): void {
  const { left, right } = tab.getBoundingClientRect();
  const frame = tabs.getBoundingClientRect();
  if (right > frame.right) tabs.scrollLeft += right - frame.right;
  else if (left < frame.left) tabs.scrollLeft += left - frame.left;
}

/** Shows these bars and hides the others. */
export function showBars(...shown: SubNavigation[]): void {
  for (const [name, selector] of Object.entries(bars)) {
    $(selector)?.classList.toggle('hidden', !shown.some((bar) => bar === name));
  }
}

export function shownPanelId(): string {
  return $('.tab-panel.active')?.id ?? '';
}

export function isPanelShown(id: string): boolean {
  return document.getElementById(id)?.matches('.tab-panel.active') ?? false;
}

/** It begins at its top, however far down the one before was read. */
export function showPanel(id: string): void {
  const isNew = !isPanelShown(id);
  for (const panel of document.querySelectorAll('.tab-panel')) panel.classList.toggle('active', panel.id === id);
  if (isNew) scrollTo({ top: 0, behavior: 'instant' });
}

export function markAccountButton(active: boolean): void {
  const button = $('#headerAccountButton');
  if (button) mark(button, active);
}

/** Areas with pages of their own draw the panel without a frame. */
export function setSubpageDetailShell(active: boolean): void {
  document.body?.classList.toggle('subpage-detail-active', active);
}
