/*
 * Runs the player in a real browser against the real panel markup, with the network replaced.
 * Playing from the network address is refused, so a start has to go through the download and play
 * a generated silent recording from memory. The tests cover a refused touch, a failed download, a
 * start given up halfway, and a whole run with captions, pause and end. The player's module state
 * is not reset between tests; only the page and the mocks are.
 */
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { element } from '../../ui/page-under-test';
import markup from './panel.html?raw';
import { toggle } from './playback';
import { publishRecording } from './recording';
import '../../ui/look/base.css';

const control = (): HTMLElement => element('#calendarAudioPlaybackControl');
const caption = (): HTMLElement => element('#calendarEasterSubtitle');
const status = (): HTMLElement => element('#calendarAudioStatus');
/**
 * The player chooses its answer by the name of the error, so the name is what matters here.
 */
const refused = (name: string): Promise<never> => Promise.reject(new DOMException('', name));

/** Two minutes of silence. */
function recording(): Blob {
  // 44 bytes of header, then one byte for each sample: 3000 a second for 120 seconds.
  const bytes = new DataView(new ArrayBuffer(44 + 120 * 3000));
  const write = (at: number, text: string): void => {
    for (const [index, character] of [...text].entries()) bytes.setUint8(at + index, character.charCodeAt(0));
  };
  write(0, 'RIFF');
  bytes.setUint32(4, bytes.byteLength - 8, true);
  write(8, 'WAVEfmt ');
  // WAV numbers are little-endian, hence the `true`. These are the size of the format chunk,
  // samples per second, bytes per second and the length of the data.
  for (const [at, value] of [
    [16, 16],
    [24, 3000],
    [28, 3000],
    [40, 120 * 3000],
  ] as const)
    bytes.setUint32(at, value, true);
  // Uncompressed samples, one channel, one byte per frame, eight bits per sample.
  for (const [at, value] of [
    [20, 1],
    [22, 1],
    [32, 1],
    [34, 8],
  ] as const)
    bytes.setUint16(at, value, true);
  write(36, 'data');
  // Eight-bit WAV samples are unsigned, so silence lies at 128 and not at 0.
  new Uint8Array(bytes.buffer, 44).fill(128);
  return new Blob([bytes.buffer], { type: 'audio/wav' });
}

let players: HTMLMediaElement[];

// Once for all tests: the click listener sits on the document and outlives the replaced body. A
// second one would toggle twice for one press.
beforeAll(publishRecording);
beforeEach(() => {
  document.body.innerHTML = `${markup}<button id="elsewhere">别处</button>`;
  players = [];
  const play = HTMLMediaElement.prototype.play;
  vi.spyOn(HTMLMediaElement.prototype, 'play').mockImplementation(function (this: HTMLMediaElement) {
    players.push(this);
    // A name other than NotAllowedError or AbortError sends the player on to the download; the
    // copy in memory then really plays.
    return this.src.startsWith('blob:') ? play.call(this) : refused('NotSupportedError');
  });
});
afterEach(() => vi.restoreAllMocks());

test('a browser that wants a fresh touch is answered with the request for one', async () => {
  vi.spyOn(HTMLMediaElement.prototype, 'play').mockImplementation(() => refused('NotAllowedError'));
  expect(await toggle()).toBe(false);
  expect(status().textContent).toBe('请再次点击日历播放音频。');
  expect(status().role).toBe('alert');
});

test('a recording that is neither played nor fetched is reported', async () => {
  // The 503 becomes an error named AudioFetchFailed, and that name ends up on the status line.
  vi.stubGlobal('fetch', async () => new Response('', { status: 503 }));
  expect(await toggle()).toBe(false);
  expect(status().textContent).toMatch('没能播放');
  expect(status().dataset.audioError).toBe('AudioFetchFailed');
});

test('a press while it still starts gives it up', async () => {
  let answer = (_reply: Response): void => {};
  const reply = new Promise<Response>((resolve) => {
    answer = resolve;
  });
  const fetched = vi.fn(() => reply);
  vi.stubGlobal('fetch', fetched);
  const start = toggle();
  // Waits until the download is under way, so that the second press meets a start that still goes
  // on.
  await vi.waitFor(() => expect(fetched).toHaveBeenCalled());
  expect(await toggle()).toBe(false);
  // The reply comes after the start was given up. It must neither play nor show anything.
  answer(new Response(recording()));
  expect(await start).toBe(false);
  expect(players.every(({ paused }) => paused)).toBe(true);
  expect(control().matches('.hidden')).toBe(true);
  expect(status().textContent).toBe('');
});

test('it plays from memory, its captions follow it, and it ends where it began', async () => {
  vi.stubGlobal('fetch', async () => new Response(recording()));
  // A browser plays only after a real touch.
  await userEvent.click(element('#elsewhere'));
  expect(await toggle()).toBe(true);
  const player = players.at(-1);
  if (!player) throw new Error('Nothing plays.');
  expect(element('#calendarAudioToggle').ariaPressed).toBe('true');
  expect(control().textContent).toBe('Ⅱ暂停');

  // The first caption begins at 4 s, so 5 s lies within it.
  player.currentTime = 5;
  await vi.waitFor(() => expect(caption().textContent).toBe('清晨六点卷帘门升起来。'));
  expect(caption().ariaHidden).toBe('false');

  // At once: it plays on meanwhile.
  control().click();
  await vi.waitFor(() => expect(control().textContent).toBe('▶继续'));
  expect(caption().textContent).not.toBe('');

  // A tenth of a second before the end of the 120 s, so the recording soon ends by itself and is
  // wound back.
  player.currentTime = 119.9;
  expect(await toggle()).toBe(true);
  await vi.waitFor(() => expect(control().matches('.hidden')).toBe(true));
  expect(caption().textContent).toBe('');
  await vi.waitFor(() => expect(player.currentTime).toBe(0));
});
