/*
 * Makes sure that the settings markup is in the page, fills the shared heading for the wanted pane
 * and then leaves only that pane visible.
 */
import { $ } from '../dom';
import { insertSettings } from './settings-markup';
import { headingOf } from './settings-pages';

/** Shows one pane of the settings panel, which several areas share. */
export function activateSettingsPanel(wanted: string): void {
  // Has to run first: the lookups below skip an element that isn't there without a word, so its
  // text would stay unset.
  insertSettings();
  const pane = wanted === 'version' ? 'profile' : wanted;
  const heading = headingOf(pane);
  setText('#settingsPaneIcon', heading.icon);
  setText('#settingsPaneTitle', heading.title);
  setText('#settingsPaneDescription', heading.description);
  $('#settingsPaneHeading')?.classList.toggle('visually-hidden', !heading.isShown);
  $('#catalogSettingsSubnav')?.classList.toggle('hidden', pane !== 'catalog');
  // A name that no pane carries leaves all of them hidden, under the heading that `headingOf`
  // falls back to.
  for (const element of document.querySelectorAll<HTMLElement>('[data-settings-pane]')) {
    const shown = element.dataset.settingsPane === pane;
    element.classList.toggle('hidden', !shown);
    element.hidden = !shown;
    element.setAttribute('aria-hidden', String(!shown));
  }
}

function setText(selector: string, text: string): void {
  const element = $(selector);
  if (element) element.textContent = text;
}
