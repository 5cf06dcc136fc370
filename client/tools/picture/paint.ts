/*
 * Measures letters for the layout and paints laid out pages to JPEG files, both with the canvas
 * brush that the caller hands in. The measures and the painted texts take their font from the same
 * function, so a width that the layout counted on is the width that gets painted. Painting resizes
 * the canvas and changes its font, so measuring has to be finished before the first page is
 * painted.
 */
import type { CalculatorExportPage } from '../services';
import { type Ink, type Letters, type PagePlan, paper } from './paper';

/** The picture leaves the product, so it carries its own colours. */
const inks: Readonly<Record<Ink, string>> = { text: '#3a302a', strong: '#222', accent: '#b84c58', sum: '#9c263d' };
const grid = '#c9b69c';
const ground = '#fffdf9';
const quality = 0.94;

/** The page's own letters. */
function boldFont(): (size: number) => string {
  const family = getComputedStyle(document.body).fontFamily || 'sans-serif';
  return (size) => `700 ${size}px ${family}`;
}

export function lettersOf(brush: CanvasRenderingContext2D): Letters {
  const fontOf = boldFont();
  let brushSize = 0;
  const take = (size: number): void => {
    // Setting a font is skipped while the size stays the same, which holds only as long as nothing
    // else touches the brush between two measures.
    if (size !== brushSize) brush.font = fontOf(size);
    brushSize = size;
  };
  return {
    width(text, size) {
      take(size);
      return brush.measureText(text).width;
    },
    // Of the font, not of each text: the figures of a row stand on one line
    reach(size) {
      take(size);
      const { fontBoundingBoxAscent: above, fontBoundingBoxDescent: below } = brush.measureText('0');
      // A browser without these measures, or with zero for them, gets shares of the size: 25.6
      // above and 6.4 below at size 32.
      return { above: above || 0.8 * size, below: below || 0.2 * size };
    },
  };
}

export async function paintPage(brush: CanvasRenderingContext2D, page: PagePlan): Promise<CalculatorExportPage> {
  const { canvas } = brush;
  const fontOf = boldFont();
  // A new width or height clears the canvas and resets the brush, so both come before any colour
  // or font is set.
  canvas.width = paper.width;
  canvas.height = page.height;
  brush.fillStyle = ground;
  // JPEG has no transparency: without this ground the empty places would come out black.
  brush.fillRect(0, 0, canvas.width, canvas.height);
  brush.strokeStyle = grid;
  brush.lineWidth = 2;
  for (const { left, top, width, height } of page.boxes) brush.strokeRect(left, top, width, height);
  for (const { text, x, y, size, ink, align, stands } of page.texts) {
    brush.font = fontOf(size);
    brush.fillStyle = inks[ink];
    brush.textAlign = align;
    brush.textBaseline = stands === 'on' ? 'alphabetic' : 'top';
    brush.fillText(text, x, y);
  }
  return { blob: await jpegOf(canvas), width: canvas.width, height: canvas.height };
}

async function jpegOf(canvas: HTMLCanvasElement): Promise<Blob> {
  const type = 'image/jpeg';
  const file = await new Promise<Blob | null>((done) => canvas.toBlob(done, type, quality));
  // A browser that can't write the wanted type gives a PNG instead, and null when it makes no file
  // at all.
  if (file?.type !== type) throw new Error('JPEG 图片没有生成，请重试');
  return file;
}
