/*
 * Changes the live document and checks what `followPage` tells its followers, and when. Followers
 * share one observer, so each test registers with the signal of `leave`, and aborting it
 * afterwards takes them off again. Tests wait for a frame to see a delivery, or only for a
 * microtask to see whether a frame was asked for.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { followPage } from './page-observer';
import { nextFrame, pretendHidden } from './page-under-test';

let leave = new AbortController();
afterEach(() => {
  // Aborted before the body is emptied, so the clearing is told to nobody. A new controller is
  // needed because `followPage` ignores a signal that is already aborted.
  leave.abort();
  leave = new AbortController();
  document.body.replaceChildren();
});

const add = (markup: string): void => document.body.insertAdjacentHTML('beforeend', markup);

test('tells what came and where something changed, each once, all of a frame together', async () => {
  add('<section class="area"><p>一</p><p title="1">二</p></section>');
  const told: number[][] = [];
  followPage(
    (changes) =>
      told.push(
        [changes.added('.eye'), changes.around('.area'), changes.withAttribute(['title'])].map(({ size }) => size),
      ),
    ['title', 'lang'],
    leave.signal,
  );
  add('<i class="eye"></i>');
  add('<p><i class="eye"></i><b></b></p>');
  // Moving both elements records them as removed and added once more, yet they still count as two.
  document.body.append(...document.querySelectorAll('.eye'));
  for (const line of document.querySelectorAll<HTMLElement>('.area p')) {
    line.textContent = '三';
    line.lang = 'es';
  }
  document.querySelector('[title]')?.removeAttribute('title');
  await nextFrame();
  // Two arrivals, one area around both edited lines, and one element whose title changed; the
  // changes of `lang` are not counted under `title`.
  expect(told).toEqual([[2, 1, 1]]);
  leave.abort();
  add('<i class="eye"></i>');
  await nextFrame();
  expect(told).toHaveLength(1);
});

test('one follower that fails keeps no other from its work', async () => {
  const reported = vi.spyOn(window, 'reportError').mockReturnValue();
  const changed = vi.fn();
  const failing = () => {
    throw new Error('broken');
  };
  followPage(failing, [], leave.signal);
  followPage(changed, [], leave.signal);
  add('<p></p>');
  await nextFrame();
  expect([changed.mock.calls.length, reported.mock.calls.length]).toEqual([1, 1]);
  reported.mockRestore();
});

test('finds what comes in a long list, and only that', async () => {
  add('<ul><li class="eye"></li></ul>');
  const found: string[][] = [];
  followPage((changes) => found.push([...changes.added('.eye')].map(({ id }) => id)), [], leave.signal);
  // Only rows 0 and 20 get the class, as 20 divides them; the item that was there before must not
  // be found.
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
  // Mutation observers report in a microtask, so the records have been handed over when this
  // returns.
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
  // The first change is still waiting for its frame here, and hiding the page delivers it. The
  // second arrives while the page is hidden and needs no frame at all.
  pretendHidden(true);
  expect(changed).toHaveBeenCalledTimes(1);
  add('<p></p>');
  await Promise.resolve();
  expect(changed).toHaveBeenCalledTimes(2);
  pretendHidden(false);
});
