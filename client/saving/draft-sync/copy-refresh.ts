import { services } from '../../core/services';
import { state } from '../../core/state';
import { say, sayMeanwhile } from './card';

/** What was sent belongs into the phone's copy too. `done` says what has been done until then. */
export async function refreshPhoneCopy(done: string): Promise<void> {
  sayMeanwhile(`${done}，正在更新手机备份…`);
  await state.productBackupPromise?.catch(() => {
    // The next run is ours.
  });
  const run = await services.runAndroidProductBackup().catch(() => undefined);
  if (run?.complete) say(`${done}，手机备份也更新了。`);
  else say(`${done}。手机备份还没有更新，需要时请点“立即备份”。`);
}
