import type { AndroidBridge } from '../client/core/host/bridges';
import { readRecord, writeBesidePhone } from './records';

interface GalleryPicture {
  fileName: string;
  /** What the gallery sorts by. */
  time: number;
  /** JPEG as base64. */
  picture: string;
}

/** What the phone has put into its gallery since the page was opened. */
export const gallery: GalleryPicture[] = [];

/**
 * What becomes of the next pictures, one after the other: with
 * `localStorage['stand-in:gallery-answers'] = '["saved","cancelled"]'` somebody cancels the second one. "silent" never
 * answers. Without an entry they are saved.
 */
const answersName = 'gallery-answers';
type Answer = 'saved' | 'cancelled' | 'error' | 'silent';

const answerMs = 300;
let waiting: { id: string; timer: number } | undefined;

function nextAnswer(): Answer {
  const [answer = 'saved', ...later] = readRecord<Answer[]>(answersName, []);
  writeBesidePhone(answersName, later);
  return answer;
}

export const savingToGallery = {
  saveCalculatorJpegToGallery(picture, fileName, id, time) {
    const status = nextAnswer();
    if (status === 'silent') return;
    const timer = window.setTimeout(() => {
      if (status === 'saved') gallery.push({ fileName, time, picture });
      const error = status === 'error' ? '没有保存图片的权限，请在系统设置里允许' : '';
      window.VarnoCalculatorExport?.complete({ id, status, error });
    }, answerMs);
    waiting = { id, timer };
  },
  cancelCalculatorJpeg(id) {
    if (waiting?.id === id) clearTimeout(waiting.timer);
  },
} satisfies AndroidBridge;
