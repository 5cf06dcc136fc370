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
    texts.push({
      text: item.str.trim(),
      left: Math.min(startX, endX),
      right: Math.max(startX, endX),
      middle: startY - size * 0.35,
      height: size,
    });
  }
  return texts;
}
