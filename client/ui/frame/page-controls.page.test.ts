/*
 * Runs the close controls and the return buttons on small pieces of markup and compares the
 * classes, sizes and words they leave behind. Each test starts its feature first and then puts
 * buttons into one shared frame, so the features have to notice markup that comes later. A fresh
 * abort signal per test stops the observers, so that one test's feature doesn't work on the next
 * one's buttons.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { nextFrame, pretendHost } from '../page-under-test';
import { startCloseControls } from './close-controls';
import { startReturnButtons } from './return-buttons';
import '../look/components.css';
import './close-controls.css';
import '../look/tokens.css';

const frame = document.createElement('div');
document.body.append(frame);
let running = new AbortController();

beforeEach(() => {
  running = new AbortController();
});
afterEach(() => {
  // The host and the root element's classes outlive a test, so they are put back along with the
  // observers.
  running.abort();
  pretendHost();
  delete window.OutageCheckout;
  document.documentElement.className = '';
});

async function show(markup: string): Promise<HTMLElement[]> {
  frame.innerHTML = markup;
  // Gives the observers a frame to handle the new markup before the buttons are looked at.
  await nextFrame();
  return [...frame.querySelectorAll<HTMLElement>('button, [role="button"]')];
}

test('in the apps every close control is large enough for a finger, and named', async () => {
  pretendHost('VarnoWindows/2.0');
  startCloseControls(running.signal);
  // In order: a cross, a drawn icon named by its title, a word, a cross that deletes and a button
  // that closes nothing. The last two must come out without a class.
  const [glyph, drawn, word, remove, other] = await show(`<button style="width:20px;font-size:14px">×</button>
    <span role="button" title="Close panel"><svg width="10" height="10"></svg></span><button class="key">关闭</button>
    <button style="width:20px" aria-label="删除照片">×</button><button style="width:20px">保存</button>`);
  const sizes = [glyph, drawn, word, remove, other].map((control) => control?.classList.value);
  expect(sizes).toEqual([
    'varno-native-close-icon varno-native-close-button',
    'varno-native-close-icon varno-native-close-button',
    'key varno-native-close-button',
    '',
    '',
  ]);
  const { width = 0, height = 0 } = glyph?.getBoundingClientRect() ?? {};
  expect([width >= 44, height >= 44, glyph?.ariaLabel]).toEqual([true, true, '关闭']);
  expect(glyph && getComputedStyle(glyph).fontSize).toBe('28px');
  // The new title alone makes '保存' a close control. Its text is no glyph, so it gets the size but
  // not the icon class.
  if (other) other.title = '关闭这里';
  await nextFrame();
  expect(other?.classList.value).toBe('varno-native-close-button');
});

test('in a browser close controls stay as they are drawn', async () => {
  startCloseControls(running.signal);
  const [glyph] = await show('<button>×</button>');
  expect(glyph?.outerHTML).toBe('<button>×</button>');
});

// The second value is the text beside the arrow: empty where the arrow stands alone, null where
// the button must stay undecorated.
test.each([
  ['<button>← 返回销售单据</button>', '返回销售单据'],
  ['<button>退出收银，返回上一层 <i>!</i></button>', '退出收银，返回上一层 !'],
  ['<button aria-label="返回商品列表">←</button>', ''],
  ['<button id="lpWorkspaceBack">‹ 打印</button>', '打印'],
  ['<button data-return-button>×</button>', ''],
  ['<button>←</button>', null],
  ['<button>不返回</button>', null],
])('%s leads back with the words %j', async (markup, label) => {
  startReturnButtons(running.signal);
  const [button] = await show(markup);
  const arrows = button?.querySelectorAll('.varno-return-icon').length;
  const words = arrows ? (button?.querySelector('.varno-return-label')?.textContent ?? '') : null;
  expect([arrows, words]).toEqual([label === null ? 0 : 1, label]);
});

test('a return button that gets a new text is drawn again', async () => {
  startReturnButtons(running.signal);
  const [button] = await show('<button id="backToSalesDocuments">← 返回销售单据</button>');
  // Setting the text also removes the arrow drawn before, so the button counts as undecorated and
  // gets a new one.
  if (button) button.textContent = '← 返回明细';
  await nextFrame();
  expect([button?.textContent, button?.querySelectorAll('svg').length]).toEqual(['返回明细', 1]);
});
