/*
 * Ties the shop database on this computer to an owner's account, and unties it again. The
 * computer's own page asks for a code, which shop.host.pairing keeps; an owner account then sends
 * that code, and giveHostedDatabase hands the database over. Claiming and unbinding are registered
 * on whichever app is passed in, while the status, configure and code routes need app.servedBy to
 * be 'host'.
 */
import type { FastifyInstance } from 'fastify';
import { databasePaths } from '../../contract/database';
import {
  type HostPairingReply,
  type HostPairingRequest,
  type HostStatus,
  storeHostPaths,
} from '../../contract/store-host';
import packageRecord from '../../package.json' with { type: 'json' };
import { findAccount } from '../core/accounts';
import { Attempts } from '../core/attempts';
import { accountOf } from '../core/sign-ins';
import { instant } from '../database/resources';
import { damagedDatabase, invalidInput, notAllowed, notFound, tooOften } from '../requests/errors';
import { type Fields, fieldsOf } from '../requests/input';
import type { Shop } from '../shop';
import { giveHostedDatabase, hostedResource } from './binding';

/** Binds the store's computer to an account, with a code that only someone before its screen can read. */
export function bindingRoutes(app: FastifyInstance, shop: Shop): void {
  // Counted by account id: ten tries within 600,000 ms, the ten minutes that the refusal speaks
  // of.
  const attempts = new Attempts({ allowed: 10, withinMs: 10 * 60_000 });

  app.post(databasePaths.claimHost, (request) => {
    const account = accountOf(request);
    const code = fieldsOf(request.body).text('pairing_code', {
      pattern: /^\d{8}$/,
      message: '请输入门店主机显示的 8 位数字。',
    });
    if (account.role !== 'owner') throw notAllowed('只有店主账号可以连接门店主机。');
    // Stands after the checks of form and role, so a code of seven digits or an account that is no
    // owner doesn't reach the counter.
    if (!attempts.begin(account.id, shop.now())) throw tooOften('连接码错误次数过多，请十分钟后再试。');
    const resource = hostedResource(shop);
    // The claim comes last: with no hosted shop the condition ends before it, and the code isn't
    // touched. Both cases get the same answer.
    if (!resource || !shop.host.pairing.claim(code, account.id, shop.now()))
      throw invalidInput('这组数字不正确或已过期，请在门店主机上重新生成。', 'pairing_code');
    attempts.forget(account.id);
    // An owner who claims his own shop again skips this, as handing it over would delete its
    // grants and shut everybody out.
    if (resource.owner_id !== account.id) giveHostedDatabase(shop, resource, account.id);
    return { message: `门店主机 ${resource.computer_name} 已连接到您的账号。` };
  });

  app.delete(databasePaths.hostBinding, (request) => {
    const resource = hostedResource(shop);
    const isOwner = resource?.owner_id === accountOf(request).id;
    // A shop of somebody else is answered like no shop at all. One without an owner passes, and
    // the request succeeds without changing anything.
    if (!resource || (resource.owner_id !== null && !isOwner)) throw notFound('您的账号没有连接这台门店主机。');
    if (isOwner) giveHostedDatabase(shop, resource, null);
    return { message: '门店主机已解除绑定，商品数据仍保存在这台电脑上。' };
  });

  // The rest belongs to the page on the computer itself, which opens before anyone has signed in.
  if (app.servedBy !== 'host') return;

  app.get(storeHostPaths.status, (): HostStatus => {
    const resource = hostedResource(shop);
    // An owner_id whose account can't be found leaves owner undefined, and the page then shows the
    // shop as not bound.
    const owner = resource?.owner_id ? findAccount(shop.db, resource.owner_id) : undefined;
    const pending = shop.host.pairing.isPending(shop.now());
    return {
      update: { state: 'current', error: '' },
      verified: resource !== undefined,
      ready: resource !== undefined,
      database_configured: resource !== undefined,
      pairing_pending: pending,
      bound: owner !== undefined,
      prepared: pending,
      database_online: resource !== undefined && !shop.stores.isDamaged(resource.id),
      product_count: resource ? shop.stores.summary(resource.id).productCount : 0,
      checked_at: instant(shop.now()),
      device_name: resource?.computer_name ?? '',
      database_name: resource?.database_name ?? '',
      account_name: owner?.display_name ?? '',
      account_username: owner?.username ?? '',
      version: packageRecord.version,
      note: resource && shop.stores.isDamaged(resource.id) ? damagedDatabase().message : '',
    };
  });

  // Changes nothing: the answer depends only on whether a shop is hosted here.
  app.post(storeHostPaths.configure, () => ({
    message: hostedResource(shop)
      ? '已自动读取配置，正在检查连接。'
      : '这台电脑上还没有商品数据库，请先通过开店助手建立或导入。',
  }));

  app.post(storeHostPaths.pairingCode, (request): HostPairingReply => {
    const fields: Fields<keyof HostPairingRequest> = fieldsOf(request.body);
    const name = fields.text('device_name', { min: 0, max: 120, message: '设备名称过长。' });
    const resource = hostedResource(shop);
    if (!resource) throw invalidInput('这台电脑上还没有商品数据库，请先通过开店助手建立或导入。');
    // Two steps guard a bound shop: without the rebind flag the page is asked to confirm, and with
    // it the request must still come from the present owner. A request with no account has an
    // undefined id, which equals no owner's.
    if (resource.owner_id && !fields.flag('rebind'))
      throw invalidInput('这台门店主机已连接管理账号；如需更换，请先确认换绑。', 'rebind');
    // Every program on this computer reaches this page's service; only the owner may give his shop away.
    if (resource.owner_id && resource.owner_id !== request.account?.id)
      throw notAllowed('请先用现在的管理账号在这台电脑上登录柏砚，再更换管理账号。', 'OWNER_SIGN_IN_REQUIRED');
    // Comes after the refusals, so a refused request renames nothing. An empty name keeps the
    // former one.
    if (name) shop.db.prepare('UPDATE resources SET computer_name = ? WHERE id = ?').run(name, resource.id);
    // The present owner keeps the shop until the code is claimed; asking for one takes nothing
    // from him.
    const { code, expiresAt } = shop.host.pairing.begin(shop.now());
    return { pairing_code: code, expires_at: instant(expiresAt) };
  });
}
