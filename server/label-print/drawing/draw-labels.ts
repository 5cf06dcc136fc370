import type { DetailedProduct } from '../../../contract/editor';
import type { LabelRegion, PrinterProfile } from '../../../contract/label-print';
import type { Hash, Id } from '../../../contract/values';
import { invalidInput } from '../../requests/errors';
import type { DotPicture } from './dot-picture';
import { DrawingThreads, type DrawingUse } from './drawing-threads';

export interface DrawingOrder {
  profile: Pick<PrinterProfile, 'paper' | 'fonts' | 'design_layout'> & Partial<Pick<PrinterProfile, 'target_kind'>>;
  /** `region`: whose rule the unit price follows; `photo`: the revision of the product's photo. */
  labels: { product: DetailedProduct; copies: number; region?: LabelRegion | null; photo?: Id | null }[];
  /** The file of the store's database, where the layout shows photos. */
  store?: string;
}

export interface DrawnLabel {
  /** Null when it can't be made. */
  png: DotPicture | null;
  /** Why not, for the user; empty when it can. */
  error: string;
}

export interface DrawnSheet {
  /** For each place on the paper, from left to right and from top to bottom, which of the ordered labels is there. */
  places: number[];
  png: DotPicture;
}

export interface DrawnLabels {
  /** Of all that comes out of the printer: paper, dots and numbers of copies. */
  sha256: Hash;
  /** One for each that was ordered, in the same order. */
  labels: DrawnLabel[];
  /** Only of paper that holds several labels; each of them comes out once. Empty when one of the labels can't be made. */
  sheets?: DrawnSheet[];
}

/** Their pictures have to reach a page, and its user to look at them. */
const mostSheets = 100;
/** Of all that is drawn at once: a hundred sheets in the finest print, and what a phone can take in one answer. */
const mostDots = { WINDOWS_QUEUE: 3.6e9, ANDROID_BLUETOOTH: 5e8 };
/** What was previewed is drawn again for the job, mostly within the minute. */
const mostKept = 3;

const threads = new DrawingThreads();
const kept = new Map<string, Promise<DrawnLabels>>();

/**
 * Draws in a thread of its own, for each person one order after the other. The same order gives the same dots, at once when it
 * was drawn a moment ago. Refuses what can't be drawn at all, such as a label that is larger than its paper.
 */
export function drawLabels(asker: Id, order: DrawingOrder, use: DrawingUse = 'preview'): Promise<DrawnLabels> {
  refuseTooMuchPaper(order);
  const key = JSON.stringify(order);
  const drawing = kept.get(key) ?? threads.draw(asker, order, use);
  kept.delete(key);
  kept.set(key, drawing);
  for (const oldest of [...kept.keys()].slice(0, -mostKept)) kept.delete(oldest);
  drawing.catch(() => kept.delete(key));
  return drawing;
}

/** For a label that is soon wanted at once: it would else wait half a second for a thread and its fonts. */
export const prepareDrawing = (asker: Id, order: DrawingOrder): void => threads.keepReady(asker, order);

function refuseTooMuchPaper({ profile, labels }: DrawingOrder): void {
  const { design_layout: layout, paper, target_kind = 'WINDOWS_QUEUE' } = profile;
  const onSheet = layout ? layout.grid.rows * layout.grid.columns : 1;
  const copies = labels.reduce((sum, label) => sum + label.copies, 0);
  const [drawn, called] = onSheet > 1 ? [Math.ceil(copies / onSheet), '张纸'] : [labels.length, '件商品'];
  const dots = (paper.width_mm * paper.height_mm * paper.dpi ** 2) / 25.4 ** 2;
  const most = Math.min(onSheet > 1 ? mostSheets : labels.length, Math.floor(mostDots[target_kind] / dots));
  if (drawn > most) throw invalidInput(`一次最多打印 ${most} ${called}，请减少份数或分批打印。`);
}
