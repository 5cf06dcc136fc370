import type { LabelDots } from '../../contract/label-print';
import { readRecord, writeBesidePhone } from '../records';
import { type Ink, inkOf } from './ink';
import type { PrintedLabel } from './label-printer';

/** What has come out of all label printers since the page was opened. */
export const labels: PrintedLabel[] = [];

const name = 'printed-labels';
type LabelCounts = Record<string, Record<string, number>>;

/**
 * How often each label came out, by what it was printed for and by a hash of its dots; "cut off" stands for those that the
 * printer didn't finish. It outlives a reload: whoever counts anew removes `stand-in:printed-labels` from the storage.
 */
export const labelCounts = (): LabelCounts => readRecord(name, {});

export function keepLabel(label: Omit<PrintedLabel, 'picture'>): void {
  labels.push({
    ...label,
    // Most are only counted.
    get picture() {
      return pictureOf(inkOf(label));
    },
  });
  const counts = labelCounts();
  const hash = label.isCutOff ? 'cut off' : hashOf(label);
  const { [hash]: before = 0, ...others } = counts[label.source] ?? {};
  writeBesidePhone(name, { ...counts, [label.source]: { ...others, [hash]: before + 1 } });
}

/** Enough to tell labels apart (FNV-1a); the browser's own hashes come too late. */
function hashOf({ width, white_bits_base64: bits }: LabelDots): string {
  let hash = 0x811c9dc5 ^ width;
  for (let at = 0; at < bits.length; at += 1) hash = Math.imul(hash ^ bits.charCodeAt(at), 0x01000193);
  return (hash >>> 0).toString(16).padStart(8, '0');
}

function pictureOf({ width, height, dots }: Ink): string {
  const canvas = document.createElement('canvas');
  Object.assign(canvas, { width, height });
  const pen = canvas.getContext('2d');
  if (!pen) throw new Error('浏览器不能画出标签');
  const picture = pen.createImageData(width, height);
  const colours = new Uint32Array(picture.data.buffer);
  dots.forEach((isBlack, place) => {
    colours[place] = isBlack ? 0xff000000 : 0xffffffff;
  });
  pen.putImageData(picture, 0, 0);
  return canvas.toDataURL('image/png').replace(/^[^,]*,/, '');
}
