import { nextTurn } from '../next-turn';

/** So much text is read without holding up the page. */
const pieceLength = 100_000;

/**
 * Reads a list of records. Tens of thousands of products are taken over piece by piece as they arrive, so that the page
 * goes on answering its user.
 */
export async function readList(reply: Response): Promise<unknown> {
  const reader = reply.body?.getReader();
  if (!reader) return reply.json();
  const decoder = new TextDecoder();
  const records: unknown[] = [];
  let text = '';
  for (let part = await reader.read(); !part.done; part = await reader.read()) {
    text += decoder.decode(part.value, { stream: true });
    const end = text.length < pieceLength ? 0 : text.lastIndexOf('},{"') + 1;
    const whole = end > 0 ? wholeRecords(`${text.slice(0, end)}]`) : null;
    if (!whole) continue;
    records.push(...whole);
    text = `[${text.slice(end + 1)}`;
    await nextTurn();
  }
  const rest: unknown = JSON.parse(text + decoder.decode());
  return Array.isArray(rest) ? records.concat(rest) : rest;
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
