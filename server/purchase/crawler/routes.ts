/*
 * Registers the HTTP routes for wholesaler logins, the contact, login tests and the logic file.
 * Each handler first passes requirePurchasing, which also gives the shop whose data is used, and
 * then hands the work to WholesalerAccounts, testLogin or crawlLogic. Revealing a password asks
 * for more: the person signed in must give the login again, and those attempts are limited.
 * Refusals are thrown as errors and not returned.
 */
import type { FastifyInstance, FastifyReply, FastifyRequest } from 'fastify';
import {
  type CrawlerContact,
  type CrawlerCredential,
  type CrawlerOverview,
  crawlerParts,
  crawlerPaths,
  type LoginTest,
  type RevealedPassword,
} from '../../../contract/crawlers';
import { findAccountByName } from '../../core/accounts';
import { isPassword } from '../../core/passwords';
import { signInOf } from '../../core/sign-ins';
import { notAllowed, notFound } from '../../requests/errors';
import { fieldsOf } from '../../requests/input';
import type { Shop } from '../../shop';
import { addedPages } from '../added-pages/records';
import { requirePurchasing } from '../owner';
import { latestRuns } from '../runs/run-records';
import { requireAccountSupplier, WholesalerAccounts } from './accounts';
import { crawlLogic } from './logic-file';
import { testLogin } from './login-test';

type OfSupplier = FastifyRequest<{ Params: { supplier: string } }>;

/**
 * Sent along with the revealed password; nothing on the server ends when the time is over.
 */
const visibleSeconds = 30;
const supplierPath = `${crawlerPaths.crawlers}/:supplier`;

export function crawlerRoutes(app: FastifyInstance, shop: Shop): void {
  // Made anew for each request, because the shop comes from whoever is signed in.
  const accountsFor = (request: FastifyRequest): WholesalerAccounts =>
    new WholesalerAccounts(shop, requirePurchasing(request).resourceId);

  app.get(crawlerPaths.crawlers, (request): CrawlerOverview => {
    const { db, resourceId } = requirePurchasing(request);
    return {
      ...new WholesalerAccounts(shop, resourceId).all(),
      latest_runs: latestRuns(db, shop.now()),
      custom_crawlers: addedPages(db, resourceId),
    };
  });

  app.put(crawlerPaths.crawlerContact, (request): CrawlerContact => {
    return accountsFor(request).saveContact(fieldsOf(request.body));
  });

  app.get(supplierPath + crawlerParts.credentials, (request: OfSupplier): CrawlerCredential => {
    return accountsFor(request).credential(requireAccountSupplier(request.params.supplier));
  });

  app.put(supplierPath + crawlerParts.credentials, (request: OfSupplier): CrawlerCredential => {
    return accountsFor(request).save(requireAccountSupplier(request.params.supplier), fieldsOf(request.body));
  });

  app.post(supplierPath + crawlerParts.loginTest, (request: OfSupplier): LoginTest => {
    // The supplier goes in unchecked, since testLogin answers for some without an account:
    // carrefour needs only the contact.
    return testLogin(accountsFor(request), request.params.supplier);
  });

  app.post(supplierPath + crawlerParts.passwordReveal, async (request: OfSupplier): Promise<RevealedPassword> => {
    const accounts = accountsFor(request);
    const supplier = requireAccountSupplier(request.params.supplier);
    // Has to be awaited before the password is opened. Without the await, the answer would go out
    // before a refusal could stop it.
    await confirmIdentity(request);
    const password = accounts.password(supplier);
    // Told only after the login was confirmed, so a failed attempt does not learn whether a
    // password is stored.
    if (password === undefined) throw notFound('这个网站还没有保存密码。');
    return { password, visible_seconds: visibleSeconds };
  });

  app.get(supplierPath + crawlerParts.logic, (request: OfSupplier, reply): FastifyReply => {
    const { supplier } = request.params;
    // Comes before the header is written: an unknown supplier throws here, so its text does not
    // reach the file name.
    const logic = crawlLogic(shop, requirePurchasing(request).resourceId, supplier);
    return reply
      .type('application/json; charset=utf-8')
      .header('content-disposition', `attachment; filename="crawl-logic-${supplier}.json"`)
      .send(JSON.stringify(logic, null, 2));
  });

  /** Whoever finds the shop's computer open still has to know the password of the account that is signed in. */
  async function confirmIdentity(request: FastifyRequest): Promise<void> {
    // The account comes from the sign-in, not from the body; the typed identifier is only compared
    // with it.
    const { account_id, device_key } = signInOf(request);
    const fields = fieldsOf(request.body);
    const identifier = fields.text('login_identifier', { max: 64, message: '请输入永久登录编号或用户名。' });
    const typed = fields.secret('login_password');
    // Counted for the account itself: other names would be as many attempts again.
    const tried = { address: request.ip, account: account_id, knownDevice: device_key };
    await shop.strangers.password(tried, async () => {
      const account = findAccountByName(shop.db, identifier);
      // An unknown name gives undefined and fails the first comparison, so no hash is read from
      // it. An unknown name, another person's name and a wrong password get the same answer.
      if (account?.id !== account_id || !(await isPassword(typed, account.password_hash)))
        throw notAllowed('登录编号、用户名或密码不正确。', 'WRONG_CREDENTIALS');
    });
  }
}
