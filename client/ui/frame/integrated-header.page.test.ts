/*
 * Checks in a browser, with the style sheets loaded, where the tab bar ends up: inside the top bar
 * when the root element has the phone shell's class, and in its old place otherwise. Order and
 * rows are read from the boxes on screen, because CSS can show the tabs in another order than the
 * markup has.
 */
import { beforeEach, expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { element } from '../page-under-test';
import { startIntegratedHeader } from './integrated-header';
import '../look/components.css';
import './integrated-header.css';

const tab = (key: string, order = ''): string =>
  `<button class="tab" data-tab="${key}" style="order: ${order}"><span class="ui-nav-icon"></span>${key}</button>`;
/**
 * Tabs that the style sheets hide drop out here, which is why `overview` is in the markup but not
 * in the expected list.
 */
const shown = (): HTMLElement[] =>
  [...document.querySelectorAll<HTMLElement>('.tab')].filter((each) => each.checkVisibility());

beforeEach(async () => {
  await page.viewport(390, 844);
  document.documentElement.className = 'android-native-shell';
  document.body.innerHTML = `<header class="topbar">
      <div class="topbar-brand"><button class="brand"></button></div><div class="database-status"></div>
    </header>
    <nav class="tabs">${tab('overview')}${tab('priceSearch')}${tab('sales')}${tab('tools')}${tab('team')}${tab('management')}${tab('labels', '3')}${tab('outage')}</nav>`;
});

test('the phone app has its tabs in the top bar, in two rows; a tab that was given a place keeps it', () => {
  startIntegratedHeader();
  expect(element('.topbar').getBoundingClientRect().height).toBe(88);
  const places = shown().map((each) => ({ key: each.dataset.tab, box: each.getBoundingClientRect() }));
  // Sorts by row, then from left to right. `labels` is seventh in the markup yet third here, as
  // its inline order of 3 is kept.
  places.sort((one, other) => one.box.top - other.box.top || one.box.left - other.box.left);
  expect(places.map(({ key }) => key)).toEqual([
    'priceSearch',
    'sales',
    'labels',
    'tools',
    'team',
    'outage',
    'management',
  ]);
  // Seven tabs give four above and three below, and two rows of 44px fill the 88px of the bar.
  expect(places.map(({ box }) => [box.top, box.height])).toEqual([
    ...Array(4).fill([0, 44]),
    ...Array(3).fill([44, 44]),
  ]);
});

test('elsewhere the tabs stay where they are', () => {
  document.documentElement.className = '';
  startIntegratedHeader();
  expect(element('.tabs').parentElement).toBe(document.body);
});
