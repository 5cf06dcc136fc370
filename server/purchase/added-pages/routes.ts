/*
 * Hands out the rule template, and lets those who may purchase add a page, remove it and see its
 * logo. A new page passes the check of rights, then the reading of the form, then the check of its
 * address, and is stored only after all three, so a refused one leaves no record.
 */
import type { FastifyInstance, FastifyReply, FastifyRequest } from 'fastify';
import { crawlerPaths } from '../../../contract/crawlers';
import type { Id } from '../../../contract/values';
import { invalidInput } from '../../requests/errors';
import { Fields, idOf } from '../../requests/input';
import type { Shop } from '../../shop';
import { requirePurchasing } from '../owner';
import { removeSchedulesOf } from '../schedules/schedules';
import { isWebAddress } from './fetch-page';
import { outsideAddresses } from './outside';
import { readRule, ruleTemplate } from './page-rule';
import { addPage, checkLogo, logoOf, type NewPage, removePage } from './records';
import { UnreadablePage } from './unreadable-page';

const largestFile = 2 * 1024 * 1024;
const longestAddress = 2000;
const pagePath = `${crawlerPaths.customCrawlers}/:id`;

export function addedPageRoutes(app: FastifyInstance, shop: Shop): void {
  app.get(crawlerPaths.ruleTemplate, (_request, reply): FastifyReply => {
    return reply
      .type('application/json; charset=utf-8')
      .header('content-disposition', 'attachment; filename="crawler-rule.json"')
      .send(JSON.stringify(ruleTemplate, null, 2));
  });

  app.post(crawlerPaths.customCrawlers, async (request): Promise<{ id: Id }> => {
    // Asked before the form is read, so that nobody's files are taken in without the right to add
    // them.
    const { db } = requirePurchasing(request);
    const page = await sentPage(request);
    await requireOutside(page.url);
    return { id: addPage(db, page) };
  });

  app.delete(pagePath, (request, reply): FastifyReply => {
    const { db, resourceId } = requirePurchasing(request);
    // `removePage` runs first, being an argument, and its result tells whose schedules have to go.
    // The page is in the store's `db`, the schedules are reached through `shop.db`.
    removeSchedulesOf(shop.db, resourceId, removePage(db, idOf(request)));
    return reply.status(204).send();
  });

  app.get(`${pagePath}/logo`, (request, reply): FastifyReply => {
    const { type, image } = logoOf(requirePurchasing(request).db, idOf(request));
    // Keeps a browser to the stated type instead of guessing one from the bytes.
    return reply.type(type).header('x-content-type-options', 'nosniff').send(image);
  });

  /** Each reading looks again: here it's only said in time. */
  async function requireOutside(address: string): Promise<void> {
    const url = new URL(address);
    if (url.origin === shop.settings.localPagesOrigin) return;
    try {
      await outsideAddresses(url);
    } catch (error) {
      // The message comes without a full stop, so it gets one here. Other errors aren't about the
      // user's input and pass on unchanged.
      throw error instanceof UnreadablePage ? invalidInput(`${error.message}。`, 'url') : error;
    }
  }
}

async function sentPage(request: FastifyRequest): Promise<NewPage> {
  const texts: Record<string, unknown> = {};
  const files = new Map<string, Buffer>();
  for await (const part of request.parts({ limits: { fileSize: largestFile, files: 2, fields: 10 } })) {
    // Each file has to be read to its end before the loop can reach the next part. Of two with the
    // same name the later one stays.
    if (part.type === 'file') files.set(part.fieldname, await part.toBuffer());
    else texts[part.fieldname] = part.value;
  }
  const fields = new Fields(texts);
  const [rule, logo] = ['rule', 'logo'].map((name) => files.get(name));
  const name = fields.text('name', { max: 80, message: '请填写网页名称，最多 80 个字。' });
  const url = readAddress(fields.text('url', { max: longestAddress, message: '请填写网页地址。' }));
  // Covers a file that is missing and one that is empty.
  if (!rule?.length) throw invalidInput('请选择采集规则文件，可以先下载规则模板。', 'rule');
  // An empty logo counts as none, since spreading 0 or `undefined` adds no key.
  return { name, url, rule: readRule(rule), ...(logo?.length && { logo: checkLogo(logo) }) };
}

function readAddress(text: string): string {
  // `new URL` throws on text that is no address, so `canParse` is asked first.
  const url = URL.canParse(text) ? new URL(text) : undefined;
  if (!url || !isWebAddress(url)) throw invalidInput('网页地址必须以 http:// 或 https:// 开头。', 'url');
  // It's shown, and handed on with the rule.
  if (url.username || url.password) throw invalidInput('网页地址不能包含账号或密码。', 'url');
  // The normal form is kept, with scheme and host in small letters, not the text as typed.
  return url.href;
}
