/*
 * Registers the routes by which shop owners choose whose prices they see and who sees theirs, join
 * or leave the market, and look up another owner by number. Each handler starts with ownerOf,
 * which turns away accounts without a shop before anything is read or written. A change is
 * answered with the whole state, built anew by sharingOf. A new list of contacts is first checked
 * as a whole by readChoices and only then handed to saveContacts.
 */
import type { FastifyInstance, FastifyRequest } from 'fastify';
import {
  mostContacts,
  mostSources,
  noSuchUser,
  priceSharingPaths,
  type ReferenceSharing,
  type ReferenceUser,
} from '../../../contract/price-sharing';
import type { Id } from '../../../contract/values';
import { Attempts } from '../../core/attempts';
import { accountOf } from '../../core/sign-ins';
import { invalidInput, notAllowed, notFound, tooOften } from '../../requests/errors';
import { type Fields, fieldsOf } from '../../requests/input';
import type { Shop } from '../../shop';
import { type Choice, findByNumber, relationsOf, saveContacts } from './contacts';
import { joinMarket, leaveMarket, marketSharing } from './market';
import { referenceUsers } from './reference-users';

/** There are fewer than a million numbers: who tries them one after the other would soon know all owners. */
const searches = new Attempts({ allowed: 30, withinMs: 60 * 60_000 });

/** Owners agree among themselves; it's no business of the shop's staff. */
export function sharingRoutes(app: FastifyInstance, shop: Shop): void {
  const ownerOf = (request: FastifyRequest): Id => {
    const { id } = accountOf(request);
    if (!shop.db.prepare('SELECT 1 FROM resources WHERE owner_id = ?').get(id))
      throw notAllowed('价格共享只向店主开放，需要先有自己的门店商品数据库。');
    return id;
  };
  const sharingOf = async (owner: Id): Promise<ReferenceSharing> => ({
    market: marketSharing(shop, owner),
    users: await referenceUsers(shop, owner, relationsOf(shop.db, owner)),
  });

  app.get(priceSharingPaths.sharing, (request): Promise<ReferenceSharing> => sharingOf(ownerOf(request)));

  app.put(priceSharingPaths.sharing, (request): Promise<ReferenceSharing> => {
    const owner = ownerOf(request);
    // readChoices runs before saveContacts is entered, so a refused list throws while the stored
    // one is still untouched.
    saveContacts(shop.db, owner, readChoices(owner, fieldsOf(request.body)));
    return sharingOf(owner);
  });

  app.put(priceSharingPaths.market, (request): Promise<ReferenceSharing> => {
    const owner = ownerOf(request);
    if (fieldsOf(request.body).flag('enabled')) joinMarket(shop, owner);
    else leaveMarket(shop, owner);
    return sharingOf(owner);
  });

  app.get(
    `${priceSharingPaths.users}:number`,
    async (request: FastifyRequest<{ Params: { number: string } }>): Promise<{ user: ReferenceUser }> => {
      const owner = ownerOf(request);
      // The attempt is counted before the number is looked up, so wrong numbers use up the
      // allowance too.
      if (!searches.begin(owner, shop.now())) throw tooOften('查询次数过多，请一小时后再试。');
      const [user] = await referenceUsers(shop, owner, findByNumber(shop.db, owner, request.params.number));
      if (!user) throw notFound(noSuchUser);
      if (user.id === owner) throw invalidInput('这是您自己的编号，请输入对方的编号。');
      return { user };
    },
  );

  function readChoices(owner: Id, fields: Fields): Map<Id, Choice> {
    // Sets drop repeated entries, so an id sent twice counts once against the limits.
    const contacts = new Set(fields.texts('contact_user_ids'));
    const sources = new Set(fields.texts('source_user_ids'));
    const identifiers = new Set(fields.texts('identifiers'));
    if (contacts.size > mostContacts) throw invalidInput(`最多添加 ${mostContacts} 位联系人。`, 'contact_user_ids');
    if (sources.size > mostSources) throw invalidInput(`最多选择 ${mostSources} 个参考来源。`, 'source_user_ids');
    const numberOf = shop.db.prepare<[Id], string>('SELECT user_number FROM accounts WHERE id = ?').pluck();
    const choices = new Map<Id, Choice>();
    for (const id of contacts) {
      // Contacts and sources arrive as account ids, but identifiers as user numbers, hence this
      // lookup.
      const number = numberOf.get(id);
      if (number === undefined || id === owner) throw invalidInput('名单里有无法识别的用户。', 'contact_user_ids');
      // Set.delete answers whether the entry was there and strikes it off. With contacts [a] and
      // sources [a, b], a gets views: true and b is left over, which the check below refuses.
      choices.set(id, { views: sources.delete(id), shares: identifiers.delete(number) });
    }
    // Whatever names nobody on the list would be lost without a word.
    if (sources.size + identifiers.size > 0) throw invalidInput('请先把对方加入名单，再设置价格权限。');
    return choices;
  }
}
