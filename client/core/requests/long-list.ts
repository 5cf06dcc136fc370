import { isRecord } from '../json-record';
import { nextTurn } from '../next-turn';

/** So much text is read without holding up the page. */
const pieceLength = 100_000;

/**
 * Reads a list of records, by itself or as a field of a record. Tens of thousands of products are taken over piece by
 * piece as they arrive, so that the page goes on answering its user.
 */
export async function readList(reply: Response): Promise<unknown> {
  const reader = reply.body?.getReader();
  if (!reader) return reply.json();
  const decoder = new TextDecoder();
  const records: unknown[] = [];
  let text = '';
  /** What stands before the first record. */
  let opening: string | undefined;
  for (let part = await reader.read(); !part.done; part = await reader.read()) {
    text += decoder.decode(part.value, { stream: true });
    if (text.length < pieceLength) continue;
    opening ??= openingOf(text);
    const end = opening ? text.lastIndexOf('},{"') + 1 : 0;
    const whole = end > 0 ? wholeRecords(`[${text.slice(opening.length, end)}]`) : null;
    if (!whole) continue;
    records.push(...whole);
    text = opening + text.slice(end + 1);
    await nextTurn();
  }
  const rest: unknown = JSON.parse(text + decoder.decode());
  if (Array.isArray(rest)) return records.concat(rest);
  const [, field = ''] = /"(\w+)":\[$/.exec(opening ?? '') ?? [];
  return isRecord(rest) && Array.isArray(rest[field]) ? { ...rest, [field]: records.concat(rest[field]) } : rest;
}

/** Empty unless a list of records begins in the reply itself or in one of its own fields. */
function openingOf(text: string): string {
  const opening = text.slice(0, text.indexOf('[{"') + 1);
  const closing = opening.startsWith('{') ? ']}' : ']';
  return opening && wholeRecords(`[${opening}${closing}]`) ? opening : '';
}

/** Null when what looked like the end of a record stands within one. */
function wholeRecords(text: string): unknown[] | null {
  try {
    const records: unknown = JSON.parse(text);
    return Array.isArray(records) ? records : null;
  } catch {
    return null;
  }
}
