/*
 * Works the history menu with real key presses, because focus is what is checked: each key goes to
 * the element that the last one left focused.
 */
import { expect, it } from 'vitest';
import { userEvent } from 'vitest/browser';
import { element } from '../../ui/page-under-test';
import { openInquiry } from '../inquiry-under-test';
import { rememberSearch } from './history';

it('the last searches are walked through with the arrow keys, from their sign and back to the box', async () => {
  openInquiry();
  for (const query of ['leche', 'yerba']) rememberSearch(query);
  const toggle = element('#searchHistoryToggle');
  toggle.focus();
  toggle.click();
  const focused: (string | undefined)[] = [];
  for (const key of ['ArrowDown', 'ArrowDown', 'ArrowUp', 'ArrowUp', 'ArrowDown']) {
    await userEvent.keyboard(`{${key}}`);
    // An entry is known by its text. The search box has no text content, so its id is noted
    // instead.
    focused.push(document.activeElement?.textContent || document.activeElement?.id);
  }
  expect(focused).toEqual(['yerba', 'leche', 'yerba', 'globalSearchInput', 'yerba']);
  toggle.focus();
  await userEvent.keyboard('{Escape}');
  expect(element('#globalSearchHistoryMenu').classList.contains('hidden')).toBe(true);
});
