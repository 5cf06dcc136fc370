/*
 * Runs the settings cards in a real page with their stylesheets and measures what comes out. The
 * cards are started once on an empty settings section; each test then writes markup into it, so
 * the code has to notice cards that arrive later. Sizes are read from computed styles and layout,
 * which is why the stylesheets are imported and the section has a fixed width.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { element, nextFrame } from '../page-under-test';
import { startSettingsCards } from './cards';
import '../look/components.css';
import '../look/fold-card.css';
import './cards.css';
import '../look/tokens.css';

const running = new AbortController();

beforeAll(() => {
  document.documentElement.classList.add('android-native-shell');
  document.body.innerHTML = '<section id="settings" style="width:360px"></section><section id="other"></section>';
  startSettingsCards(running.signal);
});
afterAll(() => running.abort());

/**
 * Replaces the previous test's card and waits a frame, so that the page observer has run before
 * anything is measured. Returns the outermost element of the markup, which need not be the card
 * itself.
 */
async function show(markup: string): Promise<HTMLElement> {
  element('#settings').innerHTML = markup;
  await nextFrame();
  return element('#settings > *');
}

const titleSize = (card: HTMLElement): string => getComputedStyle(element('.settings-uniform-title', card)).fontSize;

// The summary holds bare text and no badge: the text must be wrapped in a heading, and the badge
// must be made and filled from the spare icon.
test('a card that comes later becomes the same row as all others', async () => {
  const card = await show('<details class="card" id="cashFloatSettings"><summary>备用金</summary>…</details>');
  const row = element('summary', card);
  expect([row.offsetHeight, titleSize(card), element('h3', row).textContent]).toEqual([56, '16px', '备用金']);
  expect(row.firstElementChild?.getBoundingClientRect().width).toBe(36);
  expect(row.querySelectorAll('.interaction-feedback-icon svg')).toHaveLength(1);
});

// Both cards bring the text 键 as their badge. categoryShortcutSettings has no icon in the table,
// so the text stays; databaseAccessCard has one, and the drawing replaces the text.
test.each([
  ['a badge without a drawing of its own stays', 'categoryShortcutSettings', '键'],
  ['a card with a drawing gets it', 'databaseAccessCard', ''],
])('%s', async (_, id, text) => {
  const card = await show(
    `<section id="${id}"><header><i class="interaction-feedback-icon">键</i><h3>标题</h3></header></section>`,
  );
  expect(element('.interaction-feedback-icon', card).textContent).toBe(text);
});

test('a long title shrinks until it fits, but stays legible', async () => {
  const card = async (length: number): Promise<HTMLElement> =>
    show(`<details id="terminalAccessCard"><summary><h3>${'登'.repeat(length)}</h3></summary></details>`);
  expect(titleSize(await card(10))).toBe('16px');
  const size = Number.parseFloat(titleSize(await card(20)));
  // Shrinking goes in half pixels, so a size between the two limits leaves no remainder.
  expect([size > 12, size < 16, size % 0.5]).toEqual([true, true, 0]);
  expect(titleSize(await card(60))).toBe('12px');
});

// While the pane is hidden the title has no width and is left alone; showing it changes its size,
// which the resize observer reports a little later, hence the polling.
test('a title is fitted once its pane is shown', async () => {
  const card = await show(
    `<div hidden><details id="terminalAccessCard"><summary><h3>${'登'.repeat(60)}</h3></summary></details></div>`,
  );
  card.hidden = false;
  await expect.poll(() => titleSize(card)).toBe('12px');
});
