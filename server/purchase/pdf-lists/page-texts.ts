import type { getDocumentProxy } from 'unpdf';

type Page = Awaited<ReturnType<Awaited<ReturnType<typeof getDocumentProxy>>['getPage']>>;

/** Some words that stand together on a page. Measures are points, from the page's upper left corner. */
export interface PageText {
  text: string;
  left: number;
  right: number;
  /** Half-way up its capitals: the same for all that stands in one line, however large. */
  middle: number;
  height: number;
}

export const centreOf = ({ left, right }: Pick<PageText, 'left' | 'right'>): number => (left + right) / 2;

/** Fonts whose letters are all equally wide have wide spaces, too. */
const widestSpace = 0.62;

/** A word that follows another one in the same line is the same text. */
function add(texts: PageText[], next: PageText): void {
  const last = texts.at(-1);
  const gap = last ? next.left - last.right : Number.NaN;
  const isOneText =
    last && Math.abs(last.middle - next.middle) < 0.1 * next.height && gap > 0 && gap < widestSpace * next.height;
  if (isOneText) texts.splice(-1, 1, { ...last, text: `${last.text} ${next.text}`, right: next.right });
  else texts.push(next);
}

/** In the order in which they were drawn. */
export async function textsOf(page: Page): Promise<PageText[]> {
  const { items } = await page.getTextContent();
  const view = page.getViewport({ scale: 1 });
  const texts: PageText[] = [];
  for (const item of items) {
    if (!('str' in item) || item.str.trim() === '') continue;
    const [a = 0, b = 0, , , x = 0, y = 0] = item.transform as number[];
    const size = Math.hypot(a, b) || 1;
    // Pages that are turned for printing have their texts turned the other way.
    const [startX = 0, startY = 0] = view.convertToViewportPoint(x, y);
    const [endX = 0] = view.convertToViewportPoint(x + (a / size) * item.width, y + (b / size) * item.width);
    add(texts, {
      text: item.str.trim(),
      left: Math.min(startX, endX),
      right: Math.max(startX, endX),
      middle: startY - size * 0.35,
      height: size,
    });
  }
  return texts;
}
