/*
 * Reckons the place of the menu from the field, the height of its content and the visible area,
 * without touching the page. Size comes first, then the side, and last the limits that keep it on
 * the screen.
 */
import type { Viewport } from '../../ui/dialogs/help-place';
import type { MenuPlace } from '../pickers/menu-place';

const leastWidth = 270;
const mostHeight = 280;
const margin = 12;
const gap = 4;

/** Under its field and as wide, above it where there is more room, always within what can be seen. */
export function placeStatusMenu(
  anchor: Pick<DOMRect, 'left' | 'top' | 'bottom' | 'width'>,
  contentHeight: number,
  viewport: Viewport,
): MenuPlace {
  const right = viewport.left + viewport.width;
  const bottom = viewport.top + viewport.height;
  // The screen outweighs the least width: a field of 100 on a screen of 250 asks for 270 and gets
  // 226.
  const width = Math.min(Math.max(anchor.width, leastWidth), viewport.width - 2 * margin);
  const height = Math.min(contentHeight, mostHeight, viewport.height - 2 * margin);
  const isTooLow = anchor.bottom + gap + height > bottom - margin;
  // Being too low isn't enough; there must also be more room above. A field from 600 to 644 on a
  // screen of 700 has 600 above and 56 below, so a menu of 200 starts at 600 - 200 - 4 = 396.
  const opensUpward = isTooLow && anchor.top - viewport.top > bottom - anchor.bottom;
  const top = opensUpward ? anchor.top - height - gap : anchor.bottom + gap;
  // The outer Math.max lets the left and upper margins win when not everything fits. On a screen
  // 60 high the height comes to 36 and is raised to 44, with the top at 12.
  return {
    width,
    height: Math.max(44, height),
    left: Math.max(viewport.left + margin, Math.min(anchor.left, right - width - margin)),
    top: Math.max(viewport.top + margin, Math.min(top, bottom - height - margin)),
  };
}
