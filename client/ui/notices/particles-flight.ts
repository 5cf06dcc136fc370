/** Where one coloured square of a dissolving toast flies. Lengths in layout pixels, times in seconds. */
export interface Particle {
  x: number;
  y: number;
  colour: string;
  size: number;
  burstX: number;
  burstY: number;
  /** Sideways drift a second. */
  vx: number;
  lift: number;
  delay: number;
}

interface DrawnParticle {
  x: number;
  y: number;
  edge: number;
  opacity: number;
}

export const flightTime = 2.3;
const burstTime = 0.2;
const fadeStart = 0.18;

/** The left edge starts first; squares burst away from the middle of the toast. */
export function makeParticle(
  x: number,
  y: number,
  colour: string,
  toast: { width: number; height: number },
  random: () => number = Math.random,
): Particle {
  const width = Math.max(1, toast.width);
  const height = Math.max(1, toast.height);
  const fromMiddleX = (2 * x) / width - 1;
  const fromMiddleY = (2 * y) / height - 1;
  const inMiddle = Math.abs(fromMiddleX) + Math.abs(fromMiddleY) < 0.05;
  const direction = inMiddle ? random() * 2 * Math.PI : Math.atan2(fromMiddleY, fromMiddleX);
  const angle = direction + 0.35 * (random() - 0.5);
  const speed = 24 + 22 * random();
  return {
    x,
    y,
    colour,
    size: (1 + 0.9 * (1 - Math.abs(fromMiddleX)) + 0.7 * random()) * (0.7 + (0.3 * y) / height),
    burstX: Math.cos(angle) * speed,
    burstY: Math.sin(angle) * speed,
    vx: 12 * fromMiddleX + 32 * (random() - 0.5),
    lift: 80 + 50 * random(),
    delay: (0.12 * x) / width,
  };
}

/** After the burst a square drifts and rises, braking before the top of the page, and shrinks to nothing. */
export function particleAt(particle: Particle, time: number, toast: { left: number; top: number }): DrawnParticle {
  const { x, y, size, burstX, burstY, vx, lift, delay } = particle;
  const own = Math.max(0, time - delay);
  const fade = Math.min(1, Math.max(0, (own - fadeStart) / (flightTime - delay - fadeStart)));
  const burst = 1 - (1 - Math.min(1, own / burstTime)) ** 3;
  const drift = Math.max(0, own - burstTime);
  const rise = lift * drift + 24 * drift ** 2;
  const room = Math.max(24, toast.top + y + burstY - 8);
  const lifted = room * (1 - Math.exp(-rise / room));
  return {
    x: toast.left + x + burstX * burst + vx * drift,
    y: toast.top + y + burstY * burst - lifted,
    edge: size * (1 - fade) ** 0.8 * (1 - 0.35 * Math.min(1, lifted / 300)),
    opacity: (1 - fade) ** 1.1,
  };
}
