import { provide } from '../core/services';
import { startLeaving } from './background/leaving';
import { startBackgroundSave } from './background/save';
import { startProductDrafts } from './drafts/start';
import { offlineNewProductScope } from './new-product-scope';
import { startOfflineBar } from './offline-bar/bar';
import { startPhoneBar } from './phone-bar/start';
import { startPhoneQueue } from './phone-queue';

/** What the user has typed reaches the database, or stays with him. */
export function startSaving(): void {
  provide({ offlineNewProductScope });
  startProductDrafts();
  startOfflineBar();
  startBackgroundSave();
  startLeaving();
  startPhoneBar();
  startPhoneQueue();
}
