import type { Viewport } from './dialogs/help-place';

/** What the phone's keyboard leaves of the page. */
export function shownViewport(): Viewport {
  const { offsetLeft: left = 0, offsetTop: top = 0, width = innerWidth, height = innerHeight } = visualViewport ?? {};
  return { left, top, width, height };
}
