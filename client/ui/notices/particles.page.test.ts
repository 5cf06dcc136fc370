/*
 * Checks when a toast that goes away dissolves on a canvas and when it must not, and what the
 * snapshot and notify() give. Timers and frames are faked, so a dissolve moves on just when a test
 * advances the clock, and the canvases in the page tell how many are running. The tests share the
 * page and its toasts.
 */
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { element } from '../page-under-test';
import { startNoticeParticles } from './particles';
import { takeSnapshot } from './particles-snapshot';
import '../look/components.css';
import '../look/tokens.css';
import './toast.css';

const toast = (id: string): HTMLElement => element(`#${id}`);
const layers = (): HTMLCanvasElement[] => [...document.querySelectorAll('canvas')];
const settle = async (): Promise<void> => {
  // The awaited promise lets microtasks such as mutation callbacks run first; a frame they ask for
  // can then be reached.
  await Promise.resolve();
  vi.advanceTimersToNextFrame();
};
const show = async (id: string, text = '商品已保存'): Promise<void> => {
  toast(id).textContent = text;
  toast(id).classList.remove('hidden');
  await settle();
};
const hide = async (id: string): Promise<void> => {
  toast(id).classList.add('hidden');
  await settle();
};

beforeAll(() => {
  vi.useFakeTimers();
  document.body.innerHTML = `<dialog><p id="inDialog" class="ui-toast hidden"></p></dialog>
    ${['a', 'b', 'c'].map((id) => `<p id="${id}" class="ui-toast hidden"></p>`).join('')}`;
  startNoticeParticles();
});
beforeEach(() => vi.useFakeTimers());
afterEach(() => {
  // Longer than the flight of 2.3 seconds, so no canvas is left for the next test.
  vi.advanceTimersByTime(3000);
  delete document.documentElement.dataset.varnoMotion;
  vi.restoreAllMocks();
});

test('a toast that goes away dissolves for 2.3 seconds and leaves nothing behind', async () => {
  await show('a');
  expect(layers()).toHaveLength(0);
  await hide('a');
  expect(layers()).toHaveLength(1);
  vi.advanceTimersByTime(2200);
  expect(layers()).toHaveLength(1);
  // Together with the 2200 ms before, this lies past the 2300 ms of the flight.
  vi.advanceTimersByTime(200);
  expect(layers()).toHaveLength(0);
  // No frame or timer may go on once the canvas is gone.
  expect(vi.getTimerCount()).toBe(0);
});

test.each([
  ['the page has motion off', () => (document.documentElement.dataset.varnoMotion = 'off')],
  [
    'the system asks for less motion',
    () => vi.spyOn(window, 'matchMedia').mockReturnValue({ matches: true } as MediaQueryList),
  ],
  ['the page is hidden', () => vi.spyOn(document, 'hidden', 'get').mockReturnValue(true)],
])('simply disappears while %s', async (_, still) => {
  await show('a');
  // Set after the toast is shown, so what counts is the answer at the moment of hiding.
  still();
  await hide('a');
  expect(layers()).toHaveLength(0);
});

test('at most two dissolve at once, and one that is back stops', async () => {
  for (const id of ['a', 'b', 'c']) {
    await show(id);
    await hide(id);
  }
  expect(layers()).toHaveLength(2);
  await show('c');
  // c was one of the two, so its canvas goes when it is shown again.
  expect(layers()).toHaveLength(1);
  toast('c').remove();
  await settle();
  expect(layers()).toHaveLength(1);
});

test('a toast that closes together with its dialog does not dissolve', async () => {
  const dialog = element<HTMLDialogElement>('dialog');
  dialog.showModal();
  await show('inDialog');
  // The toast doesn't get the hidden class here; it vanishes because its dialog does.
  dialog.close();
  await settle();
  expect(layers()).toHaveLength(0);
});

test('the picture has the colours of the toast and few enough squares', async () => {
  // 18 characters 8 times are 144, still under the 240 that the snapshot draws.
  toast('a').textContent = '保存失败：网络超时，请检查网络后重试'.repeat(8);
  toast('a').dataset.state = 'error';
  toast('a').classList.remove('hidden');
  const particles = takeSnapshot(toast('a'))?.particles ?? [];
  expect(particles.length).toBeGreaterThan(300);
  expect(particles.length).toBeLessThan(800);
  expect(particles.map(({ colour }) => colour)).toContain('rgb(253 233 228)');
});

test('scripts on pages without a toast of their own can notify, for one to five seconds', () => {
  const notify = window.VarnoNoticeParticles?.notify;
  // 200 is raised to 1000 ms, hence the checks at 999 and 1000.
  notify?.('已复制', 200);
  expect(toast('nativeNotification').getAttribute('role')).toBe('status');
  vi.advanceTimersByTime(999);
  expect(toast('nativeNotification').classList.contains('hidden')).toBe(false);
  vi.advanceTimersByTime(1);
  expect(toast('nativeNotification').classList.contains('hidden')).toBe(true);
  const own = vi.fn();
  window.lumatraNotice = own;
  // The page's own toast goes first and gets the text and the error flag, but no duration.
  notify?.('已复制', 200, true);
  expect(own).toHaveBeenCalledWith('已复制', true);
});
