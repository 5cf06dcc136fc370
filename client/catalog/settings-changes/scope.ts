import { presentPlace, resourceOf } from '../../core/sessions/product-place';

/**
 * Whose categories and units are shown: the database and the account, empty without a database. Another way there puts
 * an end to nothing: what is saved names the version that it was made for.
 */
export function settingsScope(): string {
  const place = presentPlace();
  return resourceOf(place) && place;
}
