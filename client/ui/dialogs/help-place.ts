/** The part of the page that can be seen, above a phone's keyboard. */
export interface Viewport {
  left: number;
  top: number;
  width: number;
  height: number;
}

export interface HelpPlace {
  width: number;
  height: number;
  rightAligned: boolean;
}

type Anchor = Pick<DOMRect, 'left' | 'right' | 'top' | 'bottom'>;

const gap = 8;
const margin = 12;

/** Below its question mark, above it where there is no room, in the middle of a narrow window. */
export function placeHelp(
  card: HelpPlace,
  anchor: Anchor,
  viewport: Viewport,
  narrow: boolean,
): { left: number; top: number } {
  const right = viewport.left + viewport.width;
  const bottom = viewport.top + viewport.height;
  let left = card.rightAligned ? anchor.right - card.width : anchor.left;
  let top = anchor.bottom + gap;
  if (narrow) {
    left = viewport.left + (viewport.width - card.width) / 2;
    top = viewport.top + (viewport.height - card.height) / 2;
  } else if (top + card.height >= bottom - margin) top = anchor.top - gap - card.height;
  return {
    left: Math.max(viewport.left + margin, Math.min(left, right - card.width - margin)),
    top: Math.max(viewport.top + margin, Math.min(top, bottom - card.height - margin)),
  };
}
