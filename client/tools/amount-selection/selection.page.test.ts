/*
 * Drives mouse, touch and keyboard at three fields and checks which text is selected, what typing
 * then leaves in them, and what the host is told. The listeners are put on the document once and
 * outlive the markup, which is built anew for each test. Selections are mostly read a frame after
 * the action.
 */
import { beforeAll, beforeEach, expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { centreOf, element, mouse, nextFrame, touch } from '../../ui/page-under-test';
import { startAmountSelection } from './start';

let told: boolean[] = [];

beforeAll(() => {
  window.VarnoPaymentEntry = { setExchangeEditing: (isEditing) => told.push(isEditing) };
  startAmountSelection();
});
beforeEach(() => {
  document.body.innerHTML = `<style>input { display: block; width: 300px; height: 44px; font-size: 30px }</style>
    <div id="page"><input id="dolarAmount" value="100"><input id="dolarProfit" value="3"><input id="yuanAmount" value="250"></div>
    <input id="other" value="7">`;
  // Emptied after the old fields are gone, so that nothing their removal reports at once counts
  // for the next test. The callback looks `told` up at each call and so fills the new array.
  told = [];
});

const field = (id = 'dolarAmount'): HTMLInputElement => element<HTMLInputElement>(`#${id}`);
const chosen = (target = field()): string => target.value.slice(target.selectionStart ?? 0, target.selectionEnd ?? 0);
const longestTapMs = 500;
/** Once more when a busy machine has lifted the finger late: that was a long press. */
const tap = async (target = field()): Promise<void> => {
  // It starts at the limit, so the body runs at least once; a tap that took 620 ms goes round
  // again, one of 80 ms ends the loop.
  for (let tookMs = longestTapMs; tookMs >= longestTapMs; ) {
    const begun = performance.now();
    // Listened for before the finger goes down, so that the click can't be missed. It is awaited
    // after a short tap only: a long press may bring none, and the wait would not end.
    const isClicked = new Promise((resolve) => target.addEventListener('click', resolve, { once: true }));
    await touch(centreOf(target));
    await touch();
    tookMs = performance.now() - begun;
    if (tookMs < longestTapMs) await isClicked;
  }
  await nextFrame();
};

test('what is typed after a tap takes the place of the amount, and what follows stands behind it', async () => {
  await tap();
  expect(chosen()).toBe('100');
  await userEvent.keyboard('57');
  expect(field().value).toBe('57');
});

test('the tabulator selects all too', async () => {
  field().focus();
  await userEvent.tab();
  expect(chosen(field('dolarProfit'))).toBe('3');
});

test('the right button selects all for what its menu pastes', async () => {
  // This button starts no press, so the focus it gives selects everything at once, as with the
  // tabulator.
  await userEvent.click(field(), { button: 'right' });
  await nextFrame();
  expect(chosen()).toBe('100');
});

test('a drag leaves the caret where the system has put it', async () => {
  const { x, y } = centreOf(field());
  // Starts 10 px inside the left edge and moves 17 px: more than the 8 px a tap may move, and
  // about one digit wide at this font size.
  await mouse('mousePressed', { x: x - 140, y });
  await mouse('mouseMoved', { x: x - 123, y });
  await mouse('mouseReleased', { x: x - 123, y });
  await nextFrame();
  expect(chosen()).toHaveLength(1);
});

test('what the system selects by a long press stays, until the next tap', async () => {
  await tap();
  // A plain MouseEvent has no `pointerType`, so it is not taken for the mouse and counts as the
  // menu of a long press.
  field().dispatchEvent(new MouseEvent('contextmenu', { bubbles: true }));
  field().setSelectionRange(0, 1);
  await nextFrame();
  expect(chosen()).toBe('1');
  await tap();
  expect(chosen()).toBe('100');
});

test.each([
  // How the keyboard that appends tells of its edit
  ['7', 'insertText', '1007', '7'],
  [null, 'insertText', '1007', '7'],
  ['12', 'insertFromPaste', '10012', '12'],
  [null, 'deleteContentBackward', '10', '10'],
])('a keyboard that appends %s by %s replaces the amount nevertheless', async (data, inputType, value, expected) => {
  await tap();
  // Plays a keyboard that ignores the selection: 100 and 12 become 10012, of which 12 must remain.
  // Where `data` is null, the new part can only be found by comparing the values.
  field().value = value;
  field().dispatchEvent(new InputEvent('input', { bubbles: true, data, inputType }));
  expect(field().value).toBe(expected);
});

test('the host hears once of each change between amounts of money and others', async () => {
  await tap();
  await tap();
  expect(told).toEqual([true]);
  await tap(field('dolarProfit'));
  await tap(field('yuanAmount'));
  expect(told).toEqual([true, false, true]);
  // Takes the active field out of use without a tap elsewhere.
  element('#page').hidden = true;
  await nextFrame();
  expect(told).toEqual([true, false, true, false]);
});
