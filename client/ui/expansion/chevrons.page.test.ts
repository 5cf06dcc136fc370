/*
 * Runs the chevrons in a real page under a pretended desktop host. The tests share one page and
 * build on each other's changes: the first covers what is there at the start, the second what is
 * added or rewritten afterwards. Waiting a frame gives the page observer time to report a change.
 */
import { beforeAll, expect, test } from 'vitest';
import { element, nextFrame, pretendHost } from '../page-under-test';
import { startExpandChevrons } from './chevrons';

beforeAll(() => {
  // Has to come before the start, which does nothing outside the native apps.
  pretendHost('VarnoWindows/1.0');
  document.body.innerHTML = `<details open><summary>单据<i aria-hidden="true">▼</i></summary></details>
    <details class="help-popover"><summary>?</summary></details>
    <button id="menu" aria-expanded="false" aria-haspopup="dialog">选择</button>`;
  startExpandChevrons();
});

test('a heading has one arrow, in place of its own sign, and it turns only when the user opens or closes', async () => {
  const heading = element('summary');
  expect(heading.querySelectorAll('.varno-expand-chevron')).toHaveLength(1);
  expect(element('i').classList.contains('varno-expand-old-glyph')).toBe(true);
  // The first drawing sets a state but no motion, so nothing turns while the page loads.
  expect([heading.dataset.varnoExpandState, heading.dataset.varnoExpandMotion]).toEqual(['open', undefined]);
  element<HTMLDetailsElement>('details').open = false;
  await nextFrame();
  expect([heading.dataset.varnoExpandState, heading.dataset.varnoExpandMotion]).toEqual(['closed', 'closed']);
  // Counted over the whole page: the help popover and the button with aria-haspopup got no arrow.
  expect(document.querySelectorAll('.varno-expand-chevron')).toHaveLength(1);
});

test('headings that come later, or whose words are written anew, have it too', async () => {
  document.body.insertAdjacentHTML('beforeend', '<div><button id="later" aria-expanded="false">更多</button></div>');
  await nextFrame();
  const later = element('#later');
  expect(later.lastElementChild?.className).toBe('varno-expand-chevron');
  // Setting the text removes all children, the chevron among them, so it has to be put back.
  later.textContent = '收起';
  later.ariaExpanded = 'true';
  await nextFrame();
  expect(later.lastElementChild?.className).toBe('varno-expand-chevron');
  expect(later.dataset.varnoExpandMotion).toBe('open');
});
