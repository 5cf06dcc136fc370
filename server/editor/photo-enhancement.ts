/*
 * Takes a JPEG by POST, keeps it in memory and answers at once that it is being processed. The
 * strengthening itself happens when a GET asks for the result. Both routes share one map and build
 * its key alike, so a photo is found only by the same account with the same resource, gid, barcode
 * and id.
 */
import type { FastifyInstance, FastifyRequest } from 'fastify';
import { editorPaths, mostPhotoCharacters, type PhotoEnhancement, productParts } from '../../contract/editor';
import { invalidInput, notFound } from '../requests/errors';
import { fieldsOf } from '../requests/input';
import { requireStoreAccess } from '../rights/store-access';
import { requireProduct } from '../store/product-records';
import { strengthenPhoto } from './photo-strengthening';
import { isJpeg } from './photos';

type Started = FastifyRequest<{ Params: { barcode: string } }>;
type Asked = FastifyRequest<{ Params: { barcode: string; id: string } }>;

const path = `${editorPaths.product}:barcode${productParts.photoEnhance}`;
/**
 * Only the POST tests an id against this; a GET with any other id simply finds nothing.
 */
const requestId = /^[\w-]{8,128}$/;
const processing: PhotoEnhancement = { state: 'processing', image: '', message: '' };
/** They are kept in memory only; the oldest go first. */
const mostPhotos = 20;

/**
 * A stand-in for the service that improves photos: it makes their contrast and colours stronger. As there, the page
 * sends a photo and asks for the result until it is there.
 */
export function photoEnhancementRoutes(app: FastifyInstance): void {
  const photos = new Map<string, Buffer>();
  const keyOf = (request: Started, accountId: string, id: string): string => {
    const fields = fieldsOf(request.query);
    // As JSON the parts cannot run into each other: "a" and "bc" give another key than "ab" and
    // "c".
    return JSON.stringify([accountId, fields.text('resource'), fields.whole('gid'), request.params.barcode, id]);
  };

  // A scope of its own keeps the parser for raw bytes to this one route.
  app.register(async (scope) => {
    scope.addContentTypeParser('application/octet-stream', { parseAs: 'buffer' }, (_, body, done) => done(null, body));
    scope.post(path, { bodyLimit: mostPhotoCharacters }, (request: Started): PhotoEnhancement => {
      const { accountId, db } = requireStoreAccess(request, 'edit_product');
      requireProduct(db, request.params.barcode);
      const photo = request.body;
      if (!Buffer.isBuffer(photo) || !isJpeg(photo)) throw invalidInput('请上传JPEG格式的图片。');
      const id = fieldsOf(request.query).text('request_id', { pattern: requestId });
      // The same key again replaces the photo but keeps its old place in the order.
      photos.set(keyOf(request, accountId, id), photo);
      // A Map lists its keys in the order of insertion, so the first is the oldest. Each request
      // adds one at most, so removing one is enough.
      const [oldest] = photos.keys();
      if (photos.size > mostPhotos && oldest !== undefined) photos.delete(oldest);
      return processing;
    });
  });

  app.get(`${path}/:id`, (request: Asked): PhotoEnhancement => {
    const { accountId } = requireStoreAccess(request, 'edit_product');
    const photo = photos.get(keyOf(request, accountId, request.params.id));
    if (!photo) throw notFound('没有这张图片的处理记录。');
    // Worked out anew at each request from the photo as it was sent, so asking twice does not
    // strengthen it twice.
    const image = `data:image/jpeg;base64,${strengthenPhoto(photo).toString('base64')}`;
    return { state: 'completed', image, message: '' };
  });
}
