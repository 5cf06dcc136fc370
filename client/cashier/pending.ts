import { areaReady } from '../core/later-areas';
import { provide, services } from '../core/services';

async function loadCashiers(): Promise<void> {
  await areaReady('cashiers');
  if (services.loadCashiers !== loadCashiers) await services.loadCashiers();
}

/** Whoever opens the page of the cashiers gets it loaded first. */
export function provideCashierPending(): void {
  provide({ loadCashiers });
}
