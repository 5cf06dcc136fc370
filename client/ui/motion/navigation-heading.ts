const headingsLookedAt = 12;
const controls = 'button, input, textarea, select, video, canvas, [contenteditable]';

/** The first heading that the user sees of the area; one with controls in it stays where the finger expects them. */
export function headingToSlide(): HTMLElement | null {
  const area = document.querySelector('#main .tab-panel.active');
  const headings = [...(area?.querySelectorAll('h2') ?? [])].slice(0, headingsLookedAt);
  return headings.find((heading) => !heading.querySelector(controls) && isInView(heading)) ?? null;
}

function isInView(heading: Element): boolean {
  const { width, height, left, top, bottom } = heading.getBoundingClientRect();
  return width > 0 && height > 0 && left < 100 && top < innerHeight && bottom > 0;
}

/** Slides it in from the side that the user moved to. */
export function slideHeading(heading: HTMLElement, direction: number, running: Map<Element, Animation>): void {
  if (typeof heading.animate !== 'function') return;
  running.get(heading)?.cancel();
  const animation = heading.animate(
    [
      { opacity: 0.35, transform: `translateX(${10 * direction}px)` },
      { opacity: 1, transform: 'none' },
    ],
    { duration: 180, easing: 'cubic-bezier(.2,.8,.2,1)' },
  );
  running.set(heading, animation);
  animation.addEventListener('finish', () => {
    if (running.get(heading) !== animation) return;
    running.delete(heading);
    animation.cancel();
  });
}
