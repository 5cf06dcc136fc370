/*
 * Checks the phone's help in a browser page: first how markup is read into cards and how long
 * these stay, then the card itself. The second group sets up the page-wide listeners once and
 * gives each test new markup and a fake clock. The module keeps its open card between tests, so
 * each test ends by closing it, before the real clock comes back.
 */
import { afterEach, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { rawHtml } from '../../core/dom';
import { type IconName, icon } from '../../ui/look/icons';
import { element, nextFrame, pretendHost } from '../../ui/page-under-test';
import { extractQuestionHelp, readingTime } from './reading';
import { start } from './start';
import '../../ui/look/tokens.css';
import '../../ui/look/components.css';
import './panel.css';

const card = (label: string, body: string, sign: IconName, note = false) => {
  return { label, body, icon: rawHtml(icon(sign)), note };
};
/**
 * A browser writes an empty `path` with a closing tag when `outerHTML` is read, so the expected
 * drawing needs the same spelling to equal a sign taken from the page.
 */
const asOnPage = (markup: string) => rawHtml(markup.replace('/></svg>', '></path></svg>'));
const popover = (id: string, content: string) =>
  `<details class="help-popover" id="${id}"><summary aria-label="价格说明"> ? </summary>
    <div class="help-popover-content"><button>×</button>${content}</div></details>`;

describe('a help as cards', () => {
  // In the list case the `small` inside the first `li` makes no card of its own but joins its text
  // to "一甲". The second item has no sign and stands at position 1, so it gets the second usual
  // one, 'tools'; the third brings its own drawing.
  it.each([
    ['one paragraph', '<p>输入  条码。</p>', [card('说明', '输入 条码。', 'book')]],
    ['plain words', '输入条码。', [card('说明', '输入条码。', 'book')]],
    [
      'a list',
      `<ol><li>一<small>甲</small></li><li><b>扫码</b> 对准白框</li><li>${icon('search')}<b>查</b>名称</li></ol>`,
      [
        card('说明 1', '一甲', 'book'),
        card('扫码', '对准白框', 'tools'),
        { ...card('查', '名称', 'search'), icon: asOnPage(icon('search')) },
      ],
    ],
    [
      'warnings',
      '<p>注意库存。</p><p class="help-note">不会保存。</p>',
      [card('说明 1', '注意库存。', 'warn', true), card('说明 2', '不会保存。', 'warn', true)],
    ],
    [
      'a label as long as a sentence',
      `<p><b>${'长'.repeat(27)}</b>提醒</p>`,
      [card('重要提醒', `${'长'.repeat(27)}提醒`, 'book')],
    ],
    ['sections with a heading', '<section><h3>价格</h3><p>按成本</p></section>', [card('价格', '按成本', 'book')]],
    ['nothing', '', []],
  ])('is read from %s', (_name, content, cards) => {
    document.body.innerHTML = popover('help', content);
    expect(extractQuestionHelp(element('#help')).cards).toEqual(cards);
  });

  it('is called as its title says, else as its question mark', () => {
    document.body.innerHTML = popover('one', '<strong class="pos-price-help-title">怎样算？</strong><p>一</p>');
    expect(extractQuestionHelp(element('#one'))).toMatchObject({ title: '怎样算？', cards: [{ body: '一' }] });
    document.body.innerHTML = popover('two', '<p>二</p>');
    expect(extractQuestionHelp(element('#two'), element('summary')).title).toBe('价格说明');
  });

  // The label is empty, so only the body counts: 10 letters give 2 + 8 = 10, raised to 15; 100
  // give 20 + 8 = 28; 5000 give 1008, cut to 180.
  it.each([
    [10, 15],
    [100, 28],
    [5000, 180],
  ])('of %i letters stays for %i seconds', (letters, seconds) => {
    expect(readingTime([card('', '字'.repeat(letters), 'info')])).toBe(seconds);
  });
});

describe('on the phone', () => {
  const panel = () => element('#androidQuestionHelp');
  // The card is built at the first opening and goes away with the old markup, so its absence
  // counts as not shown.
  const isShown = () => document.querySelector<HTMLElement>('#androidQuestionHelp')?.checkVisibility() ?? false;
  const tap = (selector: string) => element(selector).click();
  const pressed = vi.fn();
  const back = vi.fn(() => false);

  // The host and `VarnoNativeBack` must be there before `start`, which does nothing outside the
  // app and wraps the `consume` it finds. It runs once, since another run would wrap that function
  // again.
  beforeAll(() => {
    pretendHost('VarnoAndroid/1.0.0');
    window.VarnoNativeBack = { consume: back };
    document.body.innerHTML = '';
    start();
  });
  beforeEach(() => {
    // The countdown uses a timeout, an interval and the date, which must move together. Frames and
    // promises aren't in this list and go on in real time.
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval', 'Date'] });
    pressed.mockClear();
    document.body.innerHTML = `${popover('first', '<p>一</p>')}${popover('second', '<p>二</p>')}
      <button id="ask">？</button><button id="behind">商品</button>
      <dialog id="editor">${popover('inside', '<p>三</p>')}</dialog>
      <dialog id="stockHelp"><header><h2>库存</h2></header><p>四</p></dialog>`;
    element('#behind').addEventListener('click', pressed);
    element('#ask').addEventListener('click', () => element<HTMLDialogElement>('#stockHelp').showModal());
  });
  afterEach(() => {
    window.VarnoAndroidQuestionHelp?.close();
    vi.useRealTimers();
  });

  it('a question mark opens its card, and a second tap or one beside it puts it away', () => {
    tap('#first summary');
    expect([isShown(), panel().textContent]).toEqual([true, expect.stringContaining('一')]);
    expect(element('#first summary').ariaExpanded).toBe('true');
    tap('#second summary');
    expect(panel().textContent).toContain('二');
    tap('#second summary');
    expect(isShown()).toBe(false);
    tap('#first summary');
    // The first tap beside the card is swallowed while closing it, so the button hears nothing;
    // the next one finds no card and gets through.
    tap('#behind');
    expect([isShown(), pressed.mock.calls.length]).toEqual([false, 0]);
    tap('#behind');
    expect(pressed).toHaveBeenCalled();
  });

  it('it closes once it has been read', () => {
    tap('#first summary');
    // "说明" and "一" are 3 letters, which gives 1 + 8 = 9 seconds, raised to 15: after 14 there is 1
    // left. No timer may remain afterwards, neither the closing one nor the ticking one.
    vi.advanceTimersByTime(14_000);
    expect([isShown(), element('[data-aqh-time]').textContent]).toEqual([true, '1 秒']);
    vi.advanceTimersByTime(1000);
    expect([isShown(), vi.getTimerCount()]).toEqual([false, 0]);
  });

  it('the back key and Escape are for the card first', async () => {
    tap('#first summary');
    // The first press closes the card and never reaches the page's own handler; the second finds
    // nothing to close and gets that handler's `false`.
    expect([window.VarnoNativeBack?.consume(), isShown(), back.mock.calls.length]).toEqual([true, false, 0]);
    expect(window.VarnoNativeBack?.consume()).toBe(false);
    element<HTMLDialogElement>('#editor').showModal();
    tap('#inside summary');
    // Outside a modal dialog the card would be inert. Escape must then take away the card alone
    // and leave the dialog open.
    expect(element('#editor').contains(panel())).toBe(true);
    await userEvent.keyboard('{Escape}');
    expect([isShown(), element<HTMLDialogElement>('#editor').open]).toEqual([false, true]);
  });

  it('in a dialog it goes with it', async () => {
    element<HTMLDialogElement>('#editor').showModal();
    tap('#inside summary');
    // The `close` event comes after `close()` has returned, so the promise has to listen before
    // the call.
    const closed = new Promise((resolve) => element('#editor').addEventListener('close', resolve));
    element<HTMLDialogElement>('#editor').close();
    await closed;
    expect(window.VarnoAndroidQuestionHelp?.consumeBack()).toBe(false);
  });

  it('under a dialog it does not wait for the back key', async () => {
    tap('#first summary');
    element<HTMLDialogElement>('#editor').showModal();
    await nextFrame();
    expect([isShown(), window.VarnoNativeBack?.consume()]).toEqual([false, false]);
  });

  it('a help that opens as a dialog becomes a card too', async () => {
    // This mark is in no `details`, so the tap is only remembered and goes on to open the dialog.
    // The dialog's id contains "Help" and the fake clock stands still, so it counts as the answer
    // to the tap.
    tap('#ask');
    await nextFrame();
    expect(element<HTMLDialogElement>('#stockHelp').open).toBe(false);
    expect([isShown(), element('#aqhTitle').textContent]).toEqual([true, '库存']);
  });

  it('near the lower end of the screen it stands above its question mark', () => {
    // At 4 pixels from the lower edge there is no room for the card below the mark.
    element('#first').style.cssText = 'position: fixed; bottom: 4px';
    tap('#first summary');
    const { bottom } = panel().getBoundingClientRect();
    expect(bottom).toBeLessThanOrEqual(element('#first summary').getBoundingClientRect().top);
  });
});
