const smallest = 8;

/** Figures that are wider than their box get smaller. All are measured before any changes, so that the page is laid out once. */
export function fitWidths(root: ParentNode | null, selector: string): void {
  const elements = [...(root?.querySelectorAll<HTMLElement>(selector) ?? [])];
  for (const { style } of elements) style.removeProperty('font-size');
  const sizes = elements.map((element) => {
    const { clientWidth: box, scrollWidth: content } = element;
    if (box === 0 || content <= box) return null;
    const size = Number.parseFloat(getComputedStyle(element).fontSize);
    return Math.max(smallest, (size * box) / content - 0.2);
  });
  for (const [index, size] of sizes.entries()) {
    if (size !== null) elements[index]?.style.setProperty('font-size', `${size}px`);
  }
}

const followed = new WeakSet<Element>();

/** Calls `fit` in the frame after the element has become wider or narrower; binds once. */
export function followWidth(element: Element | null, fit: () => void): void {
  if (!element || followed.has(element)) return;
  followed.add(element);
  let width = element.getBoundingClientRect().width;
  let frame = 0;
  new ResizeObserver(([entry]) => {
    const present = entry?.contentRect.width ?? width;
    if (Math.abs(present - width) < 0.5) return;
    width = present;
    cancelAnimationFrame(frame);
    frame = requestAnimationFrame(fit);
  }).observe(element);
}
