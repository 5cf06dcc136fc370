/*
 * Plays mouse, touch and key input on a small list in a browser page and reads the result from the
 * order of the rows. A fresh list goes into the shared frame before a test, which then binds the
 * frame, drags from the centre of a grip and compares the keys of the children, joined into one
 * string. Afterwards the binding is destroyed, which also ends a drag that is still held.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { cdp, userEvent } from 'vitest/browser';
import { centreOf, element, mouse, nextFrame, slowDownAnimations, touch } from '../page-under-test';
import type { ReorderBinding, ReorderCommit, ReorderOptions } from '../services';
import { startReorder } from './reorder';
import '../look/components.css';
import './reorder.css';
import '../look/tokens.css';

startReorder();
// Slides outlast the steps of a test this way; a test that needs them over calls endSlides.
slowDownAnimations();

const options: ReorderOptions = { row: 'li', handle: '.inquiry-drag-handle' };
const frame = document.createElement('div');
document.body.append(frame);
let binding: ReorderBinding | null | undefined;

const list = (selector = 'ul'): HTMLElement => element(selector, frame);
/**
 * Looked up anew at each call, because a screen may replace a row with a copy that has the same
 * key.
 */
const row = (key: string): HTMLElement => element(`[data-key="${key}"]`, frame);
const grip = (key: string): HTMLElement => element('.inquiry-drag-handle', row(key));
/**
 * A child without a key adds nothing, since join turns undefined into an empty text.
 */
const order = (selector = 'ul'): string =>
  [...list(selector).children].map((child) => (child instanceof HTMLElement ? child.dataset.key : '')).join('');
const ghost = (): Element | null => document.querySelector('.varno-reorder-ghost');

function show(keys: string, style = ''): void {
  const rows = [...keys].map(
    (key) => `<li data-key="${key}" style="display:flex;height:40px">
      <button class="inquiry-drag-handle" type="button" aria-label="移动${key}">⠿</button>${key}</li>`,
  );
  frame.innerHTML = `<ul style="${style}">${rows.join('')}</ul>`;
}

/**
 * Binding a frame that is still bound merges the options into the earlier ones, so a test gets
 * plain options only because afterEach destroys the binding.
 */
function bind(more: Partial<ReorderOptions> = {}): void {
  binding = window.VarnoReorder?.bind(frame, { ...options, ...more });
}

/** Below the middle of a row, where a held row goes behind it. */
const behind = (key: string): { x: number; y: number } => {
  // Rows are 40 px high, so 12 px below the centre is 32 of 40, a depth of 0.8 and past the half
  // that goesAfter asks for.
  const { x, y } = centreOf(row(key));
  return { x, y: y + 12 };
};

/**
 * Leaves the button pressed: the caller has to send the release.
 */
async function drag(from: string, to: string): Promise<void> {
  await mouse('mousePressed', centreOf(grip(from)));
  await mouse('mouseMoved', behind(to));
}

function endSlides(): void {
  for (const animation of document.getAnimations()) animation.finish();
}

beforeEach(() => show('abcd'));
// The drag ends before the leftovers of its motion are cleared. The empty feature list takes back
// the reduced motion that one test sets.
afterEach(async () => {
  vi.useRealTimers();
  binding?.destroy();
  ghost()?.remove();
  for (const animation of document.getAnimations()) animation.cancel();
  await cdp().send('Emulation.setEmulatedMedia', { features: [] });
});

test('the mouse moves a row by its grip, and the screen learns the new order', async () => {
  const commits: ReorderCommit[] = [];
  const clicked = vi.fn();
  bind({ onCommit: (move) => commits.push(move) });
  frame.onclick = clicked;
  // Held behind c, a leaves b c a d, which is a move from index 0 to index 2.
  await drag('a', 'c');
  expect([order(), row('a').ariaHidden, ghost()?.textContent?.includes('a')]).toEqual(['bcad', null, true]);
  await mouse('mouseReleased', behind('a'));
  expect(commits).toMatchObject([
    { keys: ['b', 'c', 'a', 'd'], originalKeys: ['a', 'b', 'c', 'd'], fromIndex: 0, toIndex: 2, row: row('a') },
  ]);
  expect(clicked).not.toHaveBeenCalled();
  endSlides();
  await expect.poll(ghost).toBe(null);
  // A plain click must get through again, so the drag may swallow no more than the click of its
  // own release.
  await userEvent.click(grip('a'));
  expect([clicked.mock.calls.length, commits.length]).toEqual([1, 1]);
});

