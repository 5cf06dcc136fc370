/**
 * A shop may have more activities than a page draws in an instant: the list is drawn as far as the user has come, and goes
 * on shortly before its end.
 */

export const rowsAtOnce = 30;

let grow = (): void => {};

const end = new IntersectionObserver(
  (entries) => {
    if (entries.some(({ isIntersecting }) => isIntersecting)) grow();
  },
  { root: document, rootMargin: '1200px' },
);

/** `more` draws on, and answers whether something is left. */
export function growFrom(mark: Element | null, more: () => boolean): void {
  end.disconnect();
  if (!mark) return;
  grow = () => {
    end.disconnect();
    // Watched anew it is told again where it is, in case one step wasn't enough.
    if (more()) end.observe(mark);
    else mark.remove();
  };
  end.observe(mark);
}
