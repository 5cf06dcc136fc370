/*
 * Presses a small group of buttons in a real page and checks both the answers of `chooseOption`
 * and the state it leaves on the buttons.
 */
import { expect, test } from 'vitest';
import { element } from '../../ui/page-under-test';
import { chooseOption } from './pressing';

test('of a group’s keys the chosen one alone is announced as pressed', () => {
  document.body.innerHTML = `<div><button aria-pressed="true" class="active">日</button><button aria-pressed="false">周</button>
    <button aria-pressed="false"><span>月</span></button></div>`;
  const group = element('div');
  const answers: boolean[] = [];
  group.addEventListener('click', (event) => answers.push(chooseOption(event)));
  // The first press reaches the third button through its span. The second finds it pressed
  // already, and the third hits the group beside its buttons.
  for (const pressed of [element('span'), element('span'), group]) pressed.click();
  expect(answers).toEqual([true, false, false]);
  const keys = [...group.querySelectorAll('button')];
  expect(keys.map(({ ariaPressed }) => ariaPressed)).toEqual(['false', 'false', 'true']);
  expect(keys.map(({ className }) => className)).toEqual(['', '', 'active']);
});
