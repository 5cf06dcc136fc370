/**
 * Turns a release's time and size into text, with one shared word for what can't be read.
 */
const unknown = '未知';

/** In the device's own time zone. */
export function releaseTimeText(releasedAt: string): string {
  const time = new Date(releasedAt);
  if (Number.isNaN(time.getTime())) return unknown;
  return time.toLocaleString('zh-CN', {
    year: 'numeric',
    month: '2-digit',
    day: '2-digit',
    hour: '2-digit',
    minute: '2-digit',
    hourCycle: 'h23',
  });
}

export function packageSizeText(size: unknown): string {
  // Missing becomes 0 and "many" becomes NaN; neither is above 0.
  const bytes = Number(size ?? 0);
  return bytes > 0 ? `${(bytes / 1024 / 1024).toFixed(1)} MB` : unknown;
}
