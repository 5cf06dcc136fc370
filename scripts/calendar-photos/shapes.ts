/** None is dark: ink can be read on all of them. */
const colours = {
  line: '#9c8570',
  paper: '#fffdf8',
  red: '#dd8f87',
  gold: '#ecc266',
  straw: '#f6dfa8',
  clay: '#e0bf98',
  earth: '#ecdcc4',
  leaf: '#b4c596',
  moss: '#d3dcbb',
  sky: '#a7d0e4',
  water: '#cfe4ea',
  plum: '#c3aecb',
  stone: '#c9c1b6',
  mist: '#e6e1d9',
  night: '#b3b2c6',
  none: 'none',
} as const;
/**
 * Takes in 'none', so that a fill or a stroke can be left out by name.
 */
export type Colour = keyof typeof colours;

/** The ground of each drawing: what sort of day it is. */
export const grounds = { festival: '#f9e4d8', season: '#e9eeda', nation: '#e2eff4', mourning: '#eeebe6' } as const;
/**
 * The ground is kept by name and becomes a colour when the picture is made. The drawing is SVG
 * markup laid over a disc round 330, 180 with a radius of 172.
 */
export interface Photo {
  ground: keyof typeof grounds;
  drawing: string;
}

export const path = (line: string, fill: Colour = 'none', stroke: Colour = 'line', width = 4): string =>
  `<path d="${line}" fill="${colours[fill]}" stroke="${colours[stroke]}" stroke-width="${width}"/>`;
export const circle = (x: number, y: number, radius: number, fill: Colour = 'none', stroke: Colour = 'line'): string =>
  `<circle cx="${x}" cy="${y}" r="${radius}" fill="${colours[fill]}" stroke="${colours[stroke]}" stroke-width="4"/>`;
export const ellipse = (x: number, y: number, wide: number, high: number, fill: Colour = 'none'): string =>
  `<ellipse cx="${x}" cy="${y}" rx="${wide}" ry="${high}" fill="${colours[fill]}" stroke="${colours.line}" stroke-width="4"/>`;
/**
 * The text is centred on x and stands on y. It goes into the markup as it is, so a "<" or "&" must
 * come escaped.
 */
export const word = (x: number, y: number, size: number, text: string, fill: Colour = 'line'): string =>
  `<text x="${x}" y="${y}" font-size="${size}" fill="${colours[fill]}" text-anchor="middle" font-weight="700" font-family="Noto Sans CJK SC, Noto Sans SC, sans-serif">${text}</text>`;

/**
 * Works from right to left: scale, turn, then move. With size 2 and turn 90 at 330, 180, the point
 * 0, -20 becomes 0, -40, then 40, 0, and ends at 370, 180. The width of the lines is scaled too.
 */
export const at = (x: number, y: number, drawing: string, size = 1, turn = 0): string =>
  `<g transform="translate(${x} ${y}) rotate(${turn}) scale(${size})">${drawing}</g>`;
/** The same drawing at several places: x, y, size and turn of each. */
export const several = (drawing: string, ...places: readonly (readonly [number, number, number?, number?])[]): string =>
  places.map(([x, y, size, turn]) => at(x, y, drawing, size, turn)).join('');
/** Round a middle, as petals and rays stand. */
export const around = (count: number, drawing: string, from = 0): string =>
  Array.from({ length: count }, (_, index) => at(0, 0, drawing, 1, from + (index * 360) / count)).join('');

export const star = path('M0 -20L5 -7L19 -6L8 3L12 17L0 9L-12 17L-8 3L-19 -6L-5 -7Z', 'gold', 'gold', 2);
/**
 * Each T mirrors the control point before it, so the six arcs of 60 units rise and dip by 8 in
 * turn. The foot is fixed at 350, so y has to stay above it.
 */
export const waves = (y: number, fill: Colour = 'water'): string =>
  path(
    `M150 ${y}Q180 ${y - 16} 210 ${y}T270 ${y}T330 ${y}T390 ${y}T450 ${y}T510 ${y}Q480 350 330 350Q180 350 150 ${y}Z`,
    fill,
  );
/**
 * The dots start at 15 degrees, half of the 30 between two rays, so they stand in the gaps.
 */
export const burst =
  around(12, path('M0 -18V-40', 'none', 'gold', 5)) + around(12, circle(0, -52, 3, 'red', 'red'), 15);
/**
 * Later shapes cover earlier ones: the shorter petals lie on the long ones, and the circle hides
 * where all of them meet.
 */
export const chrysanthemum =
  around(16, path('M0 0C-14 -26 -9 -52 0 -58C9 -52 14 -26 0 0Z', 'paper', 'line', 3)) +
  around(12, path('M0 0C-9 -18 -6 -34 0 -38C6 -34 9 -18 0 0Z', 'straw', 'line', 3), 15) +
  circle(0, 0, 8, 'gold');
export const candle =
  path('M-15 0V-92H15V0Z', 'paper') +
  path('M0 -92V-102') +
  path('M0 -146C15 -126 14 -104 0 -102C-14 -104 -15 -126 0 -146Z', 'gold');
/** Towards the left. */
export const bird =
  path(
    'M-56 0C-50 -14 -36 -16 -26 -8C-8 4 12 2 34 -6L62 -16L52 2L64 14L32 16C16 32 -16 30 -32 12C-40 8 -48 6 -56 0Z',
    'paper',
  ) +
  path('M-10 2C-12 -28 8 -54 42 -64C44 -36 34 -10 12 6C4 10 -6 10 -10 2Z', 'paper') +
  circle(-38, -5, 1);
/**
 * The middles of neighbouring petals are about 14 apart and each has a radius of 10, so they
 * overlap without a gap.
 */
export const blossom = around(5, circle(0, -12, 10, 'red')) + circle(0, 0, 5, 'straw');
