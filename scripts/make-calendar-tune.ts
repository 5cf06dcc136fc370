// Makes the tune below the calendar's captions, client/assets/calendar-user-audio.mp3, always the same. Needs `lame`:
//   node --import tsx scripts/make-calendar-tune.ts
import { execFileSync } from 'node:child_process';
import { writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';

const rate = 24_000;
/** Each of its 32 sentences begins with a bar: the first at 4 seconds, the last at 116.46. */
const firstBar = 4;
/**
 * 32 bars have 31 steps between their starts, so a bar lasts 112.46 / 31, about 3.63 seconds, and
 * a beat about 0.45.
 */
const bar = (116.46 - firstBar) / 31;
const beat = bar / 8;
/**
 * The last bar ends near 120.1, which leaves its notes about two seconds to die away.
 */
const seconds = 122;
const loudestSample = 0.42;

/** Half-tones above the lowest D. A row has eight bars of eight notes; "." lets the last one ring. */
const tones = { a: 7, d: 12, e: 14, f: 16, A: 19, B: 21, D: 24, E: 26, F: 28, G: 31 } as const;
/**
 * Half-tones as in `tones`. The first of each chord is its bass, which `playChord` sets an octave
 * lower; the others are plucked in this order, on beats 1, 3 and 5 counted from 0.
 */
const chords = {
  D: [0, 7, 12, 16],
  B: [-3, 4, 9, 12],
  G: [5, 12, 17, 21],
  A: [7, 14, 16, 19],
  F: [4, 11, 16, 19],
} as const;
const melodies = [
  ['D..f..A.', 'B..A..f.', 'D..B..A.', 'A..f.e..', 'd..f..A.', 'B..D..E.', 'D..B..A.', 'f..e....'],
  ['F..E..D.', 'D..B..A.', 'B..D..B.', 'A...f...', 'F..E..D.', 'E..D..B.', 'A..B..D.', 'E.......'],
  ['D.f.A...', 'B.A.f...', 'G.F.D...', 'E.D.B...', 'A.f.d...', 'A.B.D...', 'B.A.f...', 'e.......'],
  ['F..D..A.', 'B..A..f.', 'D..B..A.', 'f..e..d.', 'D...A...', 'B...f...', 'A...e...', 'd.......'],
] as const;
const harmony = ['D', 'B', 'G', 'A', 'D', 'F', 'G', 'A'] as const;

const samples = new Float32Array(seconds * rate);

/** A plucked metal tongue: it sets in softly, and its upper tones die first. */
function pluck(time: number, tone: number, loudness: number, ring: number): void {
  // Twelve half-tones double the frequency: tone 7 gives about 220 Hz, tone 12 gives 293.66.
  const frequency = 146.83 * 2 ** (tone / 12);
  const partials = [
    [1, 1, ring],
    [2, 0.22, ring / 2],
    [5.4, 0.04, ring / 12],
  ] as const;
  const from = Math.round(time * rate);
  // After five times `ring` the main partial is below 1% of its start. The bass of the last bar
  // would ring until 123.96 seconds, so it is cut where the samples end.
  const length = Math.min(samples.length - from, Math.round(ring * 5 * rate));
  for (let index = 0; index < length; index++) {
    const now = index / rate;
    const attack = Math.min(1, now / 0.006);
    let sum = 0;
    for (const [ratio, share, decay] of partials) {
      sum += share * Math.sin(2 * Math.PI * frequency * ratio * now) * Math.exp(-now / decay);
    }
    samples[from + index] = (samples[from + index] ?? 0) + sum * loudness * attack;
  }
}

function playChord(start: number, chord: keyof typeof chords): void {
  const [root, ...others] = chords[chord];
  pluck(start, root - 12, 0.5, 1.5);
  for (const [index, tone] of others.entries()) pluck(start + (1 + index * 2) * beat, tone, 0.2, 0.8);
}

/** A small room: what was heard returns, softer each time. */
function addRoom(): void {
  for (const [delay, share] of [
    [0.137, 0.22],
    [0.211, 0.18],
    [0.331, 0.14],
  ] as const) {
    const distance = Math.round(delay * rate);
    // Going forward, the loop reads samples that already hold their own echo, so one delay returns
    // again and again: 0.22 of the sound, then 0.0484. Going backward, it would return just once.
    for (let index = distance; index < samples.length; index++) {
      samples[index] = (samples[index] ?? 0) + share * (samples[index - distance] ?? 0);
    }
  }
}

playChord(firstBar - bar, 'D');
for (const [row, melody] of melodies.entries()) {
  for (const [place, notes] of melody.entries()) {
    const start = firstBar + (row * 8 + place) * bar;
    // The harmony of a row ends on A; the very last bar takes D instead, so that the tune comes to
    // rest.
    const isLast = row === melodies.length - 1 && place === 7;
    playChord(start, isLast ? 'D' : (harmony[place] ?? 'D'));
    for (const [index, note] of [...notes].entries()) {
      // A "." is no key of `tones` and plucks nothing. The note on the first beat of a bar is a
      // little louder.
      if (note in tones) pluck(start + index * beat, tones[note as keyof typeof tones], index ? 0.34 : 0.42, 0.9);
    }
  }
}
// After the last note, so that all of them echo, and before the peak is measured, which the echoes
// change.
addRoom();

/**
 * A reduce, because almost three million samples are too many to spread into the arguments of
 * Math.max.
 */
const loudest = samples.reduce((most, value) => Math.max(most, Math.abs(value)), 0);
const raw = Buffer.alloc(samples.length * 2);
samples.forEach((value, index) => {
  // Full until 120 seconds, half at 121, and next to nothing at the last sample.
  const fade = Math.min(1, (seconds - index / rate) / 2);
  raw.writeInt16LE(Math.round((value / loudest) * loudestSample * fade * 32_767), index * 2);
});
const encoding = `-r -s ${rate / 1000} --bitwidth 16 --signed --little-endian -m m --resample 24 -b 32 -q 0 --quiet - -`;
const target = join(dirname(dirname(fileURLToPath(import.meta.url))), 'client/assets/calendar-user-audio.mp3');
// If lame fails, `execFileSync` throws before anything is written, and the tune that was there
// stays.
writeFileSync(target, execFileSync('lame', encoding.split(' '), { input: raw, maxBuffer: raw.length, stdio: 'pipe' }));
