/*
 * Publishes the detail cards on window for the rest of the page and binds their listeners.
 * Drawing, settings, people and stock changes are done by the imported modules; the few functions
 * here join them where one call needs several steps in order, or turn markup into plain strings.
 */
import type { SalesDetailLine, SalesDetails } from '../../../contract/sales';
import { $ } from '../../core/dom';
import { salesDetailFields, salesDetailValue } from '../detail-fields/fields';
import { detailExtras, normalizeDetailExtras } from '../detail-fields/kept';
import { openDetailSettings, saveDetailSettings, startDetailSettings } from '../detail-fields/settings';
import { stockChangeCard } from '../details-loading/stock-card';
import { clearStockChanges, isStockShown, loadStockChanges, selectDetailKind } from '../details-loading/stock-changes';
import type { SalesDetailExtras } from '../services';
import { detailCard } from './card';
import { redrawCards, refreshProducts, renderDetailCards, showDetailMessage } from './list';
import { enterDetails, offerPeople, setDetailPeople, startPeople } from './people';
import { startQuickRanges } from './quick-ranges';
import { shown } from './shown';
import { startWayBack } from './way-back';

function cardMarkup(
  line: SalesDetailLine,
  extras: SalesDetailExtras = normalizeDetailExtras(),
  isReceipt = false,
  index = 0,
): string {
  // Until the register names have been read, the code stands in for the name.
  const register = shown.registers.get(line.register) ?? line.register;
  return detailCard(line, extras, { isReceipt, index, register }).text;
}

/**
 * offerPeople returns at once if the people were already asked for under the present guard, so it
 * can be called with each list; after a failed answer this is what asks again. It isn't awaited,
 * and nameRegisters adds the names later.
 */
function render(details: SalesDetails | null = null, isReceipt = false): boolean {
  if (details) void offerPeople();
  return renderDetailCards(details, isReceipt);
}

/**
 * The order matters: search methods and cards are read from the settings just saved. The cards are
 * redrawn with the products known so far, then refreshProducts asks for those that a newly ticked
 * field needs.
 */
function save(): boolean {
  saveDetailSettings();
  window.VarnoDetailSearch?.render(detailExtras().searchMethods);
  redrawCards();
  refreshProducts();
  return true;
}

/** The sold lines as cards. Binds what the page shows of it; runs once, when the markup is there. */
export function startDetailCards(): void {
  window.VarnoSalesDetailCards = {
    fields: salesDetailFields,
    normalize: normalizeDetailExtras,
    prefs: detailExtras,
    value: salesDetailValue,
    card: cardMarkup,
    render,
    message: showDetailMessage,
    settings: openDetailSettings,
    save,
    enter: enterDetails,
    setPeople: setDetailPeople,
    inventoryMode: isStockShown,
    selectDetailKind,
    loadInventory: loadStockChanges,
    clearInventory: clearStockChanges,
    inventoryCard: (change) => stockChangeCard(change).text,
  };
  window.VarnoDetailSearch?.render(detailExtras().searchMethods);
  startWayBack();
  startPeople();
  startQuickRanges();
  startDetailSettings();
  // The user may have come here before the cards.
  if ($('#salesDetails')?.classList.contains('active')) enterDetails();
}
