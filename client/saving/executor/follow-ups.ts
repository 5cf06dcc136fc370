/*
 * Adds the net content and the photo of a job to the product that its base save returned. Both
 * steps read what is stored, check that product and database are still the same, record a prepared
 * request, send it and record that the step is done. A later attempt picks up the prepared request
 * or the done mark from the progress, so the record has to come before the write it describes.
 */
import {
  mostPhotoCharacters,
  type PosProductNetDetails,
  type ProductPhoto,
  productParts,
} from '../../../contract/editor';
import type { PosProductSaveReply } from '../../../contract/saving';
import { errorStatus } from '../../core/requests/error';
import { isMissing } from '../../core/values/missing-value';
import type { NetContentInput } from '../../editor/services';
import type { SavedPhoto, SaveFields } from '../queue/job';
import type { Send } from './send';

/** What a new product gets once it exists: its net content and its photo. */

const texts = {
  otherProduct: '原商品身份已变化，不能把附加资料保存到另一件商品',
  otherDatabase: '商品数据库身份已变化，原保存仍保留',
  netChanged: '净含量已被别人改过，这里填的还没有保存，请打开商品核对',
  photoUnavailable: '现在不能给这件商品存图片，请稍后重试',
  hasPhoto: '商品已存在其他设备的图片，原照片仍保留，请打开商品核对',
  otherPhotoRequest: '原照片请求编号已变化，请保留记录核对',
  invalidPhoto: '这张照片不能保存，请打开商品重新选一张',
  photoUnconfirmed: '电脑没有确认收到照片，请稍后重试',
};

/** A photo takes its time where the line is thin. */
const photoLimitMs = 120_000;

/** Nothing may go to another product that has taken over the barcode, or into another database. */
function checkIdentity(
  { job, progress }: Send,
  base: PosProductSaveReply,
  reply: { gid?: unknown; resource?: unknown },
) {
  const body: SaveFields = job.request.body;
  // Compared as text below, so a gid of 7 matches "7". A reply without a gid is refused as well.
  const gid = base.product.gid ?? body.gid;
  if (!reply.gid || String(reply.gid) !== String(gid)) throw new Error(texts.otherProduct);
  // The database recorded by a follow-up comes first, then the one in the request, then the one in
  // the base reply. If none is known, any resource that is not empty is accepted, and preparing
  // the follow-up records it for later checks.
  const resource = progress.followup_resource ?? body.resource ?? base.editor_details?.resource;
  if (!reply.resource || (resource && reply.resource !== resource)) throw new Error(texts.otherDatabase);
}

function isSame(field: string, one: object, other: object): boolean {
  const [a, b] = [Reflect.get(one, field), Reflect.get(other, field)];
  // Quantities are compared as numbers, so "0.5" equals "0.50". Other fields are compared as text,
  // where null and undefined count as empty.
  if (field !== 'net_quantity' || isMissing(a) || isMissing(b)) return String(a ?? '') === String(b ?? '');
  return Number(a) === Number(b);
}

export async function saveNetContent(send: Send, base: PosProductSaveReply): Promise<void> {
  const { job, progress } = send;
  const { netContent } = job.followups;
  if (!netContent || progress.net_done) return;
  const path = `${send.path}${productParts.editorDetails}?scope=net`;
  const stored = await readNetContent(send, base, path);
  // If the wanted values are already stored, the step is marked done without a write. This also
  // settles an earlier write whose reply was lost.
  if (missingIn(stored, netContent).length > 0) {
    // A request from an earlier attempt is sent again with its old version, not rebuilt on the
    // newer state.
    if (!progress.net_request) await prepareNetContent(send, base, stored, netContent);
    await writeNetContent(send, base, path, netContent);
  }
  await send.record({ net_done: true });
}

async function readNetContent(send: Send, base: PosProductSaveReply, path: string): Promise<PosProductNetDetails> {
  const stored = await send.request<PosProductNetDetails>(path);
  checkIdentity(send, base, stored);
  return stored;
}

const missingIn = (stored: object, wanted: NetContentInput): string[] =>
  Object.keys(wanted).filter((field) => !isSame(field, stored, wanted));

