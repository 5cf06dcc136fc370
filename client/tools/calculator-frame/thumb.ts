/** How far a scroller can go, and how large its thumb is and how far that can go. */
export interface ThumbMeasures {
  range: number;
  size: number;
  travel: number;
}

export function thumbMeasures(track: number, visible: number, content: number, least: number): ThumbMeasures {
  const size = Math.min(track, Math.max(least, (track * visible) / Math.max(1, content)));
  return { range: Math.max(0, content - visible), size, travel: Math.max(0, track - size) };
}

/** The scroll position that belongs to a place of the thumb. */
export function positionAt(offset: number, { range, travel }: ThumbMeasures): number {
  return travel === 0 ? 0 : Math.min(range, Math.max(0, (offset / travel) * range));
}
