import { services } from '../../core/services';
import { state } from '../../core/state';

/** Whether new products can be sent now, and the way there when they can't. */

interface LocalNewProductConnection {
  ready: boolean;
  /** The connection itself is missing: another try may bring it back. */
  reconnect: boolean;
  message: string;
}

const liveModes: readonly unknown[] = ['lan', 'remote', 'local'];

export function localNewProductSyncConnection(): LocalNewProductConnection {
  const isLive = !services.usingChosenDatabaseBackup() && liveModes.includes(state.databaseConnection?.mode);
  if (!isLive) return { ready: false, reconnect: true, message: '还没有连上商品数据库，商品先留在这台设备上。' };
  if (!services.canCreateProductInSelectedDatabase()) {
    return { ready: false, reconnect: false, message: '这个账号不能在现在的商品数据库里新建商品，请联系店主开通。' };
  }
  return { ready: true, reconnect: false, message: '商品数据库已连接，可以同步。' };
}

/** Rejects with the reason when there is no way to the database; `isForced` tries anew although there is one. */
export async function ensureLocalNewProductConnection(isForced = false): Promise<void> {
  if (isForced || localNewProductSyncConnection().reconnect) {
    const isBack = await services.retryCurrentDatabaseBackup();
    if (!isBack) {
      // The list says it, and a notice would lie over its keys.
      services.hideNotice();
      throw new Error('还是连不上商品数据库，请检查网络和门店电脑；商品仍保留。');
    }
  }
  const { ready, message } = localNewProductSyncConnection();
  if (!ready) throw new Error(message);
}
