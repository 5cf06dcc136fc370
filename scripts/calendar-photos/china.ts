/*
 * Composes pictures as strings of SVG markup for festivals, days of mourning and solar terms, each
 * with the ground that suits it. Pieces used here are built first, around an origin chosen for
 * hanging, standing or turning; the pictures then combine them with the shared shapes and with
 * paths in the picture's own coordinates. What is joined later lies in front, so the order within
 * a drawing is its depth: a moon comes before lanterns, a bowl after what it holds. Everything is
 * worked out once on import, which is why the pieces stand above the record.
 */
import {
  around,
  at,
  bird,
  blossom,
  burst,
  candle,
  chrysanthemum,
  circle,
  ellipse,
  type Photo,
  path,
  several,
  star,
  waves,
  word,
} from './shapes.ts';

/**
 * Centred on the red body, with the cord up to -92 and the longest tassel down to 114. The curved
 * ribs end at x = 38, y = 47, where the outline of a body 72 by 56 in radius runs, so another body
 * size needs other ribs. The gold caps come after both and cover the ends of the middle rib at -56
 * and 56. At scale 1.15 and y = 190 the large lantern reaches from about 84 to 321.
 */
const lantern =
  path('M0 -92V-62') +
  ellipse(0, 0, 72, 56, 'red') +
  path('M-38 -47C-52 -18 -52 18 -38 47M38 -47C52 -18 52 18 38 47M0 -56V56', 'none', 'straw') +
  path('M-28 -64H28V-50H-28ZM-28 50H28V64H-28Z', 'gold') +
  path('M-14 64V104M0 64V114M14 64V104', 'none', 'red', 5);
/**
 * For each of five heights the flatMap gives two places, one on either side of the cord: -80
 * becomes [-15, -80, 1, 24] and [15, -80, 1, -24], ten sticks in all. The opposite turns make each
 * pair a mirror image. `as const` keeps each place a tuple of fixed length, where TypeScript would
 * otherwise see a plain array of numbers. A turned stick reaches about 15 above and below its
 * centre, so the column ends near -95 and 95 and the cord shows beyond it at both ends.
 */
const crackers =
  path('M0 -110V100') +
  several(
    path('M-6 -14H6V14H-6Z', 'red'),
    ...[-80, -40, 0, 40, 80].flatMap(
      (y) =>
        [
          [-15, y, 1, 24],
          [15, y, 1, -24],
        ] as const,
    ),
  );
/**
 * The origin is where stalk and blade meet, so a turn swings the leaf about that point. The path
 * runs up the stalk from 0, 70, then round the blade, with a notch from about -64 down to -40. The
 * two veins are separate strokes: a single straight line encloses nothing, so the gold fill
 * doesn't touch them and they appear in the outline's colour. Liqiu scatters three leaves with one
 * shape, by turns of -18, 26 and 80 and scales from 1.25 down to 0.55.
 */
const ginkgo = path(
  'M0 70C2 40 2 20 0 0C-30 -4 -62 -24 -70 -56C-46 -76 -20 -78 -4 -64L0 -40L6 -64C22 -78 48 -74 70 -54C62 -24 30 -4 0 0M0 0L-36 -46M0 0L36 -46',
  'gold',
);
/**
 * One arm with its fork, repeated six times around the origin. The fill has to be 'none', because
 * SVG fills open paths as if they were closed and each fork would become a triangle. The fork's
 * tips lie about 20 from the centre and 20 degrees to either side of the arm. With 60 degrees
 * between arms, the tips of neighbours are about 7 apart, more than the stroke of 4; wider forks
 * would run together.
 */
const snowflake = around(6, path('M0 0V-22M-7 -19L0 -12L7 -19', 'none', 'night', 4));
/** A hall's roof with its raised eaves; its foot at 0. */
const roof =
  path('M-130 0C-96 -6 -72 -26 -60 -54H60C72 -26 96 -6 130 0Z', 'clay') +
  path('M-70 -54H70V-64H-70Z', 'red') +
  path('M-46 -48L-66 -6M-16 -48L-22 -4M16 -48L22 -4M46 -48L66 -6');
