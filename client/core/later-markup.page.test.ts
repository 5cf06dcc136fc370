import { expect, test } from 'vitest';
import { insertMarkup, withMarkup } from './later-markup';

test('what belongs to markup that waits starts together with it, and only once', () => {
  document.body.innerHTML = '<main><template data-area="settings"><input id="sound"></template></main>';
  const found: (string | undefined)[] = [];
  const bind = (): void => void found.push(document.querySelector('#sound')?.id);
  withMarkup('settings', bind);
  expect(found).toEqual([]);
  expect([insertMarkup('settings'), insertMarkup('settings')]).toEqual([true, false]);
  withMarkup('settings', bind);
  expect(found).toEqual(['sound', 'sound']);
});