/** What somebody else has written since the product was created stays. */
async function prepareNetContent(
  send: Send,
  base: PosProductSaveReply,
  stored: PosProductNetDetails,
  wanted: NetContentInput,
): Promise<void> {
  const created = base.editor_details ?? base.product;
  // A value counts as taken when it is present and differs from what the creation returned.
  // Created empty, stored 900 and wanted 0.5 is refused; created and stored 500 with 0.5 wanted
  // may be overwritten.
  const isTaken = (field: string): boolean => !isMissing(Reflect.get(stored, field)) && !isSame(field, stored, created);
  if (missingIn(stored, wanted).some(isTaken)) throw new Error(texts.netChanged);
  const { gid, resource, version } = stored;
  await send.record({ followup_resource: resource, net_request: { gid, resource, version, ...wanted } });
}

async function writeNetContent(
  send: Send,
  base: PosProductSaveReply,
  path: string,
  wanted: NetContentInput,
): Promise<void> {
  try {
    const body = send.progress.net_request ?? {};
    checkIdentity(send, base, await send.request(path, { method: 'PATCH', json: body }));
  } catch (error) {
    // Browsers send a write again by themselves when its line breaks: the first one may have changed the version.
    if (errorStatus(error) !== 409) throw error;
    // After a conflict the stored values decide: if nothing wanted is missing, the write counts as
    // done, otherwise the conflict itself is passed on.
    if (missingIn(await readNetContent(send, base, path), wanted).length > 0) throw error;
  }
}

export async function savePhoto(send: Send, base: PosProductSaveReply): Promise<void> {
  const { job, progress, request } = send;
  const { image } = job.followups;
  if (!image || progress.image_done) return;
  const path = send.path + productParts.photo;
  if (!progress.image_photo_request) await preparePhoto(send, base, image, path);
  const prepared = progress.image_photo_request ?? {};
  // The prepared request may come from an earlier attempt, so it is checked against the product
  // before the photo goes out.
  checkIdentity(send, base, prepared);
  const image_base64 = base64Of(image);
  if (prepared.request_id !== image.request_id) throw new Error(texts.otherPhotoRequest);
  // The image data is joined in only here, so the recorded request stays small.
  const upload = { method: 'POST', json: { ...prepared, image_base64 } };
  // An empty reply becomes an object without a gid and fails the identity check.
  const reply = (await request<Partial<ProductPhoto> | null>(path, upload, photoLimitMs)) ?? {};
  checkIdentity(send, base, reply);
  // A reply without an error is not enough: the photo is marked done only when the shop shows an
  // image and its revision.
  if (reply.photo_protocol !== 1 || !reply.available || !reply.image || !reply.image_revision) {
    throw new Error(texts.photoUnconfirmed);
  }
  await send.record({ image_done: true });
}

/** A photo that somebody else has taken meanwhile stays. */
async function preparePhoto(send: Send, base: PosProductSaveReply, image: SavedPhoto, path: string): Promise<void> {
  const stored = await send.request<ProductPhoto>(path);
  checkIdentity(send, base, stored);
  const { gid, resource, version, image_revision } = stored;
  // Version 0 is valid, hence the check for an integer instead of a truthy value.
  const isReady = stored.photo_protocol === 1 && stored.available && Number.isInteger(version) && version >= 0;
  if (!isReady || !image_revision) throw new Error(texts.photoUnavailable);
  if (stored.image) throw new Error(texts.hasPhoto);
  await send.record({
    followup_resource: resource,
    image_photo_request: { gid, resource, version, image_revision, request_id: image.request_id },
  });
}

function base64Of({ data_url, request_id }: SavedPhoto): string {
  // From "data:image/jpeg;base64,/9j4" this keeps "/9j4". An address of another form leaves an
  // empty text, which is refused below.
  const [, text = ''] = /^data:image\/[a-z0-9.+-]+;base64,([a-z0-9+/]+={0,2})$/i.exec(data_url) ?? [];
  if (!text || text.length > mostPhotoCharacters || !/^[\w-]{8,128}$/.test(request_id)) {
    throw new Error(texts.invalidPhoto);
  }
  return text;
}
