/*
 * Composes pictures as strings of SVG markup and collects them in one record, each with its
 * drawing and the ground it belongs on. Small pieces are drawn around their own origin, then
 * moved, scaled and turned into place by the shape functions; larger forms are written straight in
 * the picture's coordinates, mostly balanced around x = 330. Strings are joined from back to
 * front, since later markup covers earlier. All of it is computed on import, so a piece must be
 * declared above whatever uses it. The record accepts any string as a key, so the compiler won't
 * notice a misspelt name.
 */
import { around, at, burst, circle, type Photo, path, several, star, waves } from './shapes.ts';

/** As it shines on the flag. */
const sun = around(16, path('M-5 -20L0 -38L5 -20Z', 'gold', 'gold', 2)) + circle(0, 0, 20, 'gold');
/**
 * Bowl, wine and stem meet at 0, -12, so moving that point means changing all three paths. The
 * wine follows the bowl in the string and therefore lies over it; its surface at -46 is 48 wide,
 * just inside the bowl's sides. The piece is symmetrical about x = 0. That lets the New Year
 * picture lean two of them together with turns of 16 and -16, at x = 286 and 374, each 44 from the
 * middle at 330.
 */
const glass =
  path('M-26 -70H26C28 -30 16 -14 0 -12C-16 -14 -28 -30 -26 -70Z', 'paper') +
  path('M-24 -46H24C22 -26 14 -14 0 -12C-14 -14 -22 -26 -24 -46Z', 'straw') +
  path('M0 -12V44M-22 44H22');
/**
 * One wing, reaching from its root near x = 0 to feather tips at x = 140. The four feather strokes
 * come first because the stone shape then covers their inner ends, which start between x = 86 and
 * 94; in the other order they would lie across the wing. The pale band comes last, on top of the
 * stone. The root has to stay near 0, since the condor makes its other wing by mirroring about
 * that line.
 */
const wing =
  path('M86 -22L132 -46M92 -20L140 -32M94 -16L140 -16M92 -10L132 0', 'none', 'line', 8) +
  path('M0 -6C20 -32 60 -42 106 -32L104 -8C76 0 44 4 14 20Z', 'stone') +
  path('M34 -20C52 -28 70 -30 90 -26', 'none', 'paper', 7);
/**
 * The group with scale(-1 1) turns every x into -x and leaves y alone, so the tip at 140 appears
 * again at -140 and both wings meet in the middle. The body follows, 28 wide at its top, to cover
 * that joint. Then come the collar and the head: the red circle reaches from -28 to -12 and
 * overlaps the pale one, which starts at -21, so the red has to be last. Any change to the wing
 * shows on both sides.
 */
const condor =
  wing +
  `<g transform="scale(-1 1)">${wing}</g>` +
  path('M-14 0C-14 18 -10 28 -18 48H18C10 28 14 18 14 0Z', 'stone') +
  circle(0, -8, 13, 'paper') +
  circle(0, -20, 8, 'red');
/**
 * The foot is at the origin and the tip at -112, so a turn swings the feather about its foot.
 * Carnival uses this for a fan of five, with turns from -42 to 42 and places in pairs around x =
 * 330. The middle one stands at y = 150 with scale 1.2, so its tip comes to 150 - 134.4 = 15.6; a
 * longer feather would soon pass y = 0. The quill ends 20 short of the tip.
 */
const feather = path('M0 0C-20 -40 -18 -90 0 -112C18 -90 20 -40 0 0Z', 'sky') + path('M0 0V-92');
/**
 * Two closed loops in one path, the outer 108 by 40 and the inner 74 by 14. Each arc's radius is
 * half its loop's height, 20 and 7, which makes the ends exact half circles; a new height needs a
 * new radius. The chain in the sovereignty picture sets the links 66 to 68 apart at scale 0.85. A
 * link then reaches 45.9 from its centre, so its end lies 22.1 from its neighbour's centre, within
 * the inner loop's 31.45.
 */
const link = path(
  'M-34 -20H34A20 20 0 0 1 34 20H-34A20 20 0 0 1 -34 -20ZM-30 -7H30A7 7 0 0 1 30 7H-30A7 7 0 0 1 -30 -7Z',
  'stone',
);
/**
 * Stands on y = 0, so a place's y is the floor on which the arch rests, whatever its scale. It is
 * 26 wide and 43 high, with a radius of half the width for a round top. The Cabildo has seven in
 * each of two rows, 39 or 40 apart. In the lower row, at scale 1.15, they are 29.9 wide, which
 * leaves about 9 of wall between them, and their tops at 264.55 stay below the ledge that ends at
 * 256.
 */
