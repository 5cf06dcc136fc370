import { services } from '../../core/services';
import { state } from '../../core/state';

/** Why categories and units can only be looked at here; empty when they can be changed. The shop refuses it too. */
export function readOnlyReason(): string {
  if (services.databaseBackupReadOnly()) return '正在使用本机备份，只能查看。重新连接商品数据库后可以修改。';
  const resource = services.selectedDatabaseResource(state.databaseAccess);
  const permissions = resource?.effective_permissions ?? resource?.permissions ?? [];
  if (resource?.is_owner || permissions.includes('edit_product')) return '';
  return '您只能查看商品设置。需要修改，请联系店主开通“编辑商品”。';
}

export const mayChangeCatalogue = (): boolean => readOnlyReason() === '';
