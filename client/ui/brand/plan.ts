import type { ParticlePlan, ParticleState } from '../services';

/** What `data` holds of a particle, in this order. */
export const particleNumbers = 12;
const mostParticles = 47_000;
const leastCell = 2.2;

export const clampedStep = (value: number): number => {
  const share = Math.min(1, Math.max(0, value));
  return share * share * (3 - 2 * share);
};

/** Cuts a picture into small squares and gives each its own flight: up and to the left, the top left corner first. */
export function createPlan(width: number, height: number, random: () => number = Math.random): ParticlePlan {
  const cell = Math.max(leastCell, Math.sqrt((width * height) / mostParticles));
  const cols = Math.ceil(width / cell);
  const rows = Math.ceil(height / cell);
  const data = new Float32Array(cols * rows * particleNumbers);
  let offset = 0;
  for (let row = 0; row < rows; row += 1) {
    for (let column = 0; column < cols; column += 1) {
      const x = ((column + 0.5) * width) / cols;
      const y = ((row + 0.5) * height) / rows;
      const ripple = 0.5 + 0.5 * Math.sin(0.027 * x + 2 * Math.sin(0.033 * y)) * Math.cos(0.021 * y - 0.016 * x);
      // home, texture, delay, lifetime, drift, swirl radius, phase and turn, shrink seed
      data[offset] = x;
      data[offset + 1] = y;
      data[offset + 2] = x / width;
      data[offset + 3] = 1 - y / height;
      data[offset + 4] = (x / width + y / height) * 400 + ripple * 120 + random() * 80;
      data[offset + 5] = 1400 + random() * 500;
      data[offset + 6] = -(55 + random() * 85);
      data[offset + 7] = -(75 + random() * 85);
      data[offset + 8] = 8 + random() * 26;
      data[offset + 9] = random() * 2 * Math.PI;
      data[offset + 10] = 3.5 + random() * 6.5;
      data[offset + 11] = random();
      offset += particleNumbers;
    }
  }
  return { w: width, h: height, cols, rows, count: cols * rows, step: 2.6, data };
}

/** Where a particle is at a time, in the order of `ParticleState`. The GPU program does the same. */
export function pointAt(
  { data, step }: ParticlePlan,
  index: number,
  time: number,
  state: ParticleState = new Array<number>(6).fill(0),
): ParticleState {
  const offset = index * particleNumbers;
  const of = (slot: number): number => data[offset + slot] ?? 0;
  const progress = Math.min(1, Math.max(0, (time - of(4)) / of(5)));
  const drifted = progress * (0.75 + 0.25 * progress);
  const radius = of(8);
  const phase = of(9);
  const angle = phase + progress * of(10);
  state[0] =
    of(0) +
    of(6) * drifted * (0.85 + 0.18 * Math.sin(time / 230)) +
    radius * (Math.sin(angle) - Math.sin(phase)) * progress;
  state[1] =
    of(1) +
    of(7) * drifted +
    0.85 * radius * (Math.cos(angle) - Math.cos(phase)) * progress +
    6 * progress * Math.sin(15 * progress + phase);
  state[2] = step * (1 - 0.55 * clampedStep(progress)) * (1 - 0.35 * of(11) * clampedStep(progress / 0.12));
  state[3] = 1 - clampedStep((progress - 0.4) / 0.6);
  state[4] = progress;
  state[5] = clampedStep(progress / 0.15);
  return state;
}
