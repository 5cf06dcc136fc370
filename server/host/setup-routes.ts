/*
 * Serves the set-up page on the store's computer, where an owner chooses the product database it
 * works with and makes or restores its backups. Posts pass a token check first; then ownerOf,
 * setterUp or ownDatabase decides whether the account may go on. Longer work runs as a job in
 * SetupJobs, which the page follows by id and then finishes. Requests that switch the served
 * database keep one order: back up the present shop where needed, switch, then call
 * keepServedShop.
 */
import { randomUUID } from 'node:crypto';
import { createReadStream, createWriteStream, mkdirSync, rmSync } from 'node:fs';
import { basename, join } from 'node:path';
import { pipeline } from 'node:stream/promises';
import type { FastifyInstance, FastifyRequest } from 'fastify';
import {
  type BackupStatus,
  backupFileExtension,
  type SetupCandidate,
  type SetupFinish,
  type SetupJob,
  type SetupStatus,
  setupTokenHeader,
  storeHostPaths,
} from '../../contract/store-host';
import type { Id } from '../../contract/values';
import { newToken } from '../core/passwords';
import { type Account, accountOf } from '../core/sign-ins';
import { findResource, type Resource } from '../database/grants';
import { addResource } from '../database/new-resource';
import { conflict, invalidInput, notAllowed, notFound, Refusal } from '../requests/errors';
import { fieldsOf } from '../requests/input';
import { routeOf } from '../rights/guard';
import { header } from '../rights/store-access';
import type { Shop } from '../shop';
import { storeTime } from '../store/store-time';
import { legacyResource } from '../store/suppliers/source';
import { giveHostedDatabase, hostedResource, serveShop } from './binding';
import { earlierShops, takeOver } from './earlier-shops';
import { SetupJobs } from './setup-jobs';

const largestBackup = 4 * 1024 ** 3;

