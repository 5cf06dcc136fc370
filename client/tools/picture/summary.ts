/*
 * Works out what stands below the table and puts it on the last page, in two steps. The first
 * wraps the texts and settles the height, which the layout needs before it can tell how far down a
 * table may reach. The second places the same lines once the table's end is known. Both count
 * lines in the same way, so a change to one has to be made in the other too.
 */
import { type Letters, lineHeightOf, type PagePlan, paper } from './paper';
import { wrapped } from './text-lines';

const totalLabel = '总金额';
const totalSize = 64;
const totalGap = 28;
/** From the sum to the words below it. */
const totalHeight = 96;

/** What stands below the table: the sum in figures and in words, when it was, and how it was rounded. */
export interface Summary {
  readonly total: string;
  readonly time: string;
  readonly words: readonly string[];
  readonly rounding: readonly string[];
  readonly fontSize: number;
  readonly height: number;
}

export function summaryOf(
  { total, chineseTotal, rounding }: { total: string; chineseTotal?: string; rounding?: string },
  time: string,
  fontSize: number,
  letters: Letters,
): Summary {
  const widthOf = (text: string): number => letters.width(text, fontSize);
  // The words stand to the right of the time, so they get what it leaves of the line. The room is
  // kept narrow for their further lines too.
  const besideTime = paper.contentWidth - widthOf(time) - paper.textGap;
  const words = chineseTotal ? wrapped(chineseTotal, besideTime, widthOf) : [];
  const roundingLines = rounding ? wrapped(rounding, paper.contentWidth, widthOf) : [];
  // The time needs a line even where there are no words. At size 32 a line is 48 high: two lines
  // of words and one of rounding make 96 + 3 * 48 = 240.
  const height = totalHeight + (Math.max(1, words.length) + roundingLines.length) * lineHeightOf(fontSize);
  // The table's limit on every page is lowered by this height, so a summary without bounds would
  // leave no room for rows.
  if (height > paper.height / 2) throw new Error('汇总内容太长，无法生成图片');
  // An empty total is shown as zero.
  return { total: total || '0', time, words, rounding: roundingLines, fontSize, height };
}

export function placeSummary(page: PagePlan, top: number, summary: Summary, letters: Letters): void {
  const { total, time, words, rounding, fontSize: size } = summary;
  placeTotal(page, top, total, letters);
  const lineTop = (line: number): number => top + totalHeight + line * lineHeightOf(size);
  const onTheRight = { x: paper.right, size, align: 'right', stands: 'below' } as const;
  // The rounding begins below the last line of words, or below the time where there are none.
  const roundingLine = Math.max(1, words.length);
  page.texts.push(
    { text: time, x: paper.margin, y: lineTop(0), size, ink: 'text', align: 'left', stands: 'below' },
    ...words.map((text, line) => ({ ...onTheRight, text, y: lineTop(line), ink: 'strong' as const })),
    ...rounding.map((text, line) => ({ ...onTheRight, text, y: lineTop(roundingLine + line), ink: 'text' as const })),
  );
}

/** As large as it can be on one line. */
function placeTotal(page: PagePlan, y: number, total: string, letters: Letters): void {
  const textsWidth = letters.width(totalLabel, totalSize) + letters.width(total, totalSize);
  const room = paper.contentWidth - totalGap;
  // Texts that are 2200 wide together at size 64, with room for 1100, get size 32. Rounding down
  // keeps them inside the room, and the size doesn't fall below 1.
  const size = textsWidth > room ? Math.max(1, Math.floor((totalSize * room) / textsWidth)) : totalSize;
  // Measured again at the size that was chosen, so that the gap between label and sum stays the
  // same when both shrink.
  const labelEnd = paper.right - letters.width(total, size) - totalGap;
  page.texts.push(
    { text: total, x: paper.right, y, size, ink: 'sum', align: 'right', stands: 'below' },
    { text: totalLabel, x: labelEnd, y, size, ink: 'accent', align: 'right', stands: 'below' },
  );
}
