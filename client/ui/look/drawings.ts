/*
 * Builds the shop's drawings as SVG strings while the module loads. Small helpers turn coordinates
 * into shapes, and the shapes make up a table of goods. From that table, goods are either wrapped
 * singly or set side by side on a shelf with a price strip, and shelves are stacked into one
 * picture. The exported object gathers these with the seal, the register and the two shelves from
 * the other module. The order matters: the goods must exist before the first shelf is put
 * together.
 */
import { brokenShelf, emptyShelf } from './shelves.ts';

// Goods drawn with the icons' stroke, standing on a price strip. Every drawing has its foot at y = 0 and grows upwards.
interface Goods {
  /**
   * The room the item takes on a shelf, in drawing units. Spacing, tag positions and the single
   * drawing's frame are computed from it, so it has to change together with the outline.
   */
  width: number;
  markup: string;
}

/**
 * The item starts at x = 0; whoever places it moves the whole group.
 */
const item = (width: number, markup: string): Goods => ({ width, markup });
/**
 * Class `a` is on every shape; a ground adds a second class, so `ink` gives `a f-ink`, and no
 * ground leaves `a` alone.
 */
const fill = (name: string): string => (name ? `a f-${name}` : 'a');
const path = (line: string, ground = ''): string => `<path class="${fill(ground)}" d="${line}"/>`;
/**
 * The centre's y is negative for a circle above the foot: -32 with radius 6 spans from 38 to 26
 * above it.
 */
const circle = (x: number, y: number, radius: number, ground = ''): string =>
  `<circle class="${fill(ground)}" cx="${x}" cy="${y}" r="${radius}"/>`;
/**
 * `x` is the middle of the text, but `y` is its baseline, not its middle.
 */
const label = (x: number, y: number, size: number, text: string): string =>
  `<text class="a-t" x="${x}" y="${y}" font-size="${size}" text-anchor="middle">${text}</text>`;

/**
 * Within an item, later shapes are painted over earlier ones, so bodies come before their labels
 * and details. Reordering the parts can hide some of them. The keys are used as names in the rows
 * below and become keys of the exported drawings, so renaming one also changes what the pages must
 * ask for.
 */
