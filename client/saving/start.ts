import { startBackgroundSave } from './background-save';
import { startLeaving } from './leaving';

/** What the user has typed reaches the database, or stays with him. */
export function startSaving(): void {
  startBackgroundSave();
  startLeaving();
}
