/*
 * Runs a task while its element is marked busy, and turns away a second run for the same element
 * until the first has ended or failed.
 */
import type { PageFeedback } from '../services';

const busy = new WeakSet<Element>();

/**
 * Two frames: the first callback still runs before the mark is painted, the second after it.
 */
const painted = (): Promise<void> =>
  new Promise((resolve) => requestAnimationFrame(() => requestAnimationFrame(() => resolve())));

async function run<Result>(element: Element | null, task: () => Promise<Result>): Promise<Result | undefined> {
  if (!element) return task();
  if (busy.has(element)) return undefined;
  busy.add(element);
  element.classList.add('page-feedback-loading');
  element.setAttribute('aria-busy', 'true');
  try {
    // The mark is seen before the work begins; a hidden page paints nothing.
    if (document.visibilityState === 'visible') await painted();
    // Without this await the mark would go as soon as the task had started.
    return await task();
  } finally {
    busy.delete(element);
    element.classList.remove('page-feedback-loading');
    element.removeAttribute('aria-busy');
  }
}

export const pageFeedback: PageFeedback = { run };
