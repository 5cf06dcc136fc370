/*
 * Checks when tones may sound and which notes are scheduled, using a fake audio context that
 * starts suspended and wakes when the test says so. The fake records pitch and timing of each
 * oscillator and ignores loudness. The tones module keeps its context from one test to the next,
 * so the test without sound has to run before the one that creates a context.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { playDeleteItemTone, playPaymentSuccessTone, playScanSuccessTone, prepareScanSuccessTone } from './tones';

interface Sounded {
  type: string;
  steps: [string, ...number[]][];
}

const sounded: Sounded[] = [];
/**
 * Set by the fake's resume, so that the test decides when the browser lets sound through.
 */
let resumed: () => void = () => {};

/** Starts silent, as browsers do before the first touch. */
class SilentAudio {
  state = 'suspended';
  /**
   * Not zero, so the expected times show that notes are placed relative to the context's clock.
   */
  currentTime = 10;
  destination = {};
  resume = (): Promise<void> =>
    new Promise((resolve) => {
      resumed = () => {
        this.state = 'running';
        resolve();
      };
    });
  createOscillator() {
    const tone: Sounded = { type: '', steps: [] };
    sounded.push(tone);
    const note =
      (name: string) =>
      (...values: number[]): void =>
        void tone.steps.push([name, ...values.map((value) => Number(value.toFixed(4)))]);
    return {
      set type(wave: string) {
        tone.type = wave;
      },
      frequency: { setValueAtTime: note('pitch'), exponentialRampToValueAtTime: note('glide') },
      connect: () => {},
      start: note('start'),
      stop: note('stop'),
    };
  }
  createGain = () => ({
    gain: { setValueAtTime: () => {}, exponentialRampToValueAtTime: () => {} },
    connect: () => {},
  });
}

afterEach(() => {
  vi.unstubAllGlobals();
});

test('a device without sound sells in silence', () => {
  vi.stubGlobal('AudioContext', undefined);
  expect([prepareScanSuccessTone(), playPaymentSuccessTone()]).toEqual([false, false]);
});

test('before the first touch nothing sounds; the tone asked for with it does', async () => {
  vi.stubGlobal('AudioContext', SilentAudio);
  // No context exists yet, so the tone is dropped and not kept for later.
  expect(playScanSuccessTone()).toBe(false);
  expect(prepareScanSuccessTone()).toBe(true);
  // True although nothing has sounded: the context is waking, and the tone waits for it.
  expect(playScanSuccessTone()).toBe(true);
  expect(sounded).toEqual([]);
  resumed();
  await vi.waitFor(() => expect(sounded).toHaveLength(1));
  expect(sounded[0]?.steps).toEqual([
    ['pitch', 880, 10],
    ['glide', 1318.51, 10.075],
    ['start', 10],
    ['stop', 10.155],
  ]);
  playDeleteItemTone();
  // Without the scan tone two notes remain. The second starts at 145 ms, lasts 200 and stops 10
  // later: 10.355.
  expect(sounded.slice(1).map(({ steps }) => steps.at(-1))).toEqual([
    ['stop', 10.16],
    ['stop', 10.355],
  ]);
});
