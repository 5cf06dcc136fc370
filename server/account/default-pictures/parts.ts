/**
 * The drawings stand on a grid of 48 with the stroke of the product's icons, as its drawn shelves do. People see them in
 * a circle, often of 40 pixels: nothing that counts lies further than 20 from the middle.
 */
const colours = {
  paper: '#fffdf8',
  cream: '#f7e8c8',
  clay: '#e3c39c',
  straw: '#eec76b',
  orange: '#e09a54',
  brown: '#a8754c',
  ink: '#4a3b30',
  red: '#c25560',
  rose: '#eaa9a0',
  plum: '#8d5470',
  violet: '#9484b8',
  blue: '#6f97b8',
  sky: '#bcd5e2',
  pine: '#5d8560',
  green: '#8fad66',
  lime: '#cdd68a',
  grey: '#cbc3b9',
} as const;

const grounds = {
  wine: '#f2dad6',
  gold: '#f6e3b4',
  jade: '#d9e8d6',
  lavender: '#e5dded',
  blue: '#d7e3ec',
  teal: '#d8eae6',
  peach: '#f9ddc9',
} as const;

type Colour = keyof typeof colours;

const filled = (colour?: Colour): string => (colour ? ` fill="${colours[colour]}"` : '');

export const path = (line: string, colour?: Colour): string => `<path${filled(colour)} d="${line}"/>`;
export const circle = (x: number, y: number, radius: number, colour?: Colour): string =>
  `<circle${filled(colour)} cx="${x}" cy="${y}" r="${radius}"/>`;
export const oval = (x: number, y: number, width: number, height: number, colour?: Colour): string =>
  `<ellipse${filled(colour)} cx="${x}" cy="${y}" rx="${width / 2}" ry="${height / 2}"/>`;

/** Without an outline: spots, cheeks, highlights. */
export const plain = (colour: Colour, line: string): string =>
  `<path fill="${colours[colour]}" stroke="none" d="${line}"/>`;
/** Eyes, seeds and pips. */
export const dots = (colour: Colour, radius: number, ...places: (readonly [x: number, y: number])[]): string =>
  plain(colour, places.map(([x, y]) => dot(x, y, radius)).join(''));
const dot = (x: number, y: number, radius: number): string =>
  `M${x - radius} ${y}a${radius} ${radius} 0 1 0 ${2 * radius} 0a${radius} ${radius} 0 1 0-${2 * radius} 0Z`;

export const turned = (degrees: number, ...markup: string[]): string =>
  `<g transform="rotate(${degrees} 24 24)">${markup.join('')}</g>`;
/** What is drawn on the left stands on the right too. */
export const both = (...markup: string[]): string =>
  `${markup.join('')}<g transform="matrix(-1 0 0 1 48 0)">${markup.join('')}</g>`;

export const on = (ground: keyof typeof grounds, ...markup: string[]): string =>
  `<svg xmlns="http://www.w3.org/2000/svg" width="96" height="96" viewBox="0 0 48 48">` +
  `<path fill="${grounds[ground]}" d="M0 0H48V48H0Z"/>` +
  `<g transform="translate(2.4 2.4) scale(.9)" fill="none" stroke="${colours.ink}" stroke-width="2.2" ` +
  `stroke-linecap="round" stroke-linejoin="round">${markup.join('')}</g></svg>`;