const goods = {
  wine: item(
    30,
    path('M11 -120H19V-86C19 -76 29 -74 29 -62V0H1V-62C1 -74 11 -76 11 -86Z', 'ink') +
      path('M11 -104H19', 'on') +
      path('M1 -48H29V-16H1Z', 'card') +
      circle(15, -32, 6, 'seal'),
  ),
  oil: item(
    44,
    path('M16 -100H28V-90H16Z', 'strip') +
      path('M17 -90H27V-84C27 -76 43 -76 43 -64V0H1V-64C1 -76 17 -76 17 -84Z', 'card') +
      path('M1 -52H43V-18H1Z', 'strip') +
      path('M22 -46C27 -38 28 -35 28 -31A6 6 0 0 1 16 -31C16 -35 17 -38 22 -46Z', 'card'),
  ),
  milk: item(
    46,
    path('M1 0V-66L11 -86H35L45 -66V0Z', 'card') +
      path('M11 -96H35V-86H11Z', 'card') +
      path('M1 -66H45') +
      path('M1 -34C8 -42 15 -26 23 -34S38 -42 45 -34V0H1Z', 'strip') +
      label(23, -44, 15, '奶'),
  ),
  mate: item(
    54,
    path('M11 -48H39C49 -30 45 0 25 0C5 0 1 -30 11 -48Z', 'clay') +
      path('M8 -58H42V-48H8Z', 'card') +
      path('M30 -58L42 -92H53') +
      path('M14 -58C18 -66 32 -66 36 -58Z', 'leaf'),
  ),
  yerba: item(
    50,
    path('M1 -84H49V0H1Z', 'card') +
      path('M1 -84L7 -94H43L49 -84Z', 'card') +
      path('M1 -62H49V-22H1Z', 'leaf') +
      path('M14 -34C14 -50 28 -54 37 -54C37 -40 28 -30 14 -34ZM10 -28L28 -46', 'card'),
  ),
  siphon: item(
    46,
    path('M8 0V-58C8 -70 16 -70 17 -82H31C32 -70 40 -70 40 -58V0Z', 'glass') +
      path('M15 -98H33V-82H15Z', 'seal') +
      path('M15 -92H3V-78M24 -98V-106H42') +
      path('M8 -48L40 -24M8 -24L40 0M40 -48L8 -24M40 -24L8 0'),
  ),
  jar: item(
    46,
    path('M5 -60H41V-48H5Z', 'ink') +
      path('M7 -48H39C45 -44 45 -40 45 -36V0H1V-36C1 -40 1 -44 7 -48Z', 'clay') +
      path('M1 -34H45V-10H1Z', 'card') +
      path('M10 -22H36'),
  ),
  can: item(
    38,
    path('M1 -54H37V0H1Z', 'card') +
      path('M1 -46H37V-8H1Z', 'card') +
      circle(19, -26, 10, 'seal') +
      path('M13 -35L19 -32L25 -35'),
  ),
  soy: item(
    28,
    path('M9 -100H19V-88H9Z', 'seal') +
      path('M10 -88H18V-72C18 -64 27 -64 27 -54V0H1V-54C1 -64 10 -64 10 -72Z', 'ink') +
      path('M1 -46H27V-8H1Z', 'strip') +
      label(14, -29, 13, '酱') +
      label(14, -14, 13, '油'),
  ),
  rice: item(
    70,
    path('M10 -64H60C70 -44 68 -16 62 0H8C2 -16 0 -44 10 -64Z', 'card') +
      path('M10 -64L4 -76H66L60 -64Z', 'card') +
      path('M35 -52L53 -34L35 -16L17 -34Z', 'strip') +
      label(35, -28, 17, '米'),
  ),
  cup: item(
    44,
    path('M3 -44H41L35 0H9Z', 'card') +
      path('M0 -50H44V-44H0Z', 'seal') +
      path('M6 -30H38L36 -12H8Z', 'strip') +
      label(22, -16, 13, '面') +
      path('M18 -50L8 -78M25 -50L21 -80'),
  ),
  bread: item(
    74,
    path(
      'M12 -36L28 -78C32 -84 40 -80 38 -74L30 -36ZM32 -36L46 -84C50 -90 58 -86 56 -80L46 -36ZM50 -36L62 -66C66 -72 72 -68 71 -62L62 -36Z',
      'strip',
    ) +
      path('M24 -56L30 -52M28 -66L34 -62M44 -58L50 -55M47 -69L53 -66') +
      path('M4 -38H70L62 0H12Z', 'clay') +
      path('M7 -26H67M9 -13H65M25 -38L27 0M49 -38L47 0'),
  ),
  crate: item(
    94,
    circle(18, -42, 12, 'strip') +
      circle(42, -44, 12, 'strip') +
      circle(66, -42, 12, 'strip') +
      circle(30, -46, 12, 'leaf') +
      circle(54, -46, 12, 'strip') +
      circle(77, -42, 11, 'leaf') +
      path('M1 -36H93V0H1Z', 'card') +
      path('M1 -24H93M1 -12H93M9 -36V0M85 -36V0'),
  ),
  scale: item(
    78,
    path('M6 0L14 -44H64L72 0Z', 'card') +
      path('M6 -62H72V-56H6Z', 'ink') +
      path('M39 -56V-44') +
      circle(39, -22, 14, 'strip') +
      path('M39 -22L47 -30'),
  ),
  egg: item(
    72,
    path(
      'M6 -20C6 -40 22 -40 22 -20ZM22 -20C22 -40 38 -40 38 -20ZM38 -20C38 -40 54 -40 54 -20ZM54 -20C54 -40 68 -40 68 -20Z',
      'card',
    ) + path('M1 -20H71L66 0H6Z', 'clay'),
  ),
  tea: item(
    40,
    path('M1 -58H39V0H1Z', 'leaf') +
      path('M5 -68H35V-58H5Z', 'card') +
      path('M8 -46H32V-14H8Z', 'card') +
      label(20, -24, 17, '茶'),
  ),
  meat: item(
    84,
    path('M4 0V-6C1 -30 20 -56 48 -54C74 -52 84 -36 80 -20C77 -8 68 -10 60 -6C48 0 40 0 26 0Z', 'seal') +
      path('M14 -12C14 -30 28 -44 48 -43C64 -42 72 -34 69 -24C66 -16 56 -20 46 -14C36 -8 24 -8 14 -12Z', 'card') +
      circle(50, -31, 6, 'clay'),
  ),
  ham: item(
    84,
    path('M14 -40H70C78 -40 83 -31 83 -20S78 0 70 0H14Z', 'clay') +
      path('M14 -40C22 -40 27 -31 27 -20S22 0 14 0S1 -9 1 -20S6 -40 14 -40Z', 'seal') +
      path('M14 -30V-27M9 -17V-14M18 -14V-11') +
      path('M42 -40V0M58 -40V0'),
  ),
  cartons: item(
    84,
    path('M1 -40H41V0H1ZM43 -40H83V0H43ZM22 -82H62V-42H22Z', 'clay') +
      path('M16 -40H26V-26H16ZM58 -40H68V-26H58ZM37 -82H47V-68H37Z', 'strip'),
  ),
  soap: item(52, path('M1 -24H51V0H1Z', 'card') + path('M5 -46H47V-24H5Z', 'strip') + path('M10 -12H42M14 -35H38')),
} as const;

