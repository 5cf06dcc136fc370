import { services } from '../../core/services';
import { state } from '../../core/state';
import { isActiveResource } from '../chosen/mode';
import { awaitsOwner } from '../chosen/no-database';
import { readDatabaseAccess } from './load';
import { reconnectDatabase } from './reload';

/** Whoever has no database yet, or was shut out for a while, goes on by himself as soon as an owner lets him in. */
export async function followOwnersAnswer(): Promise<void> {
  const resources = state.databaseAccess?.resources ?? [];
  if (resources.some(isActiveResource) || !resources.some(awaitsOwner)) return;
  const version = services.databaseDetection.version();
  const access = await readDatabaseAccess();
  if (services.databaseDetection.version() !== version || !access.resources.some(isActiveResource)) return;
  services.notice('店主已允许这台设备使用商品数据库');
  await reconnectDatabase('grant-updated');
}
