import { $ } from '../../core/dom';
import { areaReady } from '../../core/later-areas';
import { isPanelShown } from '../../core/navigation/shown-area';
import { showFailure } from '../../core/requests/show-failure';
import { untilConnected } from '../../core/sessions/finding-shop';
import { setWorking } from '../../ui/working-button';

/** The inquiry's key for changing many products; a press that comes before the area or the connection waits for them. */
export function provideBatchChangesPending(): void {
  const key = $<HTMLButtonElement>('#batchRetailEditMode');
  key?.addEventListener('click', async () => {
    if (window.VarnoBatchPriceWorkspace?.isActive()) {
      window.VarnoBatchPriceWorkspace.close();
      return;
    }
    // A second press would close what the first one opens.
    setWorking(key, true);
    try {
      await Promise.all([areaReady('batch-changes'), untilConnected()]);
      if (isPanelShown('priceSearch')) window.VarnoBatchPriceWorkspace?.open();
    } catch (error) {
      showFailure(error);
    } finally {
      setWorking(key, false);
    }
  });
}
