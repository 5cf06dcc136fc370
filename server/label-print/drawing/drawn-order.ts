/*
 * Turns one order into pictures and a hash of the print-out. Labels are drawn one after another on
 * a shared layout, and each yields either dots or an error text, which goes into the digest in the
 * order of the labels. With one label to a sheet, each drawing is put on its paper at once; with
 * several, the bare labels are kept and laid out on sheets at the end.
 */
import { createHash } from 'node:crypto';
import { setImmediate as turn } from 'node:timers/promises';
import { type Dots, dotsIn } from '../../../client/label-print/drawing/dots';
import { drawLabel } from '../../../client/label-print/drawing/label';
import { uprightPaper } from '../../../client/label-print/drawing/on-paper';
import { plainLayout } from '../../../client/label-print/drawing/plain-layout';
import { problemText } from '../../../client/label-print/drawing/problem-text';
import type { LabelLayout } from '../../../contract/label-layout';
import { openFonts, serverTools } from './canvas';
import { pictureOf } from './dot-picture';
import type { DrawingOrder, DrawnLabels, DrawnSheet } from './draw-labels';
import { type OpenPhoto, ProductPhotos, photoDots } from './photos';
import { printableBand } from './printable-band';
import { productTexts, traitsOf } from './product-texts';
import { sheetOf } from './sheets';

/** A4 in the finest print: an offer for the shop window. */
const mostDots = 36_000_000;

/** Draws everything that will come out of the printer. A label that can't be made says why; the others are there. */
export async function drawnOrder({ profile, labels, store }: DrawingOrder): Promise<DrawnLabels> {
  const paper = uprightPaper(profile.paper);
  const resolution = { dotsPerInch: paper.dpi };
  const layout = profile.design_layout ?? plainLayout(paper, profile.fonts);
  const onPaper = (dots: readonly Dots[]): Dots => sheetOf(dots, paper, layout, resolution);
  openFonts(layout);
  // Paper and copies go in first, so equal dots on other paper or in other numbers give another
  // hash.
  const digest = createHash('sha256').update(JSON.stringify([profile.paper, labels.map(({ copies }) => copies)]));

  const photos = new ProductPhotos(store);
  const drawn: ReturnType<typeof drawOne>[] = [];
  try {
    for (const label of labels) {
      const one = drawOne(label, await photos.open(label));
      drawn.push(one);
      digest.update(one.dots?.bits ?? one.error);
      // Canvases give their memory back only between two turns, and that of a hundred posters is gigabytes.
      await turn();
    }
  } finally {
    // Closed even when opening a photo throws, which ends the whole order and not just one label.
    photos.close();
  }

  return {
    sha256: digest.digest('hex'),
    labels: drawn.map(({ dots, error }) => ({ png: dots && pictureOf(dots, paper.dpi), error })),
    ...(labelsOnSheet(layout) > 1 ? { sheets: drawSheets() } : {}),
  };

  function drawOne(
    { product, region }: DrawingOrder['labels'][0],
    photo: OpenPhoto | null,
  ): { dots: Dots | null; error: string } {
    try {
      const { pen, width, height } = drawLabel(layout, productTexts(product, region), serverTools, {
        resolution,
        mostDots,
        printable: printableBand(profile, layout),
        traits: traitsOf(product, photo !== null),
        ...(photo && { photoFor: (room) => photoDots(photo, room) }),
        // Throwing leaves the drawing at the first problem; the catch below makes its text this
        // label's error.
        onProblem(object, error) {
          throw new Error(problemText(object, error));
        },
      });
      const dots = dotsIn(pen, width, height);
      return { dots: labelsOnSheet(layout) === 1 ? onPaper([dots]) : dots, error: '' };
    } catch (error) {
      return { dots: null, error: error instanceof Error ? error.message : String(error) };
    }
  }

  function drawSheets(): DrawnSheet[] {
    // A failed label adds nothing to this list, so a shorter list means that one is missing and no
    // sheet is made. At full length, an index here is also the label's index in the order.
    const all = drawn.flatMap(({ dots }) => dots ?? []);
    if (all.length < drawn.length) return [];
    return placesOfSheets(labels, labelsOnSheet(layout)).map((places) => ({
      places,
      png: pictureOf(onPaper(places.flatMap((place) => all[place] ?? [])), paper.dpi),
    }));
  }
}

const labelsOnSheet = ({ grid }: LabelLayout): number => grid.rows * grid.columns;

/** Which label comes where: all copies of the first one, then those of the next. */
function placesOfSheets(labels: readonly { copies: number }[], onSheet: number): number[][] {
  // Copies of 2 and 3 give 0, 0, 1, 1, 1. With four places on a sheet that becomes [0, 0, 1, 1]
  // and [1]: the last sheet may be partly filled.
  const places = labels.flatMap(({ copies }, label) => Array.from({ length: copies }, () => label));
  return Array.from({ length: Math.ceil(places.length / onSheet) }, (_, sheet) =>
    places.slice(sheet * onSheet, (sheet + 1) * onSheet),
  );
}
