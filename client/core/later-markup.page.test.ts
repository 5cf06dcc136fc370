/*
 * Checks against a real document that work bound to an area waits until its templates are
 * replaced, and that supplied parts are matched by index.
 */
import { expect, test } from 'vitest';
import { insertMarkup, withMarkup } from './later-markup';

test('what belongs to markup that waits starts together with it, and only once', () => {
  document.body.innerHTML = '<main><template data-area="settings"><input id="sound"></template></main>';
  const found: (string | undefined)[] = [];
  const bind = (): void => void found.push(document.querySelector('#sound')?.id);
  withMarkup('settings', bind);
  expect(found).toEqual([]);
  // The first call replaces the template and answers true; the second finds none left and answers
  // false.
  expect([insertMarkup('settings'), insertMarkup('settings')]).toEqual([true, false]);
  withMarkup('settings', bind);
  expect(found).toEqual(['sound', 'sound']);
});

test('what came with the program fills the places that are still there', () => {
  const place = (part: number): string => `<p><template data-area="team" data-part="${part}"></template></p>`;
  document.body.innerHTML = place(0) + place(1) + place(2);
  // Part 0 now has no template, so its markup is passed over.
  document.querySelector('p')?.remove();
  insertMarkup('team', ['<b>0</b>', '<b>1</b>', '<b>2</b>']);
  expect(document.body.innerHTML).toBe('<p><b>1</b></p><p><b>2</b></p>');
});
