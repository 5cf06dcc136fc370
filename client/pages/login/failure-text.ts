/** What a refused request says to the user: the server's own words, else the status. */
export function authFailureMessage(detail: unknown, status: number): string {
  const texts = Array.isArray(detail) ? [...new Set(detail.slice(0, 5).map(entryText).filter(Boolean))] : [];
  if (texts.length) return texts.join('；');
  return countedText(detail) || entryText(detail) || `请求失败 (${status})，请稍后重试`;
}

function entryText(entry: unknown): string {
  if (typeof entry !== 'object' || entry === null) return '';
  return countedText(Reflect.get(entry, 'message')) || countedText(Reflect.get(entry, 'msg'));
}

function countedText(value: unknown): string {
  return typeof value === 'string' ? value.trim() : '';
}
