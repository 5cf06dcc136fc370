import type { Span } from './rules';

/** Where things are while the phone's keyboard covers a part of the page. */

/** What the keyboard leaves of the screen. */
export function shownScreen(): Span {
  const top = visualViewport?.offsetTop ?? 0;
  return { top, bottom: top + (visualViewport?.height ?? innerHeight) };
}

/** The editor's heading and its keys stay where they are while the form scrolls under them. */
export function betweenBars(form: Element): Partial<Span> {
  const head = form.querySelector('.pos-editor-head')?.getBoundingClientRect();
  const keys = form.querySelector('.pos-editor-actions')?.getBoundingClientRect();
  return { ...(head?.height && { top: head.bottom }), ...(keys?.height && { bottom: keys.top }) };
}

/** Without a way back above the start. */
export function scrollPosEditorStep(scroller: Element, distance: number, behavior: ScrollBehavior = 'instant'): void {
  if (Math.abs(distance) <= 1) return;
  scroller.scrollTo({ top: Math.max(0, scroller.scrollTop + distance), left: scroller.scrollLeft, behavior });
}

/** Hears the user take the scrolling over. */
export function whenUserScrolls(dialog: HTMLElement, signal: AbortSignal, tookOver: () => void): void {
  for (const type of ['pointerdown', 'touchstart', 'wheel']) {
    dialog.addEventListener(type, tookOver, { capture: true, passive: true, signal });
  }
}
