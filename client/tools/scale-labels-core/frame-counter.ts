import type { ScaleDetection } from './detections';

/** Counts the copies of each label, and believes only what two pictures running have shown: one may be blurred. */
export class FrameCounter {
  private previous: ReadonlyMap<string, number> = new Map();

  /** How many copies of each code there are for certain. */
  observe(found: readonly ScaleDetection[]): Record<string, number> {
    const counts = new Map<string, number>();
    for (const { barcode } of found) counts.set(barcode, (counts.get(barcode) ?? 0) + 1);
    const certain = [...counts].filter(([code, count]) => (this.previous.get(code) ?? 0) >= count);
    this.previous = counts;
    return Object.fromEntries(certain);
  }

  reset(): void {
    this.previous = new Map();
  }
}
