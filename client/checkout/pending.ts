import { areaReady } from '../core/later-areas';
import { shownPanelId } from '../core/navigation/shown-area';

/** A quick line shows nothing of it. */
const quickMs = 300;
/** A notice goes after ten seconds; a lost answer may take longer. */
const sayAgainMs = 9000;
const openingText = '正在打开收银…';

/** Whoever opens the till gets it loaded first. */
export function publishCheckoutPending(): void {
  let opening: Promise<boolean> | null = null;
  const standIn = {
    /** Who presses again while it is on its way has it opened once. */
    open(): Promise<boolean> {
      opening ??= openLoaded().finally(() => {
        opening = null;
      });
      return opening;
    },
    close: () => true,
  };
  async function openLoaded(): Promise<boolean> {
    const shown = shownPanelId();
    await tillReady();
    const till = window.OutageCheckout;
    // Who has gone on to another page meanwhile isn't taken from there.
    return till !== standIn && till !== undefined && shownPanelId() === shown && till.open();
  }
  window.OutageCheckout = standIn;
}

async function tillReady(): Promise<void> {
  const say = (): void => void window.VarnoSaveResultNotices?.showResult(openingText, 'pending');
  const soon = setTimeout(say, quickMs);
  const again = setInterval(say, sayAgainMs);
  try {
    // Whoever stands at the till is part of it.
    await Promise.all([areaReady('cashiers'), areaReady('checkout')]);
  } finally {
    clearTimeout(soon);
    clearInterval(again);
    window.VarnoSaveResultNotices?.dismiss(openingText);
  }
}
