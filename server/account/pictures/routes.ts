/*
 * Takes in, changes, removes and serves the pictures of accounts. An upload is redrawn in the
 * worker before it is sent back for cropping or saved, while a drawing is saved by its id alone.
 * Serving looks up the account's row first and uses the `changed_at` that the save wrote as the
 * version for browsers.
 */
import type { FastifyInstance, FastifyReply, FastifyRequest } from 'fastify';
import { largestPhoto, teamPaths } from '../../../contract/team';
import { accountOf } from '../../core/sign-ins';
import { SentFileReader } from '../../reading/sent-files';
import { invalidInput, notFound } from '../../requests/errors';
import { fieldsOf } from '../../requests/input';
import type { Shop } from '../../shop';
import { defaultPicture } from '../default-pictures/pictures';
import { type Avatar, findAvatar, removeAvatar, saveAvatar } from './avatars';
import type { SentPicture } from './picture-thread';

type Asked = FastifyRequest<{ Params: { name: string }; Querystring: { v?: string } }>;

/** The pictures by which people know each other. */
export function pictureRoutes(app: FastifyInstance, shop: Shop): void {
  const { db } = shop;
  const pictures = new SentFileReader<SentPicture>(new URL('./picture-thread.ts', import.meta.url), () =>
    invalidInput('读不了这张图片，文件可能已经损坏。请换一张，或先截图再选择。', 'file'),
  );
  app.addHook('onClose', () => pictures.close());
  // The upload is handed over as a function, so the body isn't read until the reader calls it.
  const redrawn = async (request: FastifyRequest, use: SentPicture['use']): Promise<Buffer> =>
    Buffer.from(await pictures.read(accountOf(request).id, async () => ({ content: await sentPhoto(request), use })));

  app.post(
    teamPaths.convertAvatar,
    async (request, reply): Promise<FastifyReply> => reply.type('image/jpeg').send(await redrawn(request, 'cropping')),
  );

  app.post(teamPaths.avatar, async (request, reply): Promise<FastifyReply> => {
    const { id } = accountOf(request);
    // Redrawn before anything is saved: if it fails, the account keeps the picture it had.
    const picture = await redrawn(request, 'avatar');
    saveAvatar(db, id, { picture, changed_at: shop.now() });
    return reply.status(204).send();
  });

  app.post(teamPaths.defaultAvatar, (request, reply): FastifyReply => {
    const id = fieldsOf(request.body).text('avatar_id');
    if (!defaultPicture(id)) throw invalidInput('没有这个头像，请选择另一个。', 'avatar_id');
    saveAvatar(db, accountOf(request).id, { default_id: id, changed_at: shop.now() });
    return reply.status(204).send();
  });

  // Also answers 204 when there was nothing to remove.
  app.delete(teamPaths.avatar, (request, reply): FastifyReply => {
    removeAvatar(db, accountOf(request).id);
    return reply.status(204).send();
  });

  /** By account, or a drawing by its own name. */
  app.get(`${teamPaths.avatars}:name`, (request: Asked, reply): FastifyReply => {
    const { name } = request.params;
    const avatar = findAvatar(db, name);
    // A photo comes first, then the drawing the account chose. Without a row the name itself is
    // tried, so `animal-004` finds its drawing and an account without a picture ends in the 404
    // below.
    const picture = avatar?.picture ?? defaultPicture(avatar?.default_id ?? name);
    if (!picture) throw notFound('这个账号没有头像。');
    reply.header('x-content-type-options', 'nosniff').header('cache-control', keptFor(avatar, request.query.v));
    if (avatar) {
      const version = `"${avatar.changed_at}"`;
      reply.header('etag', version);
      // The browser already holds this version, so the answer goes without the picture.
      if (request.headers['if-none-match'] === version) return reply.status(304).send();
    }
    return reply.type(avatar?.picture ? 'image/jpeg' : 'image/svg+xml').send(picture);
  });
}

/** An address with a version always means the same picture; one without is asked for again each time. */
function keptFor(avatar: Avatar | undefined, version: string | undefined): string {
  if (version) return 'private, max-age=31536000, immutable';
  // An account's picture may change under this address, so it is checked against the etag at each
  // use; a drawing asked for by its own name is kept for 86400 seconds, one day.
  return avatar ? 'private, no-cache' : 'private, max-age=86400';
}

async function sentPhoto(request: FastifyRequest): Promise<Buffer> {
  const file = await request.file({ limits: { fileSize: largestPhoto, files: 1 } });
  const content = await file?.toBuffer();
  // Catches both a form without a file and a file of no bytes.
  if (!content?.length) throw invalidInput('请选择一张图片。', 'file');
  return content;
}
