/*
 * Shows the text and picture of the chosen feature and lets the tabs be worked by mouse and arrow
 * keys. The choice lives in aria-selected on the tabs: choosing writes it there, and drawing reads
 * it back, so a change of language can redraw the panel without knowing the choice.
 */
import { $ } from '../../core/dom';
import { type Feature, featureTexts } from './feature-catalogue';
import type { Language } from './language';

const tabs = (): HTMLElement[] => [...document.querySelectorAll<HTMLElement>('[data-feature]')];
const isChosen = (tab: HTMLElement): boolean => tab.getAttribute('aria-selected') === 'true';

export function showFeature(language: Language): void {
  const chosen = tabs().find(isChosen);
  const feature = (chosen?.dataset.feature ?? 'products') as Feature;
  const { title, lines } = featureTexts[language][feature];
  $('[data-feature-title]')?.replaceChildren(title);
  const items = lines.map((line) => Object.assign(document.createElement('li'), { textContent: line }));
  $('[data-feature-list]')?.replaceChildren(...items);
  if (chosen) $('#featurePanel')?.setAttribute('aria-labelledby', chosen.id);
  for (const picture of document.querySelectorAll<HTMLElement>('[data-feature-picture]')) {
    picture.hidden = picture.dataset.featurePicture !== feature;
  }
}

export function startFeatureTabs(languageNow: () => Language): void {
  const choose = (chosen: HTMLElement): void => {
    for (const tab of tabs()) {
      tab.setAttribute('aria-selected', String(tab === chosen));
      // The Tab key stops at the chosen tab alone; the arrows lead to the others.
      tab.tabIndex = tab === chosen ? 0 : -1;
    }
    showFeature(languageNow());
  };
  const all = tabs();
  for (const [place, tab] of all.entries()) {
    tab.tabIndex = isChosen(tab) ? 0 : -1;
    tab.addEventListener('click', () => choose(tab));
    tab.addEventListener('keydown', ({ key }) => {
      const step = { ArrowRight: 1, ArrowLeft: -1 }[key];
      // Wraps at both ends: with six tabs, 5 + 1 gives 0, while 0 - 1 gives -1, which at() reads
      // as the last.
      const next = step && all.at((place + step) % all.length);
      if (!next) return;
      next.focus();
      choose(next);
    });
  }
}
