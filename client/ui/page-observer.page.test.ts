import { afterEach, expect, test, vi } from 'vitest';
import { addedElements, decorateElements, followPage } from './page-observer';
import { nextFrame, pretendHidden } from './page-under-test';

let leave = new AbortController();
afterEach(() => {
  leave.abort();
  leave = new AbortController();
  document.body.replaceChildren();
});

const add = (markup: string): void => document.body.insertAdjacentHTML('beforeend', markup);

test('decorates what is there and what comes, each once, all of a frame together', async () => {
  add('<i class="eye"></i>');
  const decorate = vi.fn();
  decorateElements('.eye', decorate, leave.signal);
  expect(decorate.mock.calls.map(([elements]) => elements.length)).toEqual([1]);
  add('<i class="eye"></i>');
  add('<p><i class="eye"></i><b></b></p>');
  document.body.append(...document.querySelectorAll('.eye'));
  await nextFrame();
  expect(decorate.mock.calls.map(([elements]) => elements.length)).toEqual([1, 2]);
  leave.abort();
  add('<i class="eye"></i>');
  await nextFrame();
  expect(decorate).toHaveBeenCalledTimes(2);
});

test('finds what comes in a long list, and only that', async () => {
  add('<ul><li class="eye"></li></ul>');
  const found: string[][] = [];
  followPage((records) => found.push([...addedElements(records, '.eye')].map(({ id }) => id)), [], leave.signal);
  const rows = Array.from({ length: 40 }, (_, row) => `<li ${row % 20 ? '' : 'class="eye"'} id="${row}"></li>`);
  document.querySelector('ul')?.insertAdjacentHTML('beforeend', `${rows.join('')}<li><i class="eye" id="in"></i></li>`);
  await nextFrame();
  expect(found).toEqual([['0', '20', 'in']]);
});

test('asks for no frame while nothing changes, nor for attributes that nobody watches', async () => {
  const changed = vi.fn();
  followPage(changed, ['hidden'], leave.signal);
  const frames = vi.spyOn(window, 'requestAnimationFrame');
  document.body.title = 'unwatched';
  await Promise.resolve();
  expect(frames).not.toHaveBeenCalled();
  document.body.hidden = true;
  document.body.hidden = false;
  await Promise.resolve();
  expect(frames).toHaveBeenCalledTimes(1);
  frames.mockRestore();
  await nextFrame();
  expect(changed).toHaveBeenCalledTimes(1);
});

test('a hidden page, which has no frames, is told at once', async () => {
  const changed = vi.fn();
  followPage(changed, [], leave.signal);
  add('<p></p>');
  await Promise.resolve();
  pretendHidden(true);
  expect(changed).toHaveBeenCalledTimes(1);
  add('<p></p>');
  await Promise.resolve();
  expect(changed).toHaveBeenCalledTimes(2);
  pretendHidden(false);
});
