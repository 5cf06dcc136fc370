/*
 * Turns a product that is being saved, together with the preparation read for it earlier, into the
 * dots and data of one label. drawLabel runs the caller's check before any work, takes a single
 * moment from timeOf and awaits the page's renderer. That moment goes into the drawing as shop
 * time and into printed_at as UTC, so both come from the same instant.
 */
import type { LabelDots, LabelPaper } from '../../../contract/label-print';
import type { Id, Instant } from '../../../contract/values';
import type { FieldTexts } from '../drawing/field-texts';
import type { ImmediateSave } from '../services';
import type { LocalPreparation } from './prepared';

/** As the phone's app takes it. */
export interface PrintedLabel extends LabelDots {
  save_request_id: Id;
  profile_id: Id;
  barcode: string;
  gid: number;
  printed_at: Instant;
  dpi: number;
  fields: FieldTexts;
  paper: Pick<LabelPaper, 'width_mm' | 'height_mm'>;
}

const texts = {
  noDrawing: '打印没有加载成功，请刷新页面后重试。',
  noTime: '没有读到电脑的时间，价签没有打印。请到打印里补打。',
};

const hoursBehind = 3;

/** The shop's clock, not the phone's. */
function timeOf({ context, at }: LocalPreparation): Date {
  // With server_now at 13:15:00Z, at 5000 and performance.now() at 65000, sixty seconds have
  // passed and the result is 13:16:00Z. An unreadable server_now makes the sum NaN, which the next
  // check catches.
  const time = new Date(Date.parse(context.server_now) + performance.now() - at);
  if (Number.isNaN(time.getTime())) throw new Error(texts.noTime);
  return time;
}

/** "2026-03-07T10:15:00-03:00". */
function shopTime(time: Date): string {
  // toISOString writes UTC, so the hours come off first: 13:15:00Z becomes 10:15:00, and the slice
  // drops the milliseconds and the Z.
  const shifted = new Date(time.getTime() - hoursBehind * 3_600_000);
  return `${shifted.toISOString().slice(0, 'YYYY-MM-DDTHH:MM:SS'.length)}-03:00`;
}

/** The label of the product as it is being saved. `check` fails once it isn't wanted any more. */
export async function drawLabel(
  { saveRequestId, barcode, body, trace }: ImmediateSave,
  preparation: LocalPreparation,
  check: () => void,
): Promise<PrintedLabel> {
  check();
  const { context, profile, template, printable } = preparation;
  const { VarnoImmediateLabel: drawing } = window;
  if (!drawing) throw new Error(texts.noDrawing);
  const time = timeOf(preparation);
  const product = structuredClone(body);
  const raster = await drawing.render(template, context, product, shopTime(time), printable, {
    includeInkBounds: false,
  });
  trace?.('print-raster-ready');
  const { width, height, dpi, white_bits_base64, fields } = raster;
  return {
    ...{ save_request_id: saveRequestId, profile_id: profile.id, barcode, gid: Number(context.product.gid) },
    ...{ printed_at: time.toISOString(), width, height, dpi, white_bits_base64, fields },
    paper: { width_mm: template.width, height_mm: template.height },
  };
}
