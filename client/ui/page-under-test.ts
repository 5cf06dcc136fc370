import { cdp } from 'vitest/browser';

declare module 'vitest/browser' {
  interface CDPSession {
    send(method: string, parameters?: object): Promise<unknown>;
  }
}

/** For page tests: the element that must be there. */
export function element<T extends Element = HTMLElement>(selector: string, root: ParentNode = document): T {
  const found = root.querySelector<T>(selector);
  if (!found) throw new Error(`The page has no ${selector}.`);
  return found;
}

const ownUserAgent = navigator.userAgent;

/** Lets the page believe that it runs in the phone app or the desktop shell; without a token in a browser. */
export function pretendHost(token = ''): void {
  Object.defineProperty(navigator, 'userAgent', { configurable: true, value: `${ownUserAgent} ${token}`.trim() });
}

/** Hides the page or shows it again, as another window in front would. */
export function pretendHidden(hidden: boolean): void {
  Object.defineProperty(document, 'hidden', { configurable: true, value: hidden });
  Object.defineProperty(document, 'visibilityState', { configurable: true, value: hidden ? 'hidden' : 'visible' });
  document.dispatchEvent(new Event('visibilitychange', { bubbles: true }));
}

/** After the page's observers have done their work for what has just changed. */
export function nextFrame(): Promise<void> {
  return new Promise((resolve) => requestAnimationFrame(() => requestAnimationFrame(() => resolve())));
}

/** From now on animations run so slowly that none is over before a busy machine has looked at it. */
export function slowDownAnimations(): void {
  const animate = Element.prototype.animate;
  Element.prototype.animate = function (keyframes, options) {
    const animation = animate.call(this, keyframes, options);
    animation.playbackRate = 0.01;
    return animation;
  };
}

/** The test's frame is scaled and stands inside the runner's page, which is where the browser's own input arrives. */
function onScreen({ x, y }: { x: number; y: number }): { x: number; y: number } {
  const frame = window.frameElement?.getBoundingClientRect() ?? { left: 0, top: 0, width: innerWidth };
  const scale = frame.width / innerWidth;
  return { x: frame.left + x * scale, y: frame.top + y * scale };
}

/** Real fingers at points of the page; without a point they are lifted. */
export async function touch(...points: { x: number; y: number }[]): Promise<void> {
  if (points.length + touching === 0) return;
  const type = points.length === 0 ? 'touchEnd' : points.length > touching ? 'touchStart' : 'touchMove';
  touching = points.length;
  const touchPoints = points.map((point, id) => ({ ...onScreen(point), id }));
  await cdp().send('Input.dispatchTouchEvent', { type, touchPoints });
}
let touching = 0;

/** The real mouse at a point of the page. */
export async function mouse(type: 'mousePressed' | 'mouseMoved' | 'mouseReleased', point: { x: number; y: number }) {
  await cdp().send('Input.dispatchMouseEvent', { type, ...onScreen(point), button: 'left', buttons: 1, clickCount: 1 });
}

export function centreOf(target: Element): { x: number; y: number } {
  const { left, top, width, height } = target.getBoundingClientRect();
  return { x: left + width / 2, y: top + height / 2 };
}

/** Pastes a text into the field with the focus. The clipboard itself belongs to all tests that run at the same time. */
export function pasteText(text: string): void {
  const field = document.activeElement;
  if (!(field instanceof HTMLInputElement)) throw new Error('No field has the focus.');
  const event = { inputType: 'insertFromPaste', data: text, bubbles: true, cancelable: true };
  if (!field.dispatchEvent(new InputEvent('beforeinput', event))) return;
  if (field.type === 'number') document.execCommand('insertText', false, text);
  else {
    field.setRangeText(text, field.selectionStart ?? 0, field.selectionEnd ?? 0, 'end');
    field.dispatchEvent(new InputEvent('input', event));
  }
}

/** What an input method does: the text is there before it is done. */
export async function composeText(text: string): Promise<void> {
  await cdp().send('Input.imeSetComposition', { text, selectionStart: text.length, selectionEnd: text.length });
  await cdp().send('Input.insertText', { text });
}
