/** Equal shares of a width, but for columns that need more than theirs: those get what they need. */
export function shareWidth(width: number, needed: readonly number[]): number[] {
  const open = new Set(needed.keys());
  let rest = width;
  for (;;) {
    const share = rest / open.size;
    const tooWide = [...open].filter((column) => (needed[column] ?? 0) > share);
    if (!tooWide.length) return needed.map((least, column) => (open.has(column) ? share : least));
    for (const column of tooWide) {
      open.delete(column);
      rest -= needed[column] ?? 0;
    }
  }
}
