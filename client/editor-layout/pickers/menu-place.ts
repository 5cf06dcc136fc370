import type { Viewport } from '../../ui/dialogs/help-place';

/** Where a menu of the phone's editor stands, and how large it is. Lengths in pixels of the page. */

const rowHeight = 44;
const frameHeight = 52;
const searchHeight = 50;
const mostRows = 8;
const margin = 12;
const gap = 4;

interface MenuContents {
  rows: number;
  /** Room that the widest row and the title need. */
  rowWidth: number;
  titleWidth: number;
  hasSearch: boolean;
}

export interface MenuPlace {
  left: number;
  top: number;
  width: number;
  height: number;
}

type Anchor = Pick<DOMRect, 'top' | 'bottom' | 'right'>;

/** Under its field, or above it where there is more room; its right edge is the field's. */
export function placeMenu(contents: MenuContents, anchor: Anchor, viewport: Viewport): MenuPlace {
  const { rows, rowWidth, titleWidth, hasSearch } = contents;
  const right = viewport.left + viewport.width;
  const bottom = viewport.top + viewport.height;
  const wantedWidth = Math.max(140, titleWidth, rowWidth, hasSearch ? 210 : 0);
  const width = Math.ceil(Math.min(wantedWidth, Math.max(1, viewport.width - 2 * margin)));
  const wanted = Math.min(mostRows, Math.max(1, rows)) * rowHeight + frameHeight + (hasSearch ? searchHeight : 0);
  const above = Math.max(0, anchor.top - viewport.top - margin);
  const below = Math.max(0, bottom - anchor.bottom - margin);
  const opensUpward = below < wanted && above > below;
  const room = Math.max(1, opensUpward ? above : below);
  const height = Math.min(wanted, room, Math.max(1, viewport.height - 2 * margin));
  const top = opensUpward ? anchor.top - height - gap : anchor.bottom + gap;
  return {
    width,
    height,
    left: Math.max(viewport.left + margin, Math.min(anchor.right - width, right - width - margin)),
    top: Math.max(viewport.top + margin, Math.min(top, bottom - height - margin)),
  };
}
