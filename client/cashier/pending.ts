import { provideLater } from '../core/later-areas';

export function provideCashierPending(): void {
  provideLater('cashiers', 'loadCashiers');
}