/**
 * The curve's control points at -26 only pull the top upwards: the body itself reaches from -17 to
 * about 17.5, and is 68 wide. The pleats are drawn after it and stay inside that outline. In the
 * Lidong picture the two dumplings at y = 204 are listed last, to lie in front of the others. The
 * bowl follows with its rim at the same 204, so it hides their lower halves and they seem to sit
 * in it.
 */
const dumpling =
  path('M-34 10C-34 -26 34 -26 34 10C16 20 -16 20 -34 10Z', 'paper') +
  path('M-22 -4L-16 4M-8 -10L-6 0M8 -10L6 0M22 -4L16 4');
/**
 * Hangs from the origin, so a place is the point on the branch where the twig begins, at any
 * scale. Leaves are set on the curve itself: halfway, the twig passes x = 1.25, y = 71.25, and a
 * leaf stands at 1, 70. Bending the twig therefore means moving the leaves too. The second leaf is
 * the first with every x negated, and the two lists alternate in height. The lowest leaf ends at
 * 140 + 32 = 172, so at scale 1.05 a twig is about 181 long.
 */
const willow =
  path('M0 0C8 50 -6 90 4 150') +
  several(path('M0 0C14 4 22 16 24 32C10 28 2 16 0 0Z', 'leaf', 'line', 3), [3, 20], [2, 52], [0, 86], [2, 118]) +
  several(path('M0 0C-14 4 -22 16 -24 32C-10 28 -2 16 0 0Z', 'leaf', 'line', 3), [4, 36], [1, 70], [0, 102], [4, 140]);

