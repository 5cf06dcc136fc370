import { fillUpperRooms } from '../workbench-state/upper-rooms';
import { stopRecovery, stopRecoveryOf } from './recovery';

export function startPhoneConnection(): void {
  fillUpperRooms({ stopRecovery });
  window.addEventListener('storage', ({ key }) => stopRecoveryOf(key));
}
