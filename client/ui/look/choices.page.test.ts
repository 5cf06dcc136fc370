/*
 * Scrolls a box of twenty options and compares positions on the screen: an input that reaches
 * above or below its own label has come loose from it.
 */
import { expect, test } from 'vitest';
import { element } from '../page-under-test';
import './components.css';
import './tokens.css';

test.each(['tick', 'switch'])(
  'the unseen checkbox of a %s scrolls with it, and takes no press meant for another',
  (kind) => {
    const option = `<label class="${kind}"><input type="checkbox"><i></i></label><br>`;
    document.body.innerHTML = `<div style="height: 200px; overflow-y: auto">${option.repeat(20)}</div>`;
    element('div').scrollTop = 300;
    // The strayed inputs are collected rather than counted, so a failure shows them.
    const strayed = [...document.querySelectorAll('input')].filter((input) => {
      const label = input.parentElement?.getBoundingClientRect();
      const { top, bottom } = input.getBoundingClientRect();
      return !label || top < label.top || bottom > label.bottom;
    });
    expect(strayed).toEqual([]);
  },
);
