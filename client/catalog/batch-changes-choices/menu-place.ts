import type { Viewport } from '../../ui/dialogs/help-place';

/** Where a menu of the edit dialog stands, in pixels of the page. Its height follows from its rows, up to a limit. */

const margin = 12;
const gap = 4;
const leastWidth = 230;
const enoughBelow = 175;
const [leastHeight, mostHeight] = [120, 310];

type Anchor = Pick<DOMRect, 'left' | 'top' | 'bottom' | 'width'>;

export interface MenuPlace {
  left: number;
  width: number;
  maxHeight: number;
  /** The edge next to the field; the menu grows away from it. */
  edge: { side: 'top' | 'bottom'; at: number };
}

/** Under its field, or above it where there is more room. */
export function placeMenu(anchor: Anchor, viewport: Viewport): MenuPlace {
  const width = Math.min(Math.max(anchor.width, leastWidth), viewport.width - 2 * margin);
  const right = viewport.left + viewport.width;
  const left = Math.max(viewport.left + margin, Math.min(anchor.left, right - margin - width));
  const above = anchor.top - viewport.top;
  const below = viewport.top + viewport.height - anchor.bottom - margin;
  const opensBelow = below >= enoughBelow || below >= above;
  const room = opensBelow ? below : above - margin;
  return {
    left,
    width,
    maxHeight: Math.max(leastHeight, Math.min(room, mostHeight)),
    edge: opensBelow ? { side: 'top', at: anchor.bottom + gap } : { side: 'bottom', at: anchor.top - gap },
  };
}
