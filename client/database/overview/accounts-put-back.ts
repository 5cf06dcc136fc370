import { type Dashboard, databasePaths } from '../../../contract/database';
import { services } from '../../core/services';

let isOpen = false;

/** It comes back with each look at the shop until the owner has pressed the key. */
export async function tellOfPutBackAccounts({ accounts_put_back: message }: Dashboard): Promise<void> {
  // The device's own copy of that look doesn't know what he has read since.
  if (!message || isOpen || window.LumatraOffline?.isOffline) return;
  isOpen = true;
  const isRead = await services.showVarnoHelp({ icon: '!', title: '账号资料已换回备份', message });
  isOpen = false;
  // Else he reads it once more, which does no harm.
  if (isRead) await services.api(databasePaths.accountsPutBack, { method: 'POST' }).catch(() => {});
}
