import { provide } from '../core/services';
import { startLeaving } from './background/leaving';
import { startBackgroundSave } from './background/save';
import { startProductDrafts } from './drafts/start';
import { offlineNewProductScope } from './new-product-scope';
import { startOfflineBar } from './offline-bar/bar';
import { startPhoneBar } from './phone-bar/start';
import { startPhoneQueue } from './phone-queue';

/**
 * What the user has typed reaches the database, or stays with him.
 *
 * - `background/` A save goes on after its editor was closed, and what failed comes back into it
 * - `phone-bar/` The phone's keys: save, save with a label, save and scan the next one
 * - `entry/` Where a save enters the phone's queue, and what follows once the database has it
 * - `queue/` Saves wait on the phone until the database has them: once each, through battery and night
 * - `executor/` Sending one of them, step by step
 * - `pending-saves/` What hasn't arrived yet, and what can the user do about it?
 * - `pending-saves-review/` What the user wanted to save, beside what the database has by now
 * - `staged/` A product changed without the database: only what the user changed is kept, and sent later
 * - `drafts/` Changes that the phone's app keeps by itself, such as a save whose answer got lost
 * - `draft-sync/` Sending those changes; who wins when the database was changed too?
 * - `new-products/` A new product while there is no database
 * - `new-product-fields/` Is it complete enough for the database to take it later?
 * - `new-product-journal/` It is kept here, created once, and then gets its photo and label
 * - `new-product-sync/` The list of those new products, and sending them
 * - `offline-bar/` The database is away: since when, and how old are these prices?
 */
export function startSaving(): void {
  provide({ offlineNewProductScope });
  startProductDrafts();
  startOfflineBar();
  startBackgroundSave();
  startLeaving();
  startPhoneBar();
  startPhoneQueue();
}