/**
 * Taken from the table's keys, so a row naming an item that doesn't exist fails type checking.
 */
type GoodsName = keyof typeof goods;
/** Which of the goods has a price tag, what stands on it, and whether it is the red one. */
type PriceTag = readonly [index: number, price: string, red?: boolean];

/** One shelf with its price strip, spread over the width. */
function shelf(names: readonly GoodsName[], width: number, tags: readonly PriceTag[] = [], margin = 10): string {
  // An item that appears twice in a row counts twice.
  const filled = names.reduce((sum, name) => sum + goods[name].width, 0);
  // What the goods and both margins leave free is shared between neighbours. In the first sign-in
  // row the goods fill 338 of 600, the margins 68, and the remaining 194 make six gaps of about
  // 32.3. The maximum avoids a division by zero for a single item, which then stands at the left
  // margin. Goods too wide for the shelf give a negative gap and overlap.
  const gap = (width - margin * 2 - filled) / Math.max(1, names.length - 1);
  const middles: number[] = [];
  let x = margin;
  let markup = '';
  for (const name of names) {
    const { width: itemWidth, markup: drawn } = goods[name];
    // Rounded for the markup alone; `x` itself stays exact, so rounding errors don't add up along
    // the row.
    markup += `<g transform="translate(${x.toFixed(1)} 0)">${drawn}</g>`;
    // Tags are centred here. The oil of the first sign-in row starts at 34 + 70 + 32.3 = 136.3
    // and, being 44 wide, has its middle at 158.3.
    middles.push(x + itemWidth / 2);
    x += itemWidth + gap;
  }
  // The strip lies just below the feet, from y = 1 to 15. Its ground is one path and its two long
  // edges another, so the ends get no line from the second.
  markup += `<path class="a-edge" d="M0 1H${width}V15H0Z"/><path class="a" d="M0 1H${width}M0 15H${width}"/>`;
  // Tags come last, to lie over the strip. The index is a position in `names`, counted from 0,
  // which tells two equal goods apart; moving goods within a row therefore moves the prices to
  // others. An index beyond the row puts the tag at the left edge.
  for (const [index, price, red] of tags) markup += priceTag(middles[index] ?? 0, price, red ? ' hot' : '');
  return markup;
}

/**
 * The tag reaches from y = -1 to 18 and so stands out a little above and below the strip. `state`
 * is added directly to the class names and has to bring its own leading space.
 */
function priceTag(middle: number, price: string, state: string): string {
  // The width is estimated from the number of characters, since no text can be measured here: the
  // seven of `$ 3.189` give 48.3 + 14 = 62.3. Another font size for prices would need another
  // factor.
  const width = price.length * 6.9 + 14;
  // Half the width to the left of the middle: 158.3 - 31.15 gives 127.2 for that oil.
  const left = (middle - width / 2).toFixed(1);
  return (
    `<rect class="a-tag${state}" x="${left}" y="-1" width="${width.toFixed(1)}" height="19" rx="2"/>` +
    `<text class="a-price${state}" x="${middle.toFixed(1)}" y="13" text-anchor="middle">${price}</text>`
  );
}

/** Shelves above one another; the first one's foot stands at `top`. */
function shelves(
  className: string,
  width: number,
  height: number,
  top: number,
  step: number,
  rows: readonly string[],
): string {
  // With `top` 120 and `step` 158, the sixth row has its foot at 120 + 5 × 158 = 910; a height of
  // 956 leaves room for its strip and tags below. A single row can pass a step of 0.
  const drawn = rows.map((row, index) => `<g transform="translate(0 ${top + index * step})">${row}</g>`).join('');
  return `<svg class="art ${className}" viewBox="0 0 ${width} ${height}" aria-hidden="true">${drawn}</svg>`;
}

