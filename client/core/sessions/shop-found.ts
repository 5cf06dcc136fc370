import { services } from '../services';
import { state } from '../state';

/** A page that has just opened still looks for its shop: what is asked for before is answered for none, or for another. */
export async function shopFound(): Promise<void> {
  await state.overviewRead;
  if (services.currentScopedIdentity().resource_id) return;
  await services.databaseDetection.whenSettled()?.catch(() => {
    // Whoever waits hears the reason with his own question.
  });
}
