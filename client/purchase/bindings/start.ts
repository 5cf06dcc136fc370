/*
 * Connects the controls of the picker and the list with their actions and offers `loadSkuBindings`
 * to the other modules. The markup must be in the page before `startBindings` runs, since elements
 * are looked up once and missing ones are passed over. It should run once, as a second call would
 * add most listeners again.
 */
import { $ } from '../../core/dom';
import { showFailure } from '../../core/requests/show-failure';
import { provide, services } from '../../core/services';
import { loadSkuBindings, turnBindings } from './list';
import { addToSku, searchBindingProducts, updateSelectedProductCount } from './picker';
import { saveSkuBinding } from './saving';

const searchProducts = (): void => void searchBindingProducts().catch(showFailure);
const searchBindings = (): void => void services.loadSkuBindings().catch(showFailure);

function onEnter(id: string, act: () => void): void {
  $(id)?.addEventListener('keydown', (event) => {
    // An Enter that ends the composing of Chinese text, for instance, accepts the word and must
    // not start a search.
    if (event.key !== 'Enter' || event.isComposing) return;
    event.preventDefault();
    act();
  });
}

function onTurn(id: string, step: number): void {
  const turn = () => turnBindings(step);
  $(id)?.addEventListener('click', () => {
    // Without the page feedback, or if its `run` returns nothing, the page is turned directly.
    (window.VarnoPageFeedback?.run($('#skuBindingPage'), turn) ?? turn()).catch(showFailure);
  });
}

/** Which of the shop's products a wholesaler's own article numbers stand for. */
export function startBindings(): void {
  // `turnBindings` and `searchBindings` call it through the services, so it must be provided
  // before they are used.
  provide({ loadSkuBindings });
  $('#skuProductPicker')?.addEventListener('submit', (event) => event.preventDefault());
  $('#bindingProductSearchButton')?.addEventListener('click', searchProducts);
  onEnter('#bindingProductQuery', searchProducts);
  // `change` bubbles from the checkboxes, so rows drawn later need no listener of their own.
  $('#bindingProductResults')?.addEventListener('change', updateSelectedProductCount);
  $('#bindingBulkAddButton')?.addEventListener('click', () => void saveSkuBinding());
  $('#skuBindingSearchButton')?.addEventListener('click', searchBindings);
  onEnter('#skuBindingSearch', searchBindings);
  onTurn('#skuBindingPrev', -1);
  onTurn('#skuBindingNext', 1);
  $('#skuBindingList')?.addEventListener('click', ({ target }) => {
    // The list is redrawn after each load, so one listener stays on its container and finds the
    // button from whatever was clicked inside it.
    const button = target instanceof Element ? target.closest<HTMLElement>('[data-add-binding]') : null;
    if (button?.dataset.addBinding) addToSku(button.dataset.addBinding);
  });
}
