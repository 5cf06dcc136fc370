/** A scroll bar that a thumb can hold; phones hide their own while nothing moves. */

const leastThumb = 28;

export interface ScrollRail {
  rail: HTMLElement;
  /**
   * To be called when the rows or the room for them change; scrolling and resizing of the list
   * call it themselves.
   */
  update(): void;
  end(): void;
}

export function scrollRail(list: HTMLElement): ScrollRail {
  const rail = document.createElement('div');
  const thumb = document.createElement('div');
  rail.className = 'editor-menu-rail';
  rail.ariaHidden = 'true';
  rail.append(thumb);
  // The list can outlive its rail, so ending removes the scroll listener and the size observer
  // from it.
  const ended = new AbortController();
  const { signal } = ended;
  let held: { y: number; offset: number } | null = null;

  const hiddenHeight = (): number => list.scrollHeight - list.clientHeight;
  const freeRail = (): number => Math.max(1, rail.clientHeight - thumb.offsetHeight);

  function update(): void {
    rail.hidden = hiddenHeight() <= 1;
    if (rail.hidden) return;
    const height = rail.clientHeight;
    // With a rail and list 200 high and 800 of content the thumb is 50 long. With 2000 it would be
    // 20, so it gets the least length, 28.
    const length = Math.min(height, Math.max(leastThumb, (height * list.clientHeight) / list.scrollHeight));
    thumb.style.height = `${length}px`;
    thumb.style.translate = `0 ${((height - length) * list.scrollTop) / Math.max(1, hiddenHeight())}px`;
  }

  function grasp(event: PointerEvent): void {
    event.preventDefault();
    // A press beside the thumb centres it under the finger. The hold is recorded after that jump,
    // so dragging goes on from the new place.
    if (event.target !== thumb) {
      const y = event.clientY - rail.getBoundingClientRect().top - thumb.offsetHeight / 2;
      list.scrollTop = Math.max(0, Math.min(1, y / freeRail())) * hiddenHeight();
    }
    held = { y: event.clientY, offset: list.scrollTop };
    rail.setPointerCapture(event.pointerId);
  }

  function drag({ clientY }: PointerEvent): void {
    // With 600 pixels hidden and 150 free on the rail, moving 15 scrolls by 60.
    if (held) list.scrollTop = held.offset + ((clientY - held.y) * hiddenHeight()) / freeRail();
  }

  rail.addEventListener('pointerdown', grasp);
  rail.addEventListener('pointermove', drag);
  for (const type of ['pointerup', 'pointercancel', 'lostpointercapture']) {
    rail.addEventListener(type, () => {
      held = null;
    });
  }
  list.addEventListener('scroll', update, { passive: true, signal });
  const sizes = new ResizeObserver(update);
  sizes.observe(list);
  signal.addEventListener('abort', () => sizes.disconnect());
  return { rail, update, end: () => ended.abort() };
}
