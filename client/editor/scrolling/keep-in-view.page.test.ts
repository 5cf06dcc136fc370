/*
 * Checks in a real browser how the editor's form scrolls as the cursor moves: the hold after a
 * step, the delayed alignment above the keyboard, and the phone app's following from row to row.
 * Each test starts from a newly opened form with a fixed layout, so that scroll positions can be
 * compared exactly.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { cdp, page, userEvent } from 'vitest/browser';
import { element, nextFrame, pretendHost } from '../../ui/page-under-test';
import { field, openForm } from '../form-under-test';
import { startEditorKeyboard } from '../start-keyboard';
import { schedulePosEditorMobileAlignment } from './keyboard';

const form = (): HTMLElement => element('#posProductEditForm');
const bar = (): HTMLElement => element('.pos-editor-actions');

/** Where motion is reduced the editor scrolls at once. */
const preferMotion = (value: string) =>
  cdp().send('Emulation.setEmulatedMedia', { features: [{ name: 'prefers-reduced-motion', value }] });

/** A form that scrolls under its bar of keys, with a field every 200 px. */
beforeEach(async () => {
  pretendHost();
  await page.viewport(390, 844);
  openForm('edit', { resetPosEditorStartPosition: () => {} });
  startEditorKeyboard();
  // The sticky bar covers the lowest 100 px of a 600 px form, so at most two whole cells of 200 px
  // show at once and a step soon needs scrolling.
  document.head.insertAdjacentHTML(
    'beforeend',
    `<style id="layout">#posProductEditor { inset: 0; margin: 0; padding: 0; border: 0; width: 390px; height: 600px; max-height: none }
      #posProductEditForm { height: 600px; overflow: auto } .field { display: block; height: 200px }
      .pos-editor-actions { position: sticky; bottom: 0; height: 100px; overflow: hidden }</style>`,
  );
});
afterEach(async () => {
  // The price test leaves fake timers behind, while the others wait for real frames.
  vi.useRealTimers();
  await preferMotion('');
  element('#layout').remove();
});

/** How far the field's cell reaches below what can be seen of the form. */
const hiddenPart = (name: string): number =>
  (field(name).closest('.field')?.getBoundingClientRect().bottom ?? 0) - bar().getBoundingClientRect().top;

test('a step shows the next field and holds the form there until the user scrolls', async () => {
  field('specification').focus();
  await userEvent.keyboard('{Enter}');
  await nextFrame();
  expect(hiddenPart('unit_code')).toBeLessThanOrEqual(0);
  const { scrollTop } = form();
  // A scroll without a user's gesture stands for the browser's own: the guard hears it and puts
  // the form back.
  form().scrollTo(0, scrollTop + 300);
  await nextFrame();
  expect(form().scrollTop).toBe(scrollTop);
  // The dialog hears this press in the capture phase and ends the guard, so the same scroll now
  // stays.
  form().dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }));
  form().scrollTo(0, scrollTop + 300);
  await nextFrame();
  expect(form().scrollTop).toBe(scrollTop + 300);
});

test('the first price comes above the keyboard once that has come to rest', () => {
  vi.useFakeTimers();
  field('retail_price').focus({ preventScroll: true });
  // The alignment leaves 20 px, and a remaining distance of up to 1 px isn't scrolled, hence 19.
  const isInView = (): boolean =>
    field('retail_price').getBoundingClientRect().bottom <= bar().getBoundingClientRect().top - 19;
  const after = (ms: number): boolean => {
    vi.advanceTimersByTime(ms);
    vi.advanceTimersToNextFrame();
    return isInView();
  };
  schedulePosEditorMobileAlignment(field('retail_price'));
  // With no resize the wait is 520 ms: 500 and a frame fall short of it, 20 more pass it.
  expect([after(500), after(20)]).toEqual([false, true]);
  form().scrollTo(0, 0);
  schedulePosEditorMobileAlignment(field('retail_price'));
  // Each resize comes before 160 ms of quiet are over and starts them again, so nothing scrolls
  // although the eight rounds together outlast 520 ms.
  for (let resizes = 0; resizes < 8; resizes += 1) {
    visualViewport?.dispatchEvent(new Event('resize'));
    expect(after(80)).toBe(false);
  }
  expect(after(80)).toBe(true);
});

test('in the phone app the editor follows the cursor to a new row, but keeps still within one', async () => {
  pretendHost('VarnoAndroid/3.0');
  // Reduced motion makes the follower scroll instantly, so one frame later the position is final.
  await preferMotion('reduce');
  const row = element('#posEditorCartonRow');
  row.style.display = 'flex';
  field('subcategory_code').focus();
  await userEvent.keyboard('{Enter}');
  await nextFrame();
  const { top, bottom } = field('carton_price').getBoundingClientRect();
  expect([top > 12, bottom < bar().getBoundingClientRect().top]).toEqual([true, true]);
  const { scrollTop } = form();
  await userEvent.keyboard('{Enter}');
  await nextFrame();
  await nextFrame();
  expect([document.activeElement, form().scrollTop]).toEqual([field('carton_quantity'), scrollTop]);
});