/** The set-up page of the store's computer: which product database it works with. */
export function setupRoutes(app: FastifyInstance, shop: Shop): void {
  // On other servers none of these routes, hooks or jobs exist.
  if (app.servedBy !== 'host') return;
  const { setup } = storeHostPaths;
  // Made at each start: a page loaded before a restart has to be reloaded before it can post.
  const setupToken = newToken();
  const uploads = join(shop.dataDir, 'uploads');
  const jobs = new SetupJobs(shop, uploads);
  const { backups } = shop;

  app.addHook('onReady', async () => jobs.resume());
  app.addHook('onClose', async () => {
    // Jobs first, as one that is being finished may still be using the backups.
    await jobs.close();
    await backups.close();
  });
  // Another page of this browser has the cookies, but it can't read the token.
  app.addHook('preHandler', async (request) => {
    // Reading needs no token, or the status that hands it out could not be reached.
    if (
      request.method === 'POST' &&
      routeOf(request).startsWith(setup) &&
      header(request, setupTokenHeader) !== setupToken
    )
      throw notAllowed('配置页面已过期，请刷新后重试。', 'SETUP_TOKEN_REQUIRED');
  });

  app.get(`${setup}status`, (request): SetupStatus => {
    const account = ownerOf(request);
    // Gives only this account's job. One begun by another owner isn't shown, and may come to light
    // only as a refusal when a job is started.
    const active_job = jobs.active(account.id);
    const hosted = hostedResource(shop);
    return {
      ...(active_job ? { active_job } : {}),
      setup_token: setupToken,
      backup_available: hosted !== undefined && hosted.legacy === 0,
      ...(isOfOther(account) ? { of_other_account: true as const } : {}),
      ...(hosted && shop.stores.isDamaged(hosted.id) ? { damage: backups.status(hosted.id) } : {}),
      earlier_shops: earlierShops(shop),
    };
  });

  app.post(`${setup}earlier-shop`, async (request): Promise<SetupFinish> => {
    const account = setterUp(request);
    const id = fieldsOf(request.body).text('resource_id');
    // The copy has to be made while the present shop is still the hosted one.
    await keepPresentShop();
    const taken = takeOver(shop, account, id);
    await backups.keepServedShop();
    return taken;
  });

  app.post(`${setup}jobs`, (request): SetupJob => {
    const accountId = setterUp(request).id;
    const fields = fieldsOf(request.body);
    const mode = fields.oneOf('mode', ['native', 'migration'] as const);
    const requestId = fields.text('request_id', { max: 80 });
    // A native job has no source. A migration reads the older program's store, which stays when
    // the job ends, because only imports delete their source.
    if (mode === 'native') return jobs.start({ mode, requestId, accountId });
    readCandidate(request);
    return jobs.start({ mode, requestId, accountId, source: shop.stores.of(legacyResource).name });
  });

  app.post(`${setup}import`, { bodyLimit: largestBackup }, async (request): Promise<SetupJob> => {
    const accountId = setterUp(request).id;
    const { source, requestId } = await readUpload(request);
    if (!source || !requestId) {
      // A file without a request id can't become a job, so it isn't left on the disk.
      if (source) rmSync(source, { force: true });
      throw invalidInput('请选择 U 盘中的柏砚备份文件。', 'file');
    }
    try {
      return jobs.start({ mode: 'import', requestId, accountId, source });
    } catch (error) {
      // A start is refused while another job is open; the upload then has no job that would remove
      // it.
      rmSync(source, { force: true });
      throw error;
    }
  });

  app.get<{ Params: { id: Id } }>(`${setup}jobs/:id`, (request): SetupJob => {
    return jobs.find(request.params.id, ownerOf(request).id);
  });

  app.post<{ Params: { id: Id } }>(`${setup}jobs/:id/finish`, async (request): Promise<SetupFinish> => {
    const accountId = setterUp(request).id;
    const { state, mode, tills_left } = jobs.find(request.params.id, accountId);
    // A shop that its own file gives other data is copied with that step.
    const hasOtherShop = mode !== 'import' || tills_left?.present_shop !== undefined;
    // An import into the shop already served has no present_shop and skips this copy; a native
    // job, or an import that leaves another shop behind, needs it. A repeated finish finds the
    // state completed and makes no copy here either.
    if (state === 'ready' && hasOtherShop) await keepPresentShop();
    const finished = await jobs.finish(request.params.id, accountId);
    await backups.keepServedShop();
    return finished;
  });

  app.post<{ Params: { id: Id } }>(`${setup}jobs/:id/abandon`, (request) => {
    jobs.abandon(request.params.id, ownerOf(request).id);
    return {};
  });

  app.post(`${setup}candidates`, (request): { candidates: SetupCandidate[] } => {
    ownerOf(request);
    return { candidates: [legacyCandidate()] };
  });

  /** The computer goes on sharing the older program's database. */
  app.post(`${setup}legacy/confirm`, async (request): Promise<SetupFinish> => {
    const account = setterUp(request);
    // Refuses a wrong choice before a backup is made.
    readCandidate(request);
    await keepPresentShop();
    const known = findResource(shop.db, legacyResource);
    // A database not yet registered is added for this account, one without an owner is given to
    // it, and one of another owner is refused. If it already belongs to this account, nothing
    // needs to change before it is served.
    if (!known) addResource(shop, account, { id: legacyResource, database_name: 'MS2011', legacy: true });
    else if (known.owner_id === null) giveHostedDatabase(shop, known, account.id);
    else if (known.owner_id !== account.id) throw otherAccount();
    serveShop(shop, legacyResource);
    await backups.keepServedShop();
    return { adopt: true, resource_id: legacyResource, next_url: '/app' };
  });

  app.get(`${setup}backup`, (request): BackupStatus => backups.status(ownDatabase(request).id));

  app.post(`${setup}backup/run`, async (request) => {
    await backups.run(ownDatabase(request).id);
    return {};
  });

  app.post(`${setup}backup/restore`, async (request) => {
    const { time, isOlder, isReversible } = await backups.restore(ownDatabase(request).id);
    const shown = storeTime(Date.parse(time)).slice(0, 16);
    const before = isReversible
      ? '恢复前的资料也已备份，再按一次“恢复”可以换回。'
      : '恢复前的资料已损坏或丢失，留下的文件移到了一边，没有删除。';
    // Whoever was shut out of the tills since then can sign in there again.
    const lookAt = '请检查这个时间以后停用的收银员和改过的收银密码：这些改动要重新做一次。';
    return { message: `${isOlder ? '最近的备份已损坏，' : ''}已恢复到 ${shown} 的备份。${before}${lookAt}` };
  });

  app.post(`${setup}backup/download`, async (request, reply) => {
    // Runs a backup first and sends the file it names. Only the file's name goes into the header,
    // not its folder.
    const path = await backups.run(ownDatabase(request).id);
    return reply
      .type('application/octet-stream')
      .header('content-disposition', `attachment; filename="${basename(path)}"`)
      .send(createReadStream(path));
  });

  function ownerOf(request: FastifyRequest): Account {
    const account = accountOf(request);
    if (account.role !== 'owner') throw notAllowed('只有店主账号可以配置商品数据库。');
    return account;
  }

  /** Another owner's computer keeps his database until he lets go of it. */
  function setterUp(request: FastifyRequest): Account {
    const account = ownerOf(request);
    if (isOfOther(account)) throw otherAccount();
    return account;
  }

  function isOfOther({ id }: Account): boolean {
    // No hosted database, or one without an owner, counts as nobody's: whichever owner account
    // comes may then set up the computer.
    const owner = hostedResource(shop)?.owner_id;
    return Boolean(owner) && owner !== id;
  }

  /** The computer is about to serve another database: whoever pressed the wrong key gets his shop back from its copy. */
  async function keepPresentShop(): Promise<void> {
    const resource = hostedResource(shop);
    if (!resource || resource.legacy === 1) return;
    await backups.run(resource.id).catch((error: unknown) => {
      // Damaged data can't be copied. Their file stays, and who begins anew needn't repair it first.
      if (error instanceof Refusal) return;
      // Other failures, such as a full disk, end the request here, while the present database is
      // still the one served.
      throw conflict('现有的商品资料没有备份成功，请检查磁盘空间后重试。', 'BACKUP_FAILED');
    });
  }

  function ownDatabase(request: FastifyRequest): Resource {
    const resource = hostedResource(shop);
    // Absence is checked before ownership. The ownerOf call in the next comparison also turns away
    // accounts that aren't owners.
    if (!resource || resource.legacy === 1) throw notFound('这台电脑上没有柏砚商品数据库。');
    if (resource.owner_id !== ownerOf(request).id) throw notAllowed('这台电脑的商品数据库属于其他账号。');
    return resource;
  }

  /** A real computer looks for the older program; the demonstration has one. */
  function legacyCandidate(): SetupCandidate {
    return {
      candidate_id: 'ms2011',
      database_fingerprint: 'd3'.repeat(32),
      name: 'MS2011（演示数据）',
      product_count: shop.stores.summary(legacyResource).productCount,
      usable: true,
    };
  }

  function readCandidate(request: FastifyRequest): void {
    const fields = fieldsOf(request.body);
    const { candidate_id, database_fingerprint } = legacyCandidate();
    // The page sends back both values it was shown; if either differs, the choice counts as not
    // found.
    const same =
      fields.text('candidate_id') === candidate_id && fields.text('database_fingerprint') === database_fingerprint;
    if (!same) throw notFound('没有找到所选的商品数据库，请重新检查。');
  }

  async function readUpload(request: FastifyRequest): Promise<{ source?: string; requestId?: string }> {
    const upload: { source?: string; requestId?: string } = {};
    try {
      // Parts are handled in the order they arrive, so the request id may come before or after the
      // file. Other fields are ignored.
      for await (const part of request.parts({ limits: { fileSize: largestBackup, files: 1 } })) {
        if (part.type === 'field') {
          if (part.fieldname === 'request_id' && typeof part.value === 'string') upload.requestId = part.value;
        } else if (part.filename.toLowerCase().endsWith(backupFileExtension)) {
          mkdirSync(uploads, { recursive: true });
          // A random name keeps uploads apart and the sender's file name out of the path. It is
          // noted before writing starts, so that the catch below can delete a transfer that broke
          // off.
          upload.source = join(uploads, `${randomUUID()}${backupFileExtension}`);
          await pipeline(part.file, createWriteStream(upload.source));
        } else {
          // An unread file part would keep the loop from reaching the next one.
          part.file.resume();
        }
      }
      return upload;
    } catch (error) {
      if (upload.source) rmSync(upload.source, { force: true });
      throw error;
    }
  }
}

const otherAccount = (): Refusal =>
  conflict('这台电脑的商品数据库已连接其他账号，请先由原账号解除绑定。', 'HOST_OF_OTHER_ACCOUNT');
