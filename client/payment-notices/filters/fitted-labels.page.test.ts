/*
 * Puts the real panel markup on a page of 1280 pixels and reads the letter sizes back with
 * getComputedStyle, so the stylesheets imported here take part in the result. The single test
 * works on one page from top to bottom: a long first store name shrinks the common size, then a
 * chosen way to pay shows its short caption.
 */
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { element, nextFrame } from '../../ui/page-under-test';
import panel from '../query-bar/panel.html?raw';
import { fitFilterLabels, startFittedLabels } from './fitted-labels';
import '../../ui/look/tokens.css';
import '../../ui/look/components.css';
import '../query-bar/panel.css';
import './panel.css';

const select = (id: string): HTMLSelectElement => element<HTMLSelectElement>(`#${id}`);
const sizes = (): number[] =>
  [...document.querySelectorAll('.mp-report-selects select, .mp-filter-label-text')].map((shown) =>
    Number.parseFloat(getComputedStyle(shown).fontSize),
  );

test('one size for all filters, in which the longest words fit; the way to pay has a short name', async () => {
  await page.viewport(1280, 800);
  document.body.innerHTML = panel.replace(/\{icon [^}]*\}/g, '');
  startFittedLabels(element('.mp-report-selects'));
  await nextFrame();
  expect(new Set(sizes())).toEqual(new Set([16]));
  select('mpStore').options[0]?.replaceChildren('全部门店和所有仓库以及流动摊位');
  fitFilterLabels();
  const [size = 0, ...others] = sizes();
  expect([size < 16, size >= 9, new Set(others)]).toEqual([true, true, new Set([size])]);

  const method = select('mpMethod');
  method.add(new Option('Dinero disponible', 'account_money'));
  method.value = 'account_money';
  method.disabled = true;
  // Setting `value` or `disabled` from a script fires no event, and the listener sits on the row,
  // so the event has to bubble up to it.
  method.dispatchEvent(new Event('change', { bubbles: true }));
  expect(element('.mp-filter-label-text').textContent).toBe('可用余额');
  expect(element('.mp-filter-label-field').classList.contains('is-disabled')).toBe(true);
});
