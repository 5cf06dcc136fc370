import { createTracker } from '../read-times-trace/tracker';
import { createTripleTap } from '../read-times-trace/triple-tap';
import { render } from './readable';
import { watchReadTimingPanels } from './readable-watch';
import { drawTextPanel, isHeading, removeTextPanel } from './text-panel';

/** How long products take to open, and where the time goes: three taps on the heading of the details show it. */
export function start(): void {
  let isThirdTap = createTripleTap();
  document.addEventListener('click', ({ target }) => {
    if (isHeading(target) && isThirdTap()) drawTextPanel();
  });
  window.VarnoProductReadTiming = createTracker(() => {
    isThirdTap = createTripleTap();
    removeTextPanel();
  });
  window.VarnoReadableProductTiming = { render };
  watchReadTimingPanels();
}
