import type { CalculatorExport } from '../../core/host/bridges';
import type { CalculatorExportPage } from '../services';
import { pictureForPhone } from './handing-over';
import { newOperationId } from './names';

type Outcome = Parameters<CalculatorExport['complete']>[0];

/** Pictures of other areas that the phone is saving, by the id of the try. */
const waiting = new Map<string, (outcome: Outcome) => void>();

/** Answers whether it is there now: the phone may ask its user, who can say no. */
export async function savePictureToGallery(picture: CalculatorExportPage, fileName: string): Promise<boolean> {
  const phone = window.VarnoAndroid;
  if (!phone) throw new Error('只有手机 App 能把图片保存到相册');
  const content = await pictureForPhone(phone, picture);
  const id = newOperationId();
  const outcome = await new Promise<Outcome>((done) => {
    waiting.set(id, done);
    phone.saveCalculatorJpegToGallery?.(content, fileName, id, Date.now());
  });
  if (outcome.status === 'error') throw new Error(outcome.error || '图片没有保存，请重试');
  return outcome.status === 'saved';
}

/** Answers whether the outcome was that of such a picture. */
export function completeSinglePicture(outcome: Outcome): boolean {
  const done = waiting.get(outcome.id);
  waiting.delete(outcome.id);
  done?.(outcome);
  return done !== undefined;
}
