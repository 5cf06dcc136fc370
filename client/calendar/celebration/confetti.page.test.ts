/*
 * Checks when confetti may start, how it runs and what ends it, through the object published on
 * window. The canvas in the page is the evidence: its presence tells whether a burst runs, and its
 * dataset how many pieces have left. Timers and frames are faked, so a flight of three seconds is
 * stepped through at once. Sound is judged by the first ramp of loudness that is scheduled.
 */
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { element } from '../../ui/page-under-test';
import { publishConfetti } from './confetti';

const surfaces = (): HTMLCanvasElement[] => [
  ...document.querySelectorAll<HTMLCanvasElement>('#calendarCompletionConfetti'),
];
const burst = (selector = '#done'): boolean | undefined => window.VarnoCalendarConfetti?.burst(element(selector));

beforeAll(publishConfetti);
beforeEach(() => {
  vi.useFakeTimers();
  // One button for each answer: done, not done, without any width, and one inside a dialog that
  // starts closed.
  document.body.innerHTML = `<button id="done" aria-pressed="true">完成</button>
    <button id="undone" aria-pressed="false">未完成</button>
    <button id="narrow" aria-pressed="true" style="width: 0; padding: 0; border: 0"></button>
    <dialog><button id="inside" aria-pressed="true">完成</button></dialog>`;
});
afterEach(() => {
  // Ends the burst while the fake timers are still in place, so that neither its frames nor the
  // module's state reach the next test.
  window.VarnoCalendarConfetti?.stop();
  delete document.documentElement.dataset.varnoMotion;
  delete document.documentElement.dataset.varnoPerformance;
  localStorage.clear();
  vi.restoreAllMocks();
  vi.useRealTimers();
});

// The first 80 pieces have no delay, the next leave after 0.1 to 0.18 s, the last after 0.24 to
// 0.36 s. The checks at 60, 210 and 410 ms therefore find 80, 160 and 240. At 3010 ms the flight
// is over, and no safety or sound timer may be left behind.
test('paper leaves in three waves and is gone after three seconds', () => {
  expect(burst()).toBe(true);
  const launched = (): number => Number(surfaces()[0]?.dataset.launched);
  vi.advanceTimersByTime(60);
  expect(launched()).toBe(80);
  vi.advanceTimersByTime(150);
  expect(launched()).toBe(160);
  vi.advanceTimersByTime(200);
  expect(launched()).toBe(240);
  vi.advanceTimersByTime(2600);
  expect(surfaces()).toHaveLength(0);
  expect(vi.getTimerCount()).toBe(0);
});

test.each([
  ['that is not done', '#undone', () => {}],
  ['without width', '#narrow', () => {}],
  ['in a closed dialog', '#inside', () => {}],
  ['while motion is off', '#done', () => (document.documentElement.dataset.varnoMotion = 'off')],
  ['on a handheld scanner', '#done', () => (document.documentElement.dataset.varnoPerformance = 'handheld')],
  [
    'where the system asks for less motion',
    '#done',
    () => vi.spyOn(window, 'matchMedia').mockReturnValue({ matches: true } as MediaQueryList),
  ],
])('none springs from a button %s', (_, selector, arrange) => {
  // The arrangement comes first, because burst reads these conditions at the moment it is called.
  arrange();
  expect(burst(selector)).toBe(false);
  expect(surfaces()).toHaveLength(0);
});

test('a second burst takes the place of the first', () => {
  burst();
  const [first] = surfaces();
  expect(burst()).toBe(true);
  expect(surfaces()).toHaveLength(1);
  // A new canvas, not the old one used again.
  expect(surfaces()[0]).not.toBe(first);
});

// The resize ends it at once through a listener. The other two are noticed by the next frame,
// hence the step of one frame below.
test.each([
  ['its button goes away', () => element('#done').remove()],
  ['motion is switched off', () => (document.documentElement.dataset.varnoMotion = 'off')],
  ['the window changes its size', () => window.dispatchEvent(new Event('resize'))],
])('it ends when %s', (_, happen) => {
  burst();
  happen();
  vi.advanceTimersToNextFrame();
  expect(surfaces()).toHaveLength(0);
});

test('it ends with the dialog it sprang from, and lies above it until then', async () => {
  const dialog = element<HTMLDialogElement>('dialog');
  dialog.showModal();
  expect(burst('#inside')).toBe(true);
  // An open modal dialog lies in the top layer, above ordinary content, so the canvas has to be
  // there as a popover.
  expect(surfaces()[0]?.matches(':popover-open')).toBe(true);
  dialog.close();
  // The `close` event comes later than close() itself; the next frame already sees that the dialog
  // isn't open.
  vi.advanceTimersToNextFrame();
  expect(surfaces()).toHaveLength(0);
});

// The first pop has 0.34 of the volume: 0.5 gives 0.17 and 0.7 gives 0.238. At volume 0 no ramp is
// scheduled.
test.each([
  ['at half volume unless told otherwise', undefined, 0.17],
  ['as loud as the settings say, also where taps are silent', { soundEnabled: false, soundVolume: 70 }, 0.238],
  ['not at all at volume 0', { soundVolume: 0 }, undefined],
])('it pops %s', (_, settings, loudness) => {
  if (settings) localStorage.setItem('lumatraInteractionFeedbackV1', JSON.stringify(settings));
  const rise = vi.spyOn(AudioParam.prototype, 'linearRampToValueAtTime');
  expect(burst()).toBe(true);
  const first = rise.mock.calls[0]?.[0];
  if (loudness === undefined) expect(first).toBeUndefined();
  else expect(first).toBeCloseTo(loudness);
});
