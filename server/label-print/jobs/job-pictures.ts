import type { LabelPrintJob } from '../../../contract/label-print';
import { conflict, refusalFor } from '../../requests/errors';
import type { PrintedPicture } from '../printing/paper-pdf';
import { type JobPlace, readPaper } from './job-records';
import { drawOrder } from './orders';

/** In the order in which they come out: sheets once each, labels as often as was ordered. Never other ones than were previewed. */
export async function jobPictures(
  place: JobPlace,
  { id, profile }: Pick<LabelPrintJob, 'id' | 'profile'>,
): Promise<PrintedPicture[]> {
  const { sha256, labels } = readPaper(place.db, id);
  const { drawn } = await drawOrder(place, profile, labels, 'print');
  if (drawn.sha256 !== sha256) throw conflict('程序更新后价签样子有变化，没有打印。请补打并核对预览。');
  if (drawn.sheets) return drawn.sheets.map(({ png }) => ({ png, copies: 1 }));
  return drawn.labels.flatMap(({ png }, index) => (png ? [{ png, copies: labels[index]?.copies ?? 1 }] : []));
}

/** For the user, when they couldn't be made or sent. */
export function whyNotPrinted(error: unknown): string {
  const refusal = refusalFor(error);
  if (!refusal) console.error('Printing labels:', error);
  return refusal?.message ?? '门店电脑处理价签时出错，没有打印。请补打。';
}
