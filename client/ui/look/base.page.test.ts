/*
 * Clicks a summary filled by a block-level output and expects the details to open, so the output
 * must not swallow the press.
 */
import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { element } from '../page-under-test';
import './base.css';

test('a heading opens its part also where it says what is in there', async () => {
  document.body.innerHTML = '<details><summary><output>提前 7 天提醒</output></summary></details>';
  element('output').style.display = 'block';
  await userEvent.click(element('summary'));
  expect(element<HTMLDetailsElement>('details').open).toBe(true);
});
