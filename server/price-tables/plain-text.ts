/** Tables that are plain text: CSV, and what Excel calls Unicode text. */

export function decodeText(bytes: Buffer): string {
  const [first, second] = bytes;
  if (first === 0xff && second === 0xfe) return new TextDecoder('utf-16le').decode(bytes);
  if (first === 0xfe && second === 0xff) return new TextDecoder('utf-16be').decode(bytes);
  for (const encoding of ['utf-8', ...(isMostlyPairs(bytes) ? ['gb18030'] : [])]) {
    try {
      return new TextDecoder(encoding, { fatal: true }).decode(bytes);
    } catch {
      // Then it is another one.
    }
  }
  return new TextDecoder('windows-1252').decode(bytes);
}

/** Chinese signs take two bytes, which stand together; in Spanish the letter with an accent stands among plain ones. */
function isMostlyPairs(bytes: Buffer): boolean {
  let alone = 0;
  let together = 0;
  for (let at = 0; at < bytes.length; at += 1) {
    if ((bytes[at] ?? 0) < 0x80) continue;
    if ((bytes[at + 1] ?? 0) < 0x80) alone += 1;
    else {
      together += 1;
      at += 1;
    }
  }
  return together > alone;
}

/** Rows of cells. A cell in quotes may hold the mark between cells, line ends and doubled quotes. */
export function readRows(text: string): string[][] {
  const [, named, content = text] = /^sep=(.)\r?\n([\s\S]*)$/.exec(text) ?? [];
  const mark = named ?? cellMark(content);
  const rows: string[][] = [[]];
  for (let at = 0; at < content.length; ) {
    const isQuoted = content[at] === '"';
    const { cell, end } = isQuoted ? quotedCell(content, at) : { cell: '', end: at };
    const rest = content.slice(end, nextMark(content, end, mark));
    rows.at(-1)?.push(cell + rest);
    at = end + rest.length;
    if (content[at] === mark) {
      at += 1;
      if (at === content.length) rows.at(-1)?.push('');
    } else if (at < content.length) {
      at += content.startsWith('\r\n', at) ? 2 : 1;
      if (at < content.length) rows.push([]);
    }
  }
  return rows;
}

function quotedCell(text: string, start: number): { cell: string; end: number } {
  let end = start + 1;
  while (end < text.length) {
    const quote = text.indexOf('"', end);
    if (quote < 0) end = text.length;
    else if (text[quote + 1] === '"') end = quote + 2;
    else return { cell: text.slice(start + 1, quote).replaceAll('""', '"'), end: quote + 1 };
  }
  return { cell: text.slice(start + 1).replaceAll('""', '"'), end };
}

function nextMark(text: string, from: number, mark: string): number {
  for (let at = from; at < text.length; at += 1)
    if (text[at] === mark || text[at] === '\n' || text[at] === '\r') return at;
  return text.length;
}

/** Where the comma is the decimal mark, programs put a semicolon between the cells. */
function cellMark(text: string): string {
  const lines = text
    .slice(0, 20_000)
    .split(/\r\n|\r|\n/)
    .filter((line) => line.trim());
  const isUsual = (mark: string): boolean => lines.filter((line) => line.includes(mark)).length * 2 > lines.length;
  return ['\t', ';'].find(isUsual) ?? ',';
}
