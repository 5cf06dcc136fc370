import { $ } from '../core/dom';

/** The settings' tabs. They can be pressed before what they lead to has loaded, which then opens where its user is. */

const menu = (): HTMLElement | null => $('#catalogSettingsSubnav');
const buttons = (): HTMLElement[] => [...(menu()?.querySelectorAll<HTMLElement>('[data-catalog-settings-tab]') ?? [])];

export const shownSettingsTab = (): string =>
  buttons().find((button) => button.ariaCurrent === 'page')?.dataset.catalogSettingsTab ?? '';

/** A name without a button is ignored. */
function showSettingsTab(tab: string): void {
  const all = buttons();
  if (!all.some((button) => button.dataset.catalogSettingsTab === tab)) return;
  for (const button of all) {
    const isChosen = button.dataset.catalogSettingsTab === tab;
    button.classList.toggle('active', isChosen);
    if (isChosen) button.setAttribute('aria-current', 'page');
    else button.removeAttribute('aria-current');
  }
  for (const panel of document.querySelectorAll<HTMLElement>('[data-catalog-settings-panel]')) {
    panel.hidden = panel.dataset.catalogSettingsPanel !== tab;
  }
  const refresh = $('#refreshCatalogFoundation')?.parentElement;
  if (refresh) refresh.hidden = tab !== 'categories';
}

export function startSettingsTabs(): void {
  menu()?.addEventListener('click', ({ target }) => {
    const tab = target instanceof Element && target.closest<HTMLElement>('[data-catalog-settings-tab]');
    if (tab) showSettingsTab(tab.dataset.catalogSettingsTab ?? '');
  });
}
