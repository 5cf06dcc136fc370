/*
 * Drags column edges with real mouse events in a browser page that poses as the desktop shell, and
 * compares the preferences, the rendered heads and the storage. Each test starts from default
 * preferences and empty storage with three products drawn. `drag` presses, moves and releases, and
 * can have the window lose the focus in between.
 */
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest';
import { page as screen } from 'vitest/browser';
import '../../ui/look/tokens.css';
import '../../ui/look/components.css';
import '../panel.css';
import '../rows/table.css';
import './widths.css';
import '../rows/table-phone.css';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { readJson } from '../../core/storage';
import { centreOf, element, mouse, pretendHost } from '../../ui/page-under-test';
import { openInquiry, products } from '../inquiry-under-test';

beforeAll(async () => {
  // The size is fixed because the widths shown depend on the room in the card.
  await screen.viewport(1280, 800);
  openInquiry({ host: 'VarnoWindows/1' });
});
afterAll(() => pretendHost());
beforeEach(() => {
  state.inquiryTablePreferences = null;
  state.marketSort = undefined;
  localStorage.clear();
  Object.assign(state, { marketFullReady: true, marketAllRows: products(3), marketSearchRows: products(3) });
  services.renderMarketSearchRows();
});

const widthOf = (key: string): number =>
  state.inquiryTablePreferences?.columns.find((each) => each.key === key)?.width ?? 0;
const headWidth = (key: string): number => element(`th[data-column-key="${key}"]`).offsetWidth;
const stored = (): unknown => readJson('lumatraInquiryTable:local');

async function drag(key: string, distance: number, ending: 'release' | 'leave' = 'release'): Promise<void> {
  const handle = element(`th[data-column-key="${key}"] .windows-column-resizer`);
  const start = centreOf(handle);
  await mouse('mousePressed', start);
  await mouse('mouseMoved', { x: start.x + distance, y: start.y });
  // The blur comes before the release, so the drag is already cancelled when the button goes up
  // and nothing is left to save.
  if (ending === 'leave') window.dispatchEvent(new Event('blur'));
  await mouse('mouseReleased', { x: start.x + distance, y: start.y });
}

// `unit` starts at 55: 40 more make 95, while 100 less would be -45 and stop at its least width of
// 48.
it.each([
  ['unit', -100, 48],
  ['unit', 40, 95],
  ['specification', -60, 60],
])(
  'the edge of %s dragged by %d pixels makes it %d wide, stores that and sorts nothing',
  async (key, distance, expected) => {
    await drag(key, distance);
    expect([widthOf(key), headWidth(key)]).toEqual([expected, expected]);
    expect(stored()).toEqual(state.inquiryTablePreferences);
    // A click that got through to the head after the release would have set a sort here.
    expect(state.marketSort).toBeUndefined();
    expect(document.documentElement.className).not.toContain('windows-column-dragging');
  },
);

it('going to another window gives the column its old width', async () => {
  await drag('unit', 40, 'leave');
  // Null in storage shows that a cancelled drag saves nothing, not even the old widths.
  expect([widthOf('unit'), headWidth('unit'), stored()]).toEqual([55, 55, null]);
});

it('the table is as wide as its visible columns, which fill the card until one was dragged', async () => {
  const table = element('.market-table');
  const heads = [...table.querySelectorAll<HTMLElement>('th:not(.inquiry-column-hidden)')];
  const headsWidth = (): number => heads.reduce((sum, head) => sum + head.offsetWidth, 0);
  expect([table.offsetWidth, headsWidth()]).toEqual([table.parentElement?.clientWidth, table.offsetWidth]);
  const names = headWidth('name');
  await drag('unit', 40);
  // The name column wasn't dragged, yet its stored width now equals the one seen, since a drag
  // fixes all columns at their shown widths.
  expect([headWidth('name'), widthOf('name')]).toEqual([names, names]);
  expect(table.offsetWidth).toBe(headsWidth());
});
