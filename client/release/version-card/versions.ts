/** "v1.10.2" as its numbers; pieces that are none are left out. */
function parseComparableVersion(text: string | undefined): number[] {
  // "1.x.3" becomes 1 and 3. An empty text becomes a single 0, because Number('') is 0, whereas
  // "none" leaves an empty list.
  return (text ?? '').replace(/^v/i, '').split('.').map(Number).filter(Number.isFinite);
}

/** False when one of them says nothing. */
export function isNewerClientVersion(candidate: string | undefined, current: string | undefined): boolean {
  const theirs = parseComparableVersion(candidate);
  const ours = parseComparableVersion(current);
  if (!theirs.length || !ours.length) return false;
  for (let place = 0; place < Math.max(theirs.length, ours.length); place += 1) {
    // Missing places count as 0, so "1.2" equals "1.2.0", and 1.10 beats 1.9 because numbers are
    // compared, not text.
    const difference = (theirs[place] ?? 0) - (ours[place] ?? 0);
    if (difference !== 0) return difference > 0;
  }
  return false;
}

const kilobyte = 1024;
const megabyte = kilobyte * kilobyte;
const withOneDecimal = (value: number): string => value.toFixed(1);

export function formatClientPackageSize(bytes: unknown): string {
  const size = Number(bytes);
  // Number turns null into 0, so null ends here along with undefined, negative sizes and text.
  if (!Number.isFinite(size) || size <= 0) return '大小未知';
  if (size < kilobyte) return `${size} B`;
  if (size < megabyte) return `${withOneDecimal(size / kilobyte)} KB`;
  return `${withOneDecimal(size / megabyte)} MB`;
}
