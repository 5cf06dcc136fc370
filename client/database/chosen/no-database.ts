import type { AccessStatus, DatabaseResource } from '../../../contract/database';

/** Why an account has no database to work with, and what to do about it. */
interface NoDatabase {
  label: string;
  reason: string;
  /** The shop whose owner hasn't let this device in yet, or has shut it out. */
  shop?: DatabaseResource;
}

const newCode = '再次使用时，请向店主要新的授权码。';
const waiting = { label: '正在等待店主批准', reason: '店主批准后，这台设备会自动连接。' };

/** The most hopeful first. */
const standings: readonly (readonly [status: AccessStatus, explanation: NoDatabase])[] = [
  ['pending', waiting],
  ['pending_owner_review', waiting],
  ['suspended', { label: '店主已停用这台设备', reason: '请联系店主重新启用，启用后会自动连接。' }],
  ['expired', { label: '这台设备的授权已过期', reason: newCode }],
  ['revoked', { label: '店主已撤销这台设备的授权', reason: newCode }],
  ['rejected', { label: '店主没有批准这台设备', reason: newCode }],
];

export function explainNoDatabase(resources: readonly DatabaseResource[] = []): NoDatabase {
  for (const [status, explanation] of standings) {
    const shop = resources.find(({ access_status }) => access_status === status);
    if (shop) return { ...explanation, shop };
  }
  return { label: '还没有商品数据库', reason: '请先建立或连接本店的商品数据库，或输入店主给的授权码。' };
}

/** The owner's word alone opens it. */
export function awaitsOwner({ access_status: status }: DatabaseResource): boolean {
  return status === 'pending' || status === 'pending_owner_review' || status === 'suspended';
}
