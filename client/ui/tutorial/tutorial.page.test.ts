/*
 * Runs the manual on its real markup and styles, and compares the visible page with the pressed
 * button after each step.
 */
import { expect, test } from 'vitest';
import { element } from '../page-under-test';
import markup from './panel.html?raw';
import { startTutorial } from './tutorial';
import './panel.css';

const shownPages = (): (string | undefined)[] =>
  [...document.querySelectorAll<HTMLElement>('[data-tutorial-panel]')]
    .filter((page) => page.checkVisibility())
    .map((page) => page.dataset.tutorialPanel);
const pressed = (): (string | undefined)[] =>
  [...document.querySelectorAll<HTMLElement>('[aria-pressed="true"]')].map((button) => button.dataset.tutorialCategory);
const choose = (category: string): void => element(`[data-tutorial-category="${category}"]`).click();

test('the manual begins at its first page, and whoever comes back finds the page that he was reading', () => {
  // Renamed, these sources make the browser load nothing.
  document.body.innerHTML = markup.replaceAll('src="/', 'data-src="/');
  startTutorial();
  choose('tools');
  // Only `activatePage` counts as opening: the first call goes to `install` although `tools` was
  // chosen before, and later calls leave the choice alone.
  window.VarnoTutorial?.activatePage();
  expect([shownPages(), pressed()]).toEqual([['install'], ['install']]);

  choose('checkout');
  window.VarnoTutorial?.activatePage();
  expect([shownPages(), pressed()]).toEqual([['checkout'], ['checkout']]);
  // Choosing the shown page again doesn't close it.
  choose('checkout');
  expect(shownPages()).toEqual(['checkout']);
});
