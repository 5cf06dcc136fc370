// Makes the interface sounds in client/assets/sounds/ui, always the same ones:
//   node --import tsx scripts/make-sounds.ts
import { mkdirSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';

const rate = 32_000;
const fadeOutSeconds = 0.012;
/** Of a sound's loudest moment, so that all six are heard as equally loud. */
const loudness = 0.26;
const momentSeconds = 0.02;
const highestPeak = 0.9;

/** Loudness of a sound at a moment, in seconds after its start. */
type Sound = (time: number) => number;

/** A struck tone: it sets in within a millisecond or two and dies away. */
const struck =
  (frequency: number, loudness: number, decay: number, attack = 0.0015): Sound =>
  (time) =>
    loudness *
    Math.sin(2 * Math.PI * frequency * time) *
    Math.exp(-time / decay) *
    Math.min(1, Math.max(0, time) / attack);

const later =
  (delay: number, sound: Sound): Sound =>
  (time) =>
    time < delay ? 0 : sound(time - delay);

const together =
  (...sounds: Sound[]): Sound =>
  (time) =>
    sounds.reduce((sum, sound) => sum + sound(time), 0);

/** The touch itself: noise that is gone at once, softened so that it doesn't hiss. */
function touch(loudness: number, decay: number, softness: number): Sound {
  let seed = 20_260_907;
  let smooth = 0;
  const noise = Array.from({ length: Math.ceil(decay * 8 * rate) }, () => {
    seed = (Math.imul(seed, 1_103_515_245) + 12_345) | 0;
    smooth += (seed / 2 ** 31 - smooth) * (1 - softness);
    return smooth;
  });
  return (time) => loudness * (noise[Math.floor(time * rate)] ?? 0) * Math.exp(-time / decay);
}

/** A tone without a blow: it swells and ends. */
const beep =
  (frequency: number, loudness: number, length: number): Sound =>
  (time) =>
    time > length
      ? 0
      : loudness * Math.sin(2 * Math.PI * frequency * time) * Math.max(0, Math.sin((Math.PI * time) / length)) ** 0.6;

const sounds: Record<string, [seconds: number, sound: Sound]> = {
  // a hollow tube: little above its one low tone
  bamboo: [0.16, together(struck(612, 1, 0.026), struck(1_490, 0.35, 0.011), touch(0.5, 0.003, 0.45))],
  // partials of a small cast bell
  bell: [
    0.5,
    together(
      struck(1_318.5, 0.75, 0.13),
      struck(2_637 * 1.01, 0.3, 0.085),
      struck(1_318.5 * 2.76, 0.22, 0.05),
      struck(1_318.5 * 5.4, 0.08, 0.018),
    ),
  ],
  // a lever that is pushed and falls into place
  mechanical: [
    0.12,
    together(
      touch(1, 0.0022, 0.3),
      struck(2_350, 0.35, 0.004),
      later(0.034, together(touch(1.3, 0.0035, 0.5), struck(1_180, 0.6, 0.008))),
    ),
  ],
  // wooden bars are tuned to the double octave
  marimba: [0.38, together(struck(523.25, 1, 0.085, 0.002), struck(2_093, 0.22, 0.024), touch(0.25, 0.004, 0.7))],
  duotone: [0.17, together(beep(880, 0.8, 0.07), later(0.07, beep(1_318.5, 0.8, 0.09)))],
  // a metal tongue over a wooden box
  kalimba: [
    0.5,
    together(
      struck(659.25, 1, 0.14, 0.002),
      struck(659.25 * 5.6, 0.12, 0.016),
      struck(196, 0.25, 0.03),
      touch(0.2, 0.003, 0.6),
    ),
  ],
};

function samples(seconds: number, sound: Sound): number[] {
  const count = Math.round(seconds * rate);
  const raw = Array.from({ length: count }, (_, index) => {
    const left = (count - 1 - index) / rate;
    return sound(index / rate) * Math.min(1, left / fadeOutSeconds);
  });
  const scale = Math.min(loudness / loudestMoment(raw), highestPeak / Math.max(...raw.map(Math.abs)));
  return raw.map((value) => value * scale);
}

function loudestMoment(values: readonly number[]): number {
  const length = momentSeconds * rate;
  const power = (start: number): number =>
    values.slice(start, start + length).reduce((sum, value) => sum + value ** 2, 0) / length;
  const starts = Array.from({ length: Math.ceil(values.length / (length / 4)) }, (_, index) => (index * length) / 4);
  return Math.sqrt(Math.max(...starts.map(power)));
}

/** One channel of 16 bits. */
function wav(values: readonly number[]): Buffer {
  const bytes = Buffer.alloc(44 + values.length * 2);
  bytes.write('RIFF', 0);
  bytes.writeUInt32LE(36 + values.length * 2, 4);
  bytes.write('WAVEfmt ', 8);
  bytes.writeUInt32LE(16, 16);
  bytes.writeUInt16LE(1, 20);
  bytes.writeUInt16LE(1, 22);
  bytes.writeUInt32LE(rate, 24);
  bytes.writeUInt32LE(rate * 2, 28);
  bytes.writeUInt16LE(2, 32);
  bytes.writeUInt16LE(16, 34);
  bytes.write('data', 36);
  bytes.writeUInt32LE(values.length * 2, 40);
  values.forEach((value, index) => {
    bytes.writeInt16LE(Math.round(value * 32_767), 44 + index * 2);
  });
  return bytes;
}

const folder = join(dirname(dirname(fileURLToPath(import.meta.url))), 'client/assets/sounds/ui');
mkdirSync(folder, { recursive: true });
for (const [name, [seconds, sound]] of Object.entries(sounds)) {
  writeFileSync(join(folder, `varno_ui_${name}.wav`), wav(samples(seconds, sound)));
}