/**
 * Kept apart from the finished picture because its first two rows are used a second time there. In
 * the first row, tag 4 is the red one and belongs to `yerba`.
 */
const signInRows = [
  shelf(
    ['rice', 'oil', 'soy', 'jar', 'yerba', 'siphon', 'mate'],
    600,
    [
      [1, '$ 3.189'],
      [4, '$ 5.450', true],
      [6, '$ 9.900'],
    ],
    34,
  ),
  shelf(
    ['wine', 'bread', 'milk', 'tea', 'cup', 'can', 'oil'],
    600,
    [
      [0, '$ 6.980'],
      [2, '$ 1.890'],
      [5, '$ 1.420'],
    ],
    34,
  ),
  shelf(
    ['crate', 'scale', 'egg', 'soap', 'siphon', 'soy'],
    600,
    [
      [0, '$ 2.400'],
      [2, '$ 7.200'],
      [5, '$ 8.900'],
    ],
    34,
  ),
  shelf(
    ['yerba', 'tea', 'mate', 'jar', 'rice', 'wine', 'milk'],
    600,
    [
      [1, '$ 4.350'],
      [4, '$ 2.350'],
      [6, '$ 1.890'],
    ],
    34,
  ),
];

/** All at one scale, to stand beside each other; the tallest is 124 high. */
const singleGoods = Object.fromEntries(
  Object.entries(goods).map(([name, { width, markup }]) => [
    name,
    `<svg class="art goods" viewBox="-2 -124 ${width + 4} 124" aria-hidden="true">${markup}</svg>`,
  ]),
) as Record<GoodsName, string>;

/** Drawings by the name that the pages' markup uses. */
export const drawings = {
  ...singleGoods,
  /** The seal: the character 柏 written with the strokes of the icons. */
  seal: `<svg class="seal" viewBox="0 0 40 40" role="img" aria-label="柏砚 Logo"><path class="seal-ground" d="M7 1H33Q39 1 39 7V33Q39 39 33 39H7Q1 39 1 33V7Q1 1 7 1Z"/><path class="seal-lines" d="M12 7V33M6 14H18M12 15L6.5 23.5M12 15L17.5 22M27 7L25 12M21 12.5H33V32H21ZM21 22H33"/></svg>`,
  emptyShelf,
  brokenShelf,
  register: `<svg class="register" viewBox="0 0 176 132" aria-hidden="true"><g fill="none" stroke="currentColor" stroke-width="2.500" stroke-linejoin="miter"><path class="r-dark" d="M8 96H168V128H8Z"/><path d="M72 112H104"/><path class="r-dark" d="M20 96L34 46H142L156 96Z"/><path class="r-strip" d="M44 6H114V36H44Z"/><path d="M79 36V46"/><path class="r-paper" d="M124 46V18L130 22L136 18L142 22V46Z"/><path d="M42 60H66M38 72H66M34 84H66M80 60H96M80 72H97M80 84H98M110 60H126M111 72H130"/><path class="r-seal" d="M112 78H136V90H114Z"/></g><text x="79" y="29" text-anchor="middle">$ 0,00</text></svg>`,
  /** Four shelves fill a usual window; a taller one shows the first two again below. */
  signInShelves: shelves('sign-in-shelves', 600, 956, 120, 158, [...signInRows, ...signInRows.slice(0, 2)]),
  signInShelf: shelves('sign-in-shelf', 390, 142, 122, 0, [
    shelf(
      ['oil', 'soy', 'jar', 'yerba', 'siphon', 'mate'],
      390,
      [
        [0, '$ 3.189'],
        [3, '$ 5.450', true],
        [5, '$ 9.900'],
      ],
      24,
    ),
  ]),
  startShelf: shelves('start-shelf', 1680, 142, 124, 0, [
    shelf(
      [
        'rice',
        'oil',
        'soy',
        'yerba',
        'mate',
        'siphon',
        'crate',
        'wine',
        'milk',
        'bread',
        'tea',
        'cup',
        'can',
        'scale',
        'egg',
        'soap',
        'jar',
        'oil',
        'rice',
      ],
      1680,
      [],
      32,
    ),
  ]),
} as const;
