/** Pieces of paper in flight. Lengths are layout pixels, times seconds, angles radians; y points down. */
export interface Particle {
  x: number;
  y: number;
  vx: number;
  vy: number;
  color: string;
  /** A strip, a diamond or a disc. */
  kind: number;
  size: number;
  angle: number;
  spin: number;
  phase: number;
  delay: number;
  life: number;
}

const colors = ['#b84c58', '#79afaf', '#dcb765', '#7f8c4b', '#b7703f'] as const;
const count = 240;
export const spreadDegrees = 118;

type Chance = () => number;

/** They leave in three waves, upwards and mostly to the left. */
export function makeParticles(x: number, y: number, viewportWidth: number, chance: Chance = Math.random): Particle[] {
  const baseSpeed = Math.min(560, Math.max(300, 1.15 * viewportWidth));
  return Array.from({ length: count }, (_, index) => {
    const direction = ((-178 + spreadDegrees * chance()) * Math.PI) / 180;
    const speed = baseSpeed * (0.65 + 0.45 * chance());
    return {
      x,
      y,
      vx: Math.cos(direction) * speed,
      vy: Math.sin(direction) * speed,
      color: colors[index % colors.length] ?? colors[0],
      kind: index % 3,
      size: 4 + 5 * chance(),
      angle: 2 * Math.PI * chance(),
      spin: 10 * (chance() - 0.5),
      phase: 2 * Math.PI * chance(),
      delay: delayOf(index, chance),
      life: 2.15 + 0.45 * chance(),
    };
  });
}

function delayOf(index: number, chance: Chance): number {
  if (index < 80) return 0;
  return index < 160 ? 0.1 + 0.08 * chance() : 0.24 + 0.12 * chance();
}

/** `time` is counted from the burst's start, `step` from the last frame. */
export function moveParticle(particle: Particle, time: number, step: number): void {
  particle.vx *= Math.exp(-0.65 * step);
  particle.vy += 245 * step;
  particle.x += particle.vx * step + 7 * step * Math.sin(5 * time + particle.phase);
  particle.y += particle.vy * step;
  particle.angle += particle.spin * step;
}

/** Whole for two thirds of its life, then fading. */
export function opacityAt(age: number, life: number): number {
  return Math.max(0, 1 - Math.max(0, age - 0.66 * life) / (0.34 * life));
}

export function drawParticle(context: CanvasRenderingContext2D, particle: Particle, opacity: number): void {
  const { x, y, angle, kind, size, color } = particle;
  // It tumbles: seen from the side it is narrow.
  const narrowing = 0.22 + 0.78 * Math.abs(Math.cos(1.4 * angle));
  context.save();
  context.translate(x, y);
  context.rotate(kind === 1 ? angle + Math.PI / 4 : angle);
  context.globalAlpha = opacity;
  context.fillStyle = color;
  if (kind === 0) context.fillRect(-size, -1.5, 2 * size, 3 * narrowing);
  else if (kind === 1) context.fillRect(-size / 2, -size / 2, size, size * narrowing);
  else {
    context.beginPath();
    context.ellipse(0, 0, 0.52 * size, 0.52 * size * narrowing, 0, 0, 2 * Math.PI);
    context.fill();
  }
  context.restore();
}
