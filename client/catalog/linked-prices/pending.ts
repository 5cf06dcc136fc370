import { areaReady } from '../../core/later-areas';
import { editorForm } from '../../core/navigation/product-editor';

/** The first product that is opened may be saved at once, and its code decides what is asked then. */
export function loadLinkedPricesWithProduct(): void {
  const load = (): void => {
    areaReady('linked-prices').catch(() => {});
  };
  editorForm()?.addEventListener('posproductloaded', load, { once: true });
}
