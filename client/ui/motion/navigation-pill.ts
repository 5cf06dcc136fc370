/** One bar of tabs and the pill behind its open one. */
export interface NavigationGroup {
  nav: HTMLElement;
  pill: HTMLElement;
  current: HTMLButtonElement | null;
  /** x, y, width and height of the pill's place, as text. */
  geometry: string;
  buttons: HTMLButtonElement[];
}

function activeButton({ nav, buttons }: NavigationGroup): HTMLButtonElement | undefined {
  if (nav.hidden || !nav.getClientRects().length) return undefined;
  return buttons.find((button) => button.classList.contains('active') && button.offsetWidth > 0);
}

/**
 * Puts the pill behind the open tab. Answers the side that the user moved to: 1 towards the end of the bar, -1 towards
 * its start, 0 when nobody moved.
 */
export function placePill(group: NavigationGroup, isMove: boolean): 1 | -1 | 0 {
  const { pill, current, buttons } = group;
  const target = activeButton(group);
  if (!target) {
    pill.hidden = true;
    return 0;
  }
  const { offsetLeft: x, offsetTop: y, offsetWidth: width, offsetHeight: height } = target;
  const geometry = [x, y, width, height].join('/');
  if (!pill.hidden && current === target && group.geometry === geometry) return 0;
  pill.hidden = false;
  Object.assign(pill.style, {
    width: `${width}px`,
    height: `${height}px`,
    borderRadius: getComputedStyle(target).borderRadius,
    transform: `translate(${x}px, ${y}px) scale(1, 1)`,
  });
  group.current = target;
  group.geometry = geometry;
  if (!isMove || !current || current === target) return 0;
  return buttons.indexOf(target) >= buttons.indexOf(current) ? 1 : -1;
}