/** By the name of the file. */
export const chinaPhotos: Readonly<Record<string, Photo>> = {
  'spring-festival': {
    ground: 'festival',
    drawing:
      path('M330 72L438 180L330 288L222 180Z', 'red') +
      path('M330 92L418 180L330 268L242 180Z', 'none', 'straw') +
      word(330, 216, 100, '福', 'straw') +
      at(190, 190, crackers) +
      at(470, 190, crackers),
  },
  'lantern-festival': {
    ground: 'festival',
    drawing: circle(404, 108, 50, 'straw') + at(300, 190, lantern, 1.15) + at(444, 236, lantern, 0.62),
  },
  qingming: {
    ground: 'season',
    drawing:
      path('M176 280C230 200 290 196 350 262C390 214 440 214 486 280Q420 348 330 348T176 280Z', 'moss') +
      path('M240 60C300 44 380 46 470 76', 'none', 'line', 8) +
      several(willow, [276, 54], [330, 50, 0.8], [390, 56, 1.05], [446, 68, 0.7]) +
      at(218, 176, bird, 0.62),
  },
  'dragon-boat': {
    ground: 'festival',
    drawing:
      several(
        circle(0, 0, 15, 'straw') +
          path('M-18 44C-18 12 18 12 18 44Z', 'red') +
          path('M10 26L40 84', 'none', 'clay', 7),
        [290, 158],
        [346, 158],
        [402, 158],
      ) +
      path(
        'M196 196C240 214 420 214 470 186C478 166 474 148 490 132C498 178 490 226 450 248H240C214 244 200 222 196 196Z',
        'gold',
      ) +
      path(
        'M206 206C190 178 186 160 190 140L154 146C142 138 144 124 156 120L188 112C184 102 188 92 198 86C200 96 206 100 214 102C232 112 240 136 232 158C228 174 234 190 244 206Z',
        'leaf',
      ) +
      circle(200, 122, 5, 'paper') +
      path('M214 102L236 90M226 116L250 110M232 136L254 138M156 134H180') +
      path('M250 226H446', 'none', 'red', 6) +
      waves(256),
  },
  qixi: {
    ground: 'festival',
    drawing:
      circle(330, 104, 38, 'straw') +
      path('M190 262C240 160 420 160 470 262', 'none', 'night', 16) +
      several(
        bird,
        [222, 208, 0.5, -26],
        [276, 182, 0.5, -12],
        [334, 172, 0.5],
        [392, 184, 0.5, 14],
        [442, 212, 0.5, 28],
      ) +
      at(188, 286, star, 1.7) +
      at(472, 286, star, 1.7) +
      several(star, [226, 110, 0.5], [438, 116, 0.5], [270, 274, 0.4], [390, 270, 0.4]),
  },
  'mid-autumn': {
    ground: 'festival',
    drawing:
      circle(350, 138, 96, 'straw') +
      path('M240 120C250 104 270 106 276 116C290 108 306 118 302 130H232C230 126 234 120 240 120Z', 'paper') +
      path('M404 176C414 160 434 162 440 172C454 164 470 174 466 186H396C394 182 398 176 404 176Z', 'paper') +
      path('M232 268H428V326H232Z', 'earth') +
      path('M262 326V282H296V326M364 326V282H398V326M314 326V282H346V326', 'straw') +
      at(330, 272, roof, 1.15),
  },
  'double-ninth': {
    ground: 'festival',
    drawing:
      path('M172 270L260 128L316 206L376 96L488 270Q430 346 330 346T172 270Z', 'moss') +
      path('M340 162L376 96L416 158L392 148L376 166L358 150Z', 'paper') +
      several(
        path('M0 0C6 40 0 60 -6 100', 'none', 'leaf', 7) + path('M0 60C20 40 36 42 48 54C34 70 14 72 0 60Z', 'leaf'),
        [260, 230],
        [398, 250],
      ) +
      at(260, 222, chrysanthemum, 1.05) +
      at(398, 248, chrysanthemum, 0.8),
  },
  'national-day': {
    ground: 'festival',
    drawing:
      at(216, 108, burst, 0.8) +
      at(462, 264, burst, 0.65) +
      path('M236 66H248V330H236Z', 'clay') +
      circle(242, 60, 9, 'gold') +
      path(
        'M248 84C300 60 350 108 400 88C424 80 444 82 458 88V222C444 216 424 214 400 222C350 242 300 194 248 218Z',
        'red',
      ) +
      at(292, 128, star, 1.45) +
      several(star, [336, 100, 0.5, 20], [354, 122, 0.5, -10], [354, 150, 0.5, 10], [336, 168, 0.5, -20]),
  },
  remembrance: {
    ground: 'mourning',
    drawing:
      path(
        'M250 300C280 250 300 220 322 176M300 220C330 214 352 226 362 246C336 252 312 244 300 220',
        'leaf',
        'line',
        5,
      ) +
      at(330, 154, chrysanthemum, 1.45) +
      at(434, 306, candle, 0.9),
  },
  'china-september-18': {
    ground: 'mourning',
    // The monument in Shenyang: a calendar of stone, open at that day.
    drawing:
      path('M176 306H484V328H176Z', 'stone') +
      path('M206 96L318 84V306H196Z', 'mist') +
      path('M342 84L454 96L464 306H342Z', 'mist') +
      path('M318 84C326 92 334 92 342 84V306H318Z', 'stone') +
      word(260, 160, 30, '九月') +
      word(260, 242, 76, '18') +
      path('M368 140H436M368 168H438M368 196H440M368 224H420') +
      at(420, 290, chrysanthemum, 0.55),
  },
  'china-july-7': {
    ground: 'mourning',
    drawing:
      circle(412, 98, 36, 'straw') +
      path(
        'M160 214C260 186 400 186 500 214V282H474A34 34 0 0 0 406 282H368A38 38 0 0 0 292 282H254A34 34 0 0 0 186 282H160Z',
        'stone',
      ) +
      path('M160 214C260 186 400 186 500 214', 'none', 'line', 7) +
      several(
        path('M-7 0V-30H7V0Z', 'mist') + path('M-9 -30C-12 -46 -4 -52 2 -50C10 -50 12 -42 9 -30Z', 'stone'),
        [184, 208],
        [232, 200],
        [282, 195],
        [330, 194],
        [378, 195],
        [428, 200],
        [476, 208],
      ) +
      waves(290, 'mist'),
  },
  'china-victory-september-3': {
    ground: 'mourning',
    drawing:
      path('M164 290C220 250 270 268 300 236H390C430 260 460 246 496 272Q440 346 330 346T164 290Z', 'moss') +
      path('M292 248C250 252 226 262 184 290M398 248C430 254 452 258 482 278', 'none', 'clay', 20) +
      path('M292 262V196H398V262Z', 'clay') +
      path('M284 196V172H304V184H322V172H342V184H360V172H380V184H388V172H406V196Z', 'clay') +
      path('M326 262V236C326 218 364 218 364 236V262Z', 'mist') +
      at(306, 122, bird, 1.2) +
      path('M236 106C214 112 200 126 190 144', 'none', 'leaf', 5) +
      several(
        path('M0 0C-12 -4 -20 -14 -20 -24C-6 -22 2 -12 0 0Z', 'leaf', 'line', 3),
        [224, 112],
        [208, 124],
        [196, 138],
      ) +
      path('M214 118C214 130 222 138 232 140C234 128 226 118 214 118Z', 'leaf', 'line', 3),
  },
  'china-nanjing-memorial': {
    ground: 'mourning',
    drawing:
      path('M190 302H470V322H190Z', 'stone') +
      at(252, 302, candle, 0.95) +
      at(330, 302, candle, 1.3) +
      at(408, 302, candle, 0.95) +
      several(
        around(4, ellipse(0, -13, 9, 13, 'plum')) + circle(0, 0, 4, 'gold'),
        [212, 280, 0.8],
        [448, 280, 0.8],
        [292, 290, 0.6],
        [370, 290, 0.6],
      ),
  },
  'solar-term-lichun': {
    ground: 'season',
    drawing:
      path(
        'M190 300C240 250 270 230 330 212C390 192 420 150 440 90M330 212C350 240 390 252 430 250M272 240C262 200 270 170 286 142',
        'none',
        'clay',
        10,
      ) +
      several(
        blossom,
        [286, 138, 1.5],
        [440, 88, 1.5, 20],
        [352, 200, 1.7, 10],
        [432, 250, 1.4],
        [404, 152, 1.2],
        [262, 196, 1.1],
        [222, 270, 1.2, 30],
      ) +
      at(362, 96, bird, 0.62),
  },
  'solar-term-liqiu': {
    ground: 'season',
    drawing: at(284, 156, ginkgo, 1.25, -18) + at(410, 236, ginkgo, 1, 26) + at(250, 290, ginkgo, 0.55, 80),
  },
  'solar-term-hanlu': {
    ground: 'season',
    drawing:
      several(
        path('M-26 -8C-14 -14 -6 -8 0 0C6 -8 14 -14 26 -8', 'none', 'line', 5),
        [330, 70],
        [288, 92, 0.9],
        [372, 92, 0.9],
        [248, 116, 0.8],
        [412, 116, 0.8],
      ) +
      path('M200 320C220 230 290 180 440 176C420 236 330 290 200 320Z', 'leaf') +
      path('M200 320C270 270 340 220 440 176') +
      several(
        path('M0 -26C14 -6 16 0 16 8A16 16 0 0 1 -16 8C-16 0 -14 -6 0 -26Z', 'water'),
        [330, 212, 0.8],
        [276, 268, 0.7],
        [446, 216, 1.3],
        [404, 270, 1],
      ),
  },
  'solar-term-lidong': {
    ground: 'season',
    drawing:
      several(path('M0 0C-14 -16 14 -30 0 -48S14 -76 2 -92', 'none', 'stone', 6), [278, 128], [330, 112], [382, 128]) +
      several(dumpling, [268, 190, 1], [392, 190, 1], [330, 176, 1.1], [300, 204, 1], [362, 204, 1]) +
      path('M196 204H464C464 264 422 304 386 312H274C238 304 196 264 196 204Z', 'water') +
      path('M210 232H450', 'none', 'sky', 8) +
      path('M280 312H380V328H280Z', 'water'),
  },
  'solar-term-dongzhi': {
    ground: 'season',
    drawing:
      path('M266 262A70 70 0 0 1 406 262Z', 'gold') +
      path('M176 262H484Q430 348 330 348T176 262Z', 'paper') +
      path('M226 232H330V312H226Z', 'earth') +
      path('M262 312V264H294V312Z', 'straw') +
      path('M206 240L278 178L350 240Z', 'clay') +
      path(
        'M206 240L278 178L350 240C334 246 330 228 316 232C300 238 292 216 278 220C262 222 256 240 240 234C228 230 220 246 206 240Z',
        'paper',
      ) +
      path('M430 316V236M430 268L404 244M430 258L456 230M430 240L414 216', 'none', 'clay', 7) +
      several(snowflake, [222, 116], [330, 96, 1.2], [426, 136, 0.9], [282, 146, 0.7], [384, 172, 0.6]),
  },
};