test('the picture under the pointer looks like the row, ticks and all', async () => {
  row('a').insertAdjacentHTML(
    'beforeend',
    '<label class="tick"><input type="checkbox" checked><i></i><b>列</b></label>',
  );
  const style = document.createElement('style');
  // The rule matches only inside a ul, so a ghost that stands elsewhere in the document has to
  // carry the size itself.
  style.textContent = 'ul b { font-size: 31px }';
  frame.append(style);
  const looks = (root: Element | null): string[] =>
    ['i', 'b'].map((part) => {
      const { backgroundColor, fontSize } = getComputedStyle(root?.querySelector(part) ?? document.body);
      return `${backgroundColor} ${fontSize}`;
    });
  bind();
  const before = looks(row('a'));
  await drag('a', 'c');
  expect(looks(ghost())).toEqual(before);
  await mouse('mouseReleased', behind('a'));
});

test('a name that is its row’s grip ticks the row when it is pressed, not when it is dragged', async () => {
  row('a').insertAdjacentHTML('afterbegin', '<input type="checkbox">');
  const isTicked = (): boolean => element<HTMLInputElement>('input', row('a')).checked;
  bind({ ticks: true });
  await userEvent.click(grip('a'));
  expect(isTicked()).toBe(true);
  // The box is ticked by now; a click that came out of this drag would clear it again.
  await drag('a', 'c');
  await mouse('mouseReleased', behind('a'));
  expect([order(), isTicked()]).toEqual(['bcad', true]);
});

test('a drop that the screen refuses puts the row back', async () => {
  const refusal = new Error('not now');
  const onError = vi.fn();
  bind({
    onError,
    onCommit: () => {
      throw refusal;
    },
  });
  await drag('a', 'd');
  expect(order()).toBe('bcda');
  await mouse('mouseReleased', behind('a'));
  // No slide is ended or awaited here: after a refusal the old order is back and the ghost gone as
  // soon as the release is done.
  expect([order(), ghost()]).toEqual(['abcd', null]);
  expect(onError).toHaveBeenCalledWith(refusal);
});

test('Escape ends a drag without a new order and leaves the dialog open', async () => {
  const onCommit = vi.fn();
  frame.innerHTML = `<dialog>${frame.innerHTML}</dialog>`;
  element<HTMLDialogElement>('dialog', frame).showModal();
  bind({ onCommit, cssOrder: true });
  // An order that b had before the drag must come back unchanged, while the other rows return to
  // having none.
  row('b').style.order = '0';
  await drag('a', 'c');
  // With cssOrder the places are read from the styles: b c a d means 0 for b, 1 for c, 2 for a and
  // 3 for d.
  expect(['a', 'b', 'c', 'd'].map((key) => row(key).style.order)).toEqual(['2', '0', '1', '3']);
  await userEvent.keyboard('{Escape}');
  await mouse('mouseReleased', centreOf(row('c')));
  expect(['a', 'b', 'c', 'd'].map((key) => row(key).style.order)).toEqual(['', '0', '', '']);
  expect([ghost(), element<HTMLDialogElement>('dialog', frame).open]).toEqual([null, true]);
  expect(onCommit).not.toHaveBeenCalled();
});

test('a finger moves a row after a long press, not while it only passes', async () => {
  const onCommit = vi.fn();
  bind({ onCommit });
  // Just these two are faked, so the long press runs on test time while frames stay real.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const { x, y } = centreOf(grip('a'));
  await touch({ x, y });
  vi.advanceTimersByTime(250);
  // The finger moves 12 px after 250 ms, before the press counts as long. That gives the touch up,
  // and the moves after it take no row along.
  await touch({ x, y: y + 12 });
  vi.advanceTimersByTime(10);
  await touch(behind('c'));
  await touch();
  expect([order(), ghost()]).toEqual(['abcd', null]);
  await touch({ x, y });
  // Held still for 260 ms, the touch does pick up the row, which puts the limit between 250 and
  // 260 ms.
  vi.advanceTimersByTime(260);
  expect(ghost()).not.toBe(null);
  await touch(behind('b'));
  await touch(behind('c'));
  await touch();
  expect(order()).toBe('bcad');
  expect(onCommit).toHaveBeenCalledOnce();
});

test('arrow keys on the grip move the row and keep the focus on it', async () => {
  const keys: string[] = [];
  bind({
    keyboardStep: (key) => (key === 'ArrowRight' ? 3 : undefined),
    onCommit: (move) => {
      keys.push(move.keys.join(''));
      // as screens do that draw their rows anew, or the whole list
      if (keys.length % 2) list().replaceChildren(...[...list().children].map((child) => child.cloneNode(true)));
      else list().replaceWith(list().cloneNode(true));
    },
  });
  grip('b').focus();
  // From index 1 the step of 3 leads to 4, outside the four rows, so nothing happens. The arrow
  // down then gives a c b d.
  await userEvent.keyboard('{ArrowRight}{ArrowDown}');
  expect([order(), document.activeElement]).toEqual(['acbd', grip('b')]);
  // b goes from index 2 to 1 and to 0, the third arrow up has nowhere to go, and the step of 3
  // takes it to the end. That makes four commits in all, and the focus has to find the copy of b
  // after each.
  await userEvent.keyboard('{ArrowUp}{ArrowUp}{ArrowUp}{ArrowRight}');
  expect([keys, document.activeElement]).toEqual([['acbd', 'abcd', 'bacd', 'acdb'], grip('b')]);
});

