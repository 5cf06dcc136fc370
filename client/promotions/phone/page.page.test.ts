/*
 * Checks, at the size of a phone, how the editor's page returns to where it was opened from. One
 * test follows the scroll position over a list that is redrawn, the other the way back through a
 * product's dialog. The markup is a bare stand for the list, the product and the editor, and is
 * built anew before each test.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { element, nextFrame } from '../../ui/page-under-test';
import { phonePage } from '../kit/phone-page';
import { presentPhonePage } from './page';

const editor = (): HTMLDialogElement => element('#editor');
const card = (): HTMLElement => element('[data-promotion-id="7"]');
const top = (): number => Math.round(card().getBoundingClientRect().top);

/**
 * `before` is the height above the card; the space below leaves room to scroll.
 */
function fillList(before: number): void {
  element('#list').innerHTML =
    `<p style="height:${before}px"></p><p data-promotion-id="7">7</p><p style="height:3000px"></p>`;
}

beforeEach(async () => {
  await page.viewport(390, 844);
  document.body.innerHTML = `<section id="page" class="active"><div id="list"></div></section>
    <dialog id="product"></dialog><dialog id="editor"><h2>修改</h2><form></form></dialog>`;
});
afterEach(() => {
  for (const dialog of document.querySelectorAll('dialog')) dialog.close();
});

const present = (host: HTMLElement): void =>
  presentPhonePage(editor(), element('#editor h2'), element('#editor form'), host, '7');

test('the edited activity is where it was, though the list above it has grown', async () => {
  fillList(1000);
  scrollTo({ top: 700 });
  const before = top();
  present(element('#page'));
  editor().close();
  await nextFrame();
  // The redrawn card is a new element 400 pixels further down, so the old scroll position alone
  // would miss it; it has to be found again by its id.
  fillList(1400);
  element<HTMLDialogElement & { restoreReturnScroll(): void }>('#editor').restoreReturnScroll();
  await nextFrame();
  expect([before, top()]).toEqual([before, before]);
  // With the card gone, restoring must not throw.
  element('#list').replaceChildren();
  element<HTMLDialogElement & { restoreReturnScroll(): void }>('#editor').restoreReturnScroll();
});

test('the way back asks the editor first, and leaves with the product that it came from', async () => {
  const host = element<HTMLDialogElement>('#product');
  host.showModal();
  present(host);
  // Plays an editor that is busy and refuses once. The click asks it synchronously, so right
  // afterwards it is still open and still the current page.
  editor().addEventListener('cancel', (event) => event.preventDefault(), { once: true });
  const back = element('[aria-label="返回商品"]');
  back.click();
  expect([editor().open, phonePage.current?.returnHost]).toEqual([true, host]);
  host.close();
  // The browser reports the closing of the host later, so the editor follows with a delay and is
  // polled for.
  await expect.poll(() => editor().open).toBe(false);
  await expect.poll(() => phonePage.current).toBe(null);
});
