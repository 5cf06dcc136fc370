import { expect, test } from 'vitest';
import { centreOf, element, mouse } from '../page-under-test';
import './components.css';
import './tokens.css';

test.each(['tick', 'switch'])('in a list that was scrolled a press on a %s changes that one', async (kind) => {
  const options = Array.from({ length: 20 }, (_, place) => {
    return `<p><label class="${kind}"><input type="checkbox" value="${place}"><i></i><span>${place}</span></label></p>`;
  });
  document.body.innerHTML = `<div style="height: 200px; overflow-y: auto">${options.join('')}</div>`;
  element('div').scrollTop = 10_000;
  const point = centreOf(element('p:nth-child(19) i'));
  await mouse('mousePressed', point);
  await mouse('mouseReleased', point);
  const changed = [...document.querySelectorAll<HTMLInputElement>(':checked')].map(({ value }) => value);
  expect(changed).toEqual(['18']);
});
