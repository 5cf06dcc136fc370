import { $, setHtml } from '../../core/dom';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { blank } from '../../ui/look/blank';
import { noShop } from '../../ui/look/no-shop';
import { explainNoDatabase } from '../chosen/no-database';

/** While nobody has told which databases there are, the pages wait for one. */
const isWithoutShop = (): boolean =>
  Boolean(state.databaseAccess) && !services.selectedDatabaseResource() && !services.localLegacyConnection();

function explanation() {
  const { shop, label, reason } = explainNoDatabase(state.databaseAccess?.resources);
  // The owner of somebody else's shop hasn't let this device in yet, or has shut it out.
  return shop ? blank('blank', label, reason) : blank('blank', noShop.title, noShop.explanation, noShop.key);
}

/** Stands in place of all pages marked with `data-needs-shop`: they show what only a shop has. */
export function showWhetherWithoutShop(): void {
  const isWithout = isWithoutShop();
  document.documentElement.classList.toggle('without-shop', isWithout);
  if (isWithout) setHtml($('#withoutShop'), explanation());
}
