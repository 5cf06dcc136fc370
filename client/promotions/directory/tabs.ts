/*
 * Switches the promotions page between its tabs, by click or by the arrow, Home and End keys. A
 * key is turned into a click on the tab it leads to, so both ways end in the same selection, which
 * shows that tab's panel and lets the page draw or read.
 */
import { $ } from '../../core/dom';
import { services } from '../../core/services';
import { runRound } from './edge-trail';
import { reading } from './reading';

const strip = (): HTMLElement | null => $('#promotionSubnav');
const tabs = (): HTMLElement[] => [...(strip()?.querySelectorAll<HTMLElement>('[role="tab"]') ?? [])];

function selectPromotionTab(selected: HTMLElement): void {
  for (const tab of tabs()) {
    const isSelected = tab === selected;
    tab.ariaSelected = String(isSelected);
    // The Tab key stops only at the selected tab; the arrows reach the others.
    tab.tabIndex = isSelected ? 0 : -1;
    const panel = document.getElementById(tab.getAttribute('aria-controls') ?? '');
    if (panel) panel.hidden = !isSelected;
  }
  reading.savedNotice = '';
  runRound(selected);
  void services.showPromotionsPage();
}

const tabAround = ({ target }: Event): HTMLElement | null =>
  target instanceof Element ? target.closest<HTMLElement>('[role="tab"]') : null;

/** The tab that a key leads to; the first follows the last. */
function tabForKey(key: string, from: HTMLElement): HTMLElement | undefined {
  const all = tabs();
  const place = all.indexOf(from);
  if (key === 'Home') return all[0];
  if (key === 'End') return all.at(-1);
  if (key === 'ArrowRight') return all[(place + 1) % all.length];
  // From place 0, `at(-1)` gives the last tab. Going right needs the remainder: with three tabs,
  // (2 + 1) % 3 is 0.
  return key === 'ArrowLeft' ? all.at(place - 1) : undefined;
}

export function bindTabs(): void {
  strip()?.addEventListener('click', (event) => {
    const tab = tabAround(event);
    if (tab) selectPromotionTab(tab);
  });
  strip()?.addEventListener('keydown', (event) => {
    const from = tabAround(event);
    const tab = from && tabForKey(event.key, from);
    if (!tab) return;
    event.preventDefault();
    tab.focus();
    // A press like any other, for whoever else follows the tabs
    tab.click();
  });
}
