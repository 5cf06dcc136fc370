import { databaseChangeEvent } from '../core/host/change-stream';
import { panelOf } from '../core/navigation/settings-pages';
import { showFailure } from '../core/requests/show-failure';
import { services } from '../core/services';
import { state } from '../core/state';
import { presentShop } from './present-shop';

function readAgain(): Promise<void> | undefined {
  const { purchaseTarget: target } = state;
  return target ? services.loadVisiblePanel(panelOf(target), target) : undefined;
}

/** When another shop is chosen, perhaps in another window, the open page would go on showing what the former one pays. */
export function followChosenShop(): void {
  let shop = presentShop();
  document.addEventListener(databaseChangeEvent, () => {
    const before = shop;
    shop = presentShop() || before;
    if (before && shop !== before) readAgain()?.catch(showFailure);
  });
}
