import type { FastifyRequest } from 'fastify';
import { earlierShops } from '../host/earlier-shops';
import { notAllowed } from '../requests/errors';
import { isFromThisComputer } from '../rights/own-addresses';
import { hasAccounts } from './accounts';

/** Where an old shop waits for its owner, nobody from outside is the first. */
export const mayBegin = (request: FastifyRequest): boolean =>
  isFromThisComputer(request) || earlierShops(request.server.shop).length === 0;

/** However somebody comes by an account: he would have the owner's name, and with it his id. */
export function refuseFirstFromOutside(request: FastifyRequest): void {
  if (!hasAccounts(request.server.shop.db) && !mayBegin(request))
    throw notAllowed('第一个账号只能在运行柏砚服务的电脑上建立。请在那台电脑上打开本页。', 'AT_COMPUTER_ONLY');
}
