import { fitFilterLabels } from './fitted-labels';
import { refreshFilterKeys } from './keys';

/** What can be chosen is another by now. */
export function followSelects(): void {
  refreshFilterKeys();
  fitFilterLabels();
}
