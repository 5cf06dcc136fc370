import { provide } from '../core/services';
import { startLeaving } from './background/leaving';
import { startBackgroundSave } from './background/save';
import { renderOfflineProductDraftCard, startOfflineBar } from './draft-sync/offline-bar';
import { startPhoneBar } from './phone-bar/start';

/** What the user has typed reaches the database, or stays with him. */
export function startSaving(): void {
  provide({ renderOfflineProductDraftCard });
  startOfflineBar();
  startBackgroundSave();
  startLeaving();
  startPhoneBar();
}
