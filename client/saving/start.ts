import { provide } from '../core/services';
import { startBackgroundSave } from './background-save';
import { renderOfflineProductDraftCard, startOfflineBar } from './draft-sync/offline-bar';
import { startLeaving } from './leaving';
import { startPhoneBar } from './phone-bar/start';

/** What the user has typed reaches the database, or stays with him. */
export function startSaving(): void {
  provide({ renderOfflineProductDraftCard });
  startOfflineBar();
  startBackgroundSave();
  startLeaving();
  startPhoneBar();
}
