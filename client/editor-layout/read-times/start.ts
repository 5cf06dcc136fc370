import { createTracker } from '../read-times-trace/tracker';
import { createTripleTap } from '../read-times-trace/triple-tap';
import { render } from './readable';
import { watchReadTimingPanels } from './readable-watch';
import { drawTextPanel, heading, removeTextPanel } from './text-panel';

/** How long products take to open, and where the time goes: three taps on the heading of the details show it. */
export function start(): void {
  let isThirdTap = createTripleTap();
  // On the heading itself: a phone gives a tap to the nearest thing that takes one.
  heading()?.addEventListener('click', () => {
    if (isThirdTap()) drawTextPanel();
  });
  window.VarnoProductReadTiming = createTracker(() => {
    isThirdTap = createTripleTap();
    removeTextPanel();
  });
  window.VarnoReadableProductTiming = { render };
  watchReadTimingPanels();
}
