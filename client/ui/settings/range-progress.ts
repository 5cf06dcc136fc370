/** Colours the track of a range up to its thumb. */
export function showRangeProgress(range: HTMLInputElement): void {
  const least = Number(range.min || 0);
  const most = Number(range.max || 100);
  const share = most > least ? ((Number(range.value) - least) / (most - least)) * 100 : 0;
  range.style.setProperty('--range-progress', `${share}%`);
}
