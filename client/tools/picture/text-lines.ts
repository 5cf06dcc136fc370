type WidthOf = (text: string) => number;

/** Chinese has no spaces to break at, so each letter may begin a line. */
export function wrapped(text: string, room: number, widthOf: WidthOf): string[] {
  return text.split(/\r\n|\r|\n/).flatMap((paragraph) => {
    const lines = [''];
    for (const letter of paragraph) {
      const line = lines.at(-1) ?? '';
      if (line && widthOf(line + letter) > room) lines.push(letter);
      else lines[lines.length - 1] = line + letter;
    }
    return lines;
  });
}

/** On one line: what is too long ends in "...". */
export function shortened(text: string, room: number, widthOf: WidthOf): string {
  const line = text.replace(/\r\n|\r|\n/g, ' ');
  if (widthOf(line) <= room) return line;
  const letters = [...line];
  const shortenedTo = (length: number): string => `${letters.slice(0, length).join('')}...`;
  let fitting = 0;
  let tooLong = letters.length;
  while (tooLong - fitting > 1) {
    const middle = (fitting + tooLong) >> 1;
    if (widthOf(shortenedTo(middle)) <= room) fitting = middle;
    else tooLong = middle;
  }
  return shortenedTo(fitting);
}
