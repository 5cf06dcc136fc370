const width = 236;
const margin = 8;

export interface MenuPlace {
  left: number;
  top: number;
  maxHeight: number;
}

type Header = Pick<DOMRect, 'left' | 'top' | 'bottom'>;

/** Under its header and within the page, above the phone's keyboard. */
export function placeMenu(header: Header, visibleWidth: number, visibleBottom: number): MenuPlace {
  return {
    left: Math.max(margin, Math.min(header.left, visibleWidth - width - margin)),
    top: header.bottom,
    maxHeight: Math.max(0, visibleBottom - margin - header.bottom),
  };
}

/** Whether the menu would be cut; in the upper half its header has the most room already. */
export function needsRoom({ top, bottom }: Header, visibleBottom: number, menuHeight: number): boolean {
  return visibleBottom - margin - bottom < menuHeight && top > visibleBottom / 2;
}