test('rows that may not move stay, and so does a row that is alone', async () => {
  bind({ canStart: ({ dataset }) => dataset.key !== 'a' });
  await drag('a', 'c');
  await mouse('mouseReleased', behind('c'));
  grip('a').focus();
  await userEvent.keyboard('{ArrowDown}');
  show('x');
  // The frame is still bound, so this changes the options of the same binding. It needs no new
  // listeners for the new list, as they sit on the frame.
  bind({ canStart: () => true });
  await drag('x', 'x');
  expect(ghost()).toBe(null);
  await mouse('mouseReleased', behind('x'));
});

test('a row may enter another list, also an empty one, and comes back with everything else', async () => {
  const commits: ReorderCommit[] = [];
  // Adding to innerHTML parses the whole frame again, so the rows are new elements and the target
  // is looked up afterwards. The minimum height gives the empty list an area to aim at.
  frame.innerHTML += '<ol style="min-height:60px;margin:0"></ol>';
  const target = list('ol');
  bind({
    canEnter: () => true,
    containerFromPoint: (_, y) => (y > target.getBoundingClientRect().top ? target : null),
    onCommit: (move) => commits.push(move),
  });
  await drag('a', 'b');
  await mouse('mouseMoved', centreOf(target));
  expect([order(), order('ol')]).toEqual(['bcd', 'a']);
  binding?.cancel();
  await mouse('mouseReleased', centreOf(target));
  expect([order(), order('ol')]).toEqual(['abcd', '']);
  await drag('a', 'b');
  await mouse('mouseMoved', centreOf(target));
  await mouse('mouseReleased', centreOf(target));
  // The keys are those of the list that was entered, the original keys those of the list that was
  // left. One commit in total also shows that the release after cancel reported nothing.
  expect(commits).toMatchObject([{ container: target, keys: ['a'], originalKeys: ['a', 'b', 'c', 'd'], toIndex: 0 }]);
});

test('a pointer that was quicker than the rows has its row once they have come to rest', async () => {
  bind();
  vi.useFakeTimers({ toFake: ['requestAnimationFrame', 'cancelAnimationFrame'] });
  // Taken before the drag, because this place at the top is where the pointer returns to while a
  // has moved down.
  const { x, y } = centreOf(row('a'));
  await drag('a', 'd');
  await mouse('mouseMoved', { x, y: y - 12 });
  vi.advanceTimersToNextFrame();
  expect(order()).toBe('bcda');
  // The pointer doesn't move again; once the slides are over, the next frame alone must find the
  // row under it and put a before it.
  endSlides();
  vi.advanceTimersToNextFrame();
  expect(order()).toBe('abcd');
  await mouse('mouseReleased', { x, y });
});

test('near the end of a list that scrolls, the list comes along', async () => {
  // Ten rows of 40 px in 160 px leave 240 px to scroll.
  show('abcdefghij', 'height:160px;overflow-y:auto');
  bind();
  vi.useFakeTimers({ toFake: ['requestAnimationFrame', 'cancelAnimationFrame'] });
  await mouse('mousePressed', centreOf(grip('a')));
  const { left, bottom } = list().getBoundingClientRect();
  // For an area as high as this list, scrollSpeed has a zone of 40 px, and 2 px above the end
  // gives 38 / 40, a speed of 0.95.
  await mouse('mouseMoved', { x: left + 30, y: bottom - 2 });
  vi.advanceTimersByTime(1000);
  expect(order()).toBe('bcdefghija');
  await mouse('mouseReleased', { x: left + 30, y: bottom - 2 });
});

test('without motion the row lies in its place at once', async () => {
  await cdp().send('Emulation.setEmulatedMedia', { features: [{ name: 'prefers-reduced-motion', value: 'reduce' }] });
  bind();
  await drag('a', 'b');
  await mouse('mouseReleased', behind('a'));
  expect([order(), ghost(), document.getAnimations()]).toEqual(['bacd', null, []]);
});

test('rows slide when the screen moves them by its own buttons', async () => {
  const key = (moved: HTMLElement): string | undefined => moved.dataset.key;
  window.VarnoReorder?.observeButtons(frame, '.inquiry-drag-handle', 'li', key);
  frame.onclick = () => list().append(row('a'));
  const slide = vi.spyOn(HTMLElement.prototype, 'animate');
  await userEvent.click(grip('a'));
  await nextFrame();
  // All four rows change place: a goes down by three and the others go up by one.
  expect(slide).toHaveBeenCalledTimes(4);
  expect(order()).toBe('bcda');
  slide.mockRestore();
});