const arch = path('M-13 0V-30A13 13 0 0 1 13 -30V0Z', 'clay');
/**
 * The origin is the upper corner at the pole, so the Belgrano picture places the flag at x = 236,
 * the pole's right edge. Each stripe's lower edge is the upper edge of the next, written
 * backwards, and each edge lies 44 below the one before. A change to the wave must therefore be
 * made in all six edges, or gaps appear. The sun is last, to lie over the stripes, at half the
 * width of 208. Its rays reach 38 * 0.55 = 20.9 from its centre, so it is 41.8 high, just less
 * than a stripe.
 */
const flag =
  path('M0 0C50 -22 100 24 150 4C174 -4 194 -2 208 2V46C194 42 174 40 150 48C100 68 50 22 0 44Z', 'sky') +
  path('M0 44C50 22 100 68 150 48C174 40 194 42 208 46V90C194 86 174 84 150 92C100 112 50 66 0 88Z', 'paper') +
  path('M0 88C50 66 100 112 150 92C174 84 194 86 208 90V134C194 130 174 128 150 136C100 156 50 110 0 132Z', 'sky') +
  at(104, 68, sun, 0.55);

/** By the name of the file. */
export const argentinaPhotos: Readonly<Record<string, Photo>> = {
  'argentina-new-year': {
    ground: 'nation',
    drawing:
      at(230, 110, burst, 1) +
      at(430, 110, burst, 1) +
      at(330, 84, burst, 0.6) +
      at(286, 240, glass, 1.45, 16) +
      at(374, 240, glass, 1.45, -16),
  },
  'argentina-christmas-newyear': {
    ground: 'nation',
    drawing:
      path('M290 276H322V322H290Z', 'clay') +
      path('M306 64L366 142H340L390 208H356L412 280H200L256 208H222L272 142H246Z', 'leaf') +
      at(306, 62, star, 1.3) +
      several(circle(0, 0, 9, 'red'), [306, 130], [280, 186], [336, 200], [246, 258], [306, 250], [366, 258]) +
      path('M408 262H484L474 322H418Z', 'red') +
      path('M408 262C396 226 424 208 446 212C468 208 496 226 484 262Z', 'clay') +
      several(circle(0, 0, 4, 'red'), [430, 238], [452, 230], [466, 246]),
  },
  'argentina-carnival': {
    ground: 'nation',
    drawing:
      several(
        feather,
        [258, 172, 1, -42],
        [290, 156, 1.1, -20],
        [330, 150, 1.2],
        [370, 156, 1.1, 20],
        [402, 172, 1, 42],
      ) +
      path(
        'M200 170C250 146 300 160 330 178C360 160 410 146 460 170C470 230 430 268 384 262C356 258 342 232 330 232S304 258 276 262C230 268 190 230 200 170Z',
        'gold',
      ) +
      path(
        'M232 202C252 182 282 186 296 210C276 228 248 226 232 202ZM428 202C408 182 378 186 364 210C384 228 412 226 428 202Z',
        'paper',
      ) +
      several(circle(0, 0, 6, 'red'), [330, 202], [218, 186], [442, 186]) +
      several(circle(0, 0, 5, 'red', 'red'), [210, 296], [270, 312], [396, 304], [460, 286]) +
      several(circle(0, 0, 5, 'sky', 'sky'), [240, 282], [330, 296], [430, 312]),
  },
  'argentina-holy-week': {
    ground: 'mourning',
    drawing:
      path('M176 288C250 238 410 238 484 288Q430 346 330 346T176 288Z', 'moss') +
      path('M318 64H342V122H396V146H342V268H318V146H264V122H318Z', 'clay') +
      several(
        path(
          'M0 0C-10 -50 -50 -86 -96 -94M-18 -44L-52 -40M-36 -64L-66 -58M-58 -80L-84 -72M-14 -36L-20 -70M-30 -58L-40 -88',
          'none',
          'leaf',
          7,
        ),
        [310, 296],
        [300, 306, 0.7, -20],
      ) +
      at(
        660,
        0,
        `<g transform="scale(-1 1)">${several(path('M0 0C-10 -50 -50 -86 -96 -94M-18 -44L-52 -40M-36 -64L-66 -58M-58 -80L-84 -72M-14 -36L-20 -70M-30 -58L-40 -88', 'none', 'leaf', 7), [310, 296], [300, 306, 0.7, -20])}</g>`,
      ),
  },
  'argentina-memory-justice': {
    ground: 'mourning',
    // The white kerchief of the mothers.
    drawing:
      path(
        'M330 70C404 70 436 128 430 186C426 222 400 236 372 246C392 268 420 282 438 310C396 312 352 290 330 258C308 290 264 312 222 310C240 282 268 268 288 246C260 236 234 222 230 186C224 128 256 70 330 70Z',
        'paper',
      ) +
      path(
        'M330 116C374 116 390 150 386 182C382 214 356 234 330 244C304 234 278 214 274 182C270 150 286 116 330 116Z',
        'mist',
      ) +
      path('M330 244V258M352 268L392 296M308 268L268 296M250 120C262 98 282 86 300 82'),
  },
  'argentina-malvinas': {
    ground: 'mourning',
    drawing:
      several(
        path('M-24 0Q-12 -10 0 0T24 0', 'none', 'sky', 5),
        [206, 128],
        [456, 120],
        [330, 90],
        [200, 258],
        [336, 306],
        [466, 268],
        [252, 300],
      ) +
      path(
        'M306 124L284 140L262 136L252 156L228 160L236 180L214 192L230 206L222 226L250 224L258 244L276 234L282 212L300 204L296 184L316 172L310 152L322 138Z',
        'moss',
      ) +
      path(
        'M340 138L362 128L380 140L404 130L424 146L450 148L444 168L462 180L440 190L446 208L420 206L414 224L392 216L396 238L372 252L352 244L356 224L334 216L342 196L324 186L338 168Z',
        'moss',
      ),
  },
  'argentina-labor': {
    ground: 'nation',
    drawing:
      at(
        318,
        196,
        around(10, path('M-15 -74L-11 -102H11L15 -74Z', 'stone')) +
          circle(0, 0, 80, 'stone') +
          circle(0, 0, 34, 'paper'),
      ) +
      at(
        350,
        210,
        path('M-9 -60H9V110H-9Z', 'clay') + path('M-54 -104H34C50 -104 58 -92 60 -78H34V-56H-54Z', 'sky'),
        1.05,
        38,
      ) +
      several(
        path('M0 0C-12 -10 -12 -26 0 -36C12 -26 12 -10 0 0Z', 'gold'),
        [206, 180, 1, -10],
        [188, 206, 1, -50],
        [222, 210, 1, 40],
        [190, 240, 1, -50],
        [224, 244, 1, 40],
      ) +
      path('M206 180C208 220 214 260 226 304'),
  },
  'argentina-may-independence': {
    ground: 'nation',
    // The Cabildo of Buenos Aires.
    drawing:
      path('M184 188H476V316H184Z', 'paper') +
      path('M176 178H484V192H176ZM180 246H480V256H180Z', 'clay') +
      path('M290 178V104H370V178Z', 'paper') +
      path('M282 104H378V94H282Z', 'clay') +
      path('M302 94V66H358V94Z', 'paper') +
      path('M298 66C302 40 358 40 362 66Z', 'sky') +
      path('M330 46V22M330 24H358V38H330', 'sky') +
      circle(330, 138, 18, 'straw') +
      path('M330 138V127M330 138L338 142') +
      several(
        arch,
        ...[212, 251, 291, 330, 369, 409, 448].flatMap(
          (x) =>
            [
              [x, 244, 1],
              [x, 314, 1.15],
            ] as const,
        ),
      ),
  },
  'argentina-independence': {
    ground: 'nation',
    // The house in Tucumán, with its two twisted columns.
    drawing:
      path('M170 170H490V310H170Z', 'paper') +
      path('M160 170L176 144H484L500 170Z', 'clay') +
      path('M256 170V122H404V170Z', 'paper') +
      path('M248 122C280 118 300 92 330 92S380 118 412 122Z', 'paper') +
      path('M292 310V210C292 168 368 168 368 210V310Z', 'sky') +
      path('M330 180V310M304 230H320V290H304ZM340 230H356V290H340Z') +
      several(
        path('M-11 0V-132H11V0Z', 'clay') +
          path('M-11 -14L11 -32M-11 -40L11 -58M-11 -66L11 -84M-11 -92L11 -110') +
          path('M-16 -132H16V-142H-16Z', 'clay'),
        [268, 310],
        [392, 310],
      ) +
      several(path('M-20 0V-68H20V0ZM-7 0V-68M7 0V-68', 'sky'), [212, 282], [448, 282]),
  },
  'argentina-guemes': {
    ground: 'nation',
    // A gaucho of Salta: hat, and red poncho with its dark bands.
    drawing:
      path('M216 318L262 196C280 176 300 170 330 170S380 176 398 196L444 318Z', 'red') +
      path('M246 316L284 180L300 174L276 317ZM414 316L376 180L360 174L384 317Z', 'stone') +
      path('M296 172L330 214L364 172', 'paper') +
      path('M330 214V318') +
      path('M296 128C296 166 312 182 330 182S364 166 364 128Z', 'clay') +
      path('M300 146C306 176 320 184 330 184S354 176 360 146C346 154 340 148 330 148S314 154 300 146Z', 'stone') +
      path(
        'M224 124C260 138 400 138 436 124C420 108 390 104 376 106L366 66C342 56 318 56 294 66L284 106C270 104 240 108 224 124Z',
        'clay',
      ) +
      path('M286 100C310 108 350 108 374 100', 'none', 'red', 8),
  },
  'argentina-belgrano': {
    ground: 'nation',
    drawing: path('M222 62H236V290H222Z', 'clay') + circle(229, 56, 9, 'gold') + at(236, 80, flag, 1.12) + waves(288),
  },
  'argentina-san-martin': {
    ground: 'nation',
    drawing:
      circle(424, 112, 34, 'gold') +
      path('M166 292L248 166L290 214L350 126L418 224L446 196L494 292Q430 348 330 348T166 292Z', 'stone') +
      path(
        'M222 206L248 166L272 194L258 204L246 192L236 212ZM316 176L350 126L386 178L368 172L352 190L336 170Z',
        'paper',
      ) +
      at(278, 96, condor, 0.8, -8) +
      path('M300 338C340 318 300 300 340 284S330 256 350 244', 'none', 'paper', 7),
  },
  'argentina-cultural-diversity': {
    ground: 'nation',
    drawing:
      at(
        238,
        0,
        path('M-58 316C-58 236 -36 212 0 212S58 236 58 316Z', 'red') +
          path('M-48 262L-24 246L0 262L24 246L48 262', 'none', 'gold', 7) +
          circle(0, 170, 36, 'clay') +
          path('M-44 156C-40 116 40 116 44 156Z', 'plum') +
          path('M-34 158V208M34 158V208', 'none', 'line', 7),
      ) +
      at(
        422,
        0,
        path('M-58 316C-58 236 -36 212 0 212S58 236 58 316Z', 'leaf') +
          circle(0, 170, 36, 'earth') +
          path(
            'M-62 154C-30 166 30 166 62 154C46 142 34 144 30 140C26 110 -26 110 -30 140C-34 144 -46 142 -62 154Z',
            'straw',
          ),
      ) +
      at(
        330,
        0,
        path('M-66 332C-66 240 -40 214 0 214S66 240 66 332Z', 'sky') +
          path('M0 214V330M0 236L14 244M0 262L14 270') +
          circle(0, 156, 42, 'straw') +
          path('M-42 156C-46 96 46 96 42 156C24 150 14 138 6 126C-6 142 -24 152 -42 156Z', 'stone'),
      ),
  },
  'argentina-sovereignty': {
    ground: 'nation',
    drawing:
      path('M322 64V196M270 84V196', 'none', 'clay', 7) +
      path('M326 74C372 90 384 140 372 176H326ZM264 92C226 110 216 146 222 176H264Z', 'paper') +
      path('M278 100C304 114 312 146 306 176H278Z', 'paper') +
      path('M198 192H404C396 226 380 244 360 250H234C214 240 202 220 198 192Z', 'clay') +
      waves(248) +
      several(
        link,
        [196, 286, 0.85, 6],
        [264, 294, 0.85, 6],
        [332, 298, 0.85],
        [400, 294, 0.85, -6],
        [466, 286, 0.85, -6],
      ),
  },
  'argentina-tourism': {
    ground: 'nation',
    drawing:
      at(424, 104, sun, 1.35) +
      path('M176 286L262 158L318 226L368 176L484 286Q430 346 330 346T176 286Z', 'moss') +
      path('M234 200L262 158L290 192L274 200L260 186L250 206Z', 'paper') +
      path('M296 206V184H364V206', 'none', 'line', 8) +
      path('M246 206H414V322H246Z', 'clay') +
      path('M276 206V322M384 206V322', 'none', 'line', 6) +
      circle(330, 260, 22, 'sky') +
      path('M318 264L330 246L342 264Z', 'paper'),
  },
  'argentina-patriotic': {
    ground: 'nation',
    // The cockade that everybody wears in May.
    drawing:
      path('M296 196L250 326L286 306L306 334L340 210Z', 'sky') +
      path('M364 196L410 326L374 306L354 334L320 210Z', 'sky') +
      path('M308 200L278 314M352 200L382 314', 'none', 'paper', 12) +
      circle(330, 156, 90, 'sky') +
      circle(330, 156, 60, 'paper') +
      circle(330, 156, 30, 'sky') +
      at(330, 156, around(20, path('M0 -90V-62M0 -58V-32', 'none', 'line', 2))),
  },
};
