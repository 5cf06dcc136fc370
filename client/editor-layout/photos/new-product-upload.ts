/*
 * Holds the photo chosen for a new product and uploads it once the product exists. The first try
 * ties it to a barcode, reads the product's identity and revision and builds one request; then it
 * posts that request and checks the reply. Failures before the post can be tried again, while one
 * after it bars further sending, because the photo may have arrived.
 */
import {
  editorPaths,
  mostPhotoCharacters,
  type ProductPhoto,
  type ProductPhotoUpload,
  productParts,
} from '../../../contract/editor';
import { randomHex } from '../../core/bytes';
import { services } from '../../core/services';
import { base64Of, dataAddressOf } from '../pictures';

/** The photo of a product that didn't exist when it was taken. It is written once, whatever becomes of the answer. */
export interface PendingPhoto {
  /**
   * Made with the pending photo and not per try, so each request built for it carries the same id.
   */
  requestId: string;
  readonly picture: Blob;
  /** Empty until the first try says which product it is for. */
  barcode: string;
  /** Stays as it is for every later try. */
  request: ProductPhotoUpload | null;
  /** It was sent, and nobody knows whether it arrived. */
  isUncertain: boolean;
  isDone: boolean;
  /** Two who save the same photo wait for one upload. */
  sending: Promise<true> | null;
  upload(barcode: string, scopeKey: string): Promise<true>;
}

/**
 * Callers during a running upload get its promise, whatever barcode they pass. `whenDone` runs
 * after a success, before those callers go on, and again if upload is called on a photo that is
 * already done.
 */
export function pendingPhotoOf(picture: Blob, whenDone: (pending: PendingPhoto) => void): PendingPhoto {
  const pending: PendingPhoto = {
    requestId: randomHex(),
    picture,
    ...{ barcode: '', request: null, isUncertain: false, isDone: false, sending: null },
    upload: (barcode, scopeKey) => {
      pending.sending ??= uploadOnce(pending, barcode, scopeKey).finally(() => {
        pending.sending = null;
        if (pending.isDone) whenDone(pending);
      });
      return pending.sending;
    },
  };
  return pending;
}

async function uploadOnce(pending: PendingPhoto, barcode: string, scopeKey: string): Promise<true> {
  if (pending.isDone) return true;
  if (pending.isUncertain) throw new Error('图片可能已经存上，不再重复上传；请关闭后重新打开商品核对');
  if (pending.barcode && pending.barcode !== barcode) throw new Error('这张图片属于另一件商品');
  // Set before the read, so the photo stays with this product even if the read fails.
  pending.barcode = barcode;
  const path = editorPaths.product + encodeURIComponent(barcode) + productParts.photo;
  // A throw in here leaves the request null and the photo not uncertain, so the next try starts
  // with a new read.
  pending.request ??= await requestOf(pending, path, scopeKey);
  try {
    checkReply(await send(path, pending.request, scopeKey), pending.request);
  } catch (error) {
    // Even a plain refusal by the server counts as uncertain, as does a reply that doesn't show
    // the photo.
    pending.isUncertain = true;
    throw error;
  }
  pending.isDone = true;
  return true;
}

async function requestOf(pending: PendingPhoto, path: string, scopeKey: string): Promise<ProductPhotoUpload> {
  const photo = await services.api<ProductPhoto>(path, { productSaveScopeKey: scopeKey });
  const { gid, resource, version, image_revision, image } = photo;
  const isUsable = photo.photo_protocol === 1 && photo.available && gid && resource && image_revision;
  // Version 0 is valid, so it is checked as a number and not by truth like the gid and the others.
  if (!isUsable || !Number.isInteger(version) || version < 0) throw new Error('这件商品现在不能保存图片');
  // A photo that is there already is never replaced from here.
  if (image) throw new Error('商品已经有图片，没有覆盖；请打开商品核对');
  const address = await photoAddressOf(pending.picture);
  return { gid, resource, version, image_revision, request_id: pending.requestId, image_base64: base64Of(address) };
}

export async function photoAddressOf(picture: Blob): Promise<string> {
  const address = await dataAddressOf(picture);
  if (!/^data:image\/[\w.+-]+;base64,/.test(address)) throw new Error('这张图片不能上传，请换一张');
  // The limit counts base64 characters, not bytes: every 3 bytes become 4 characters, so a picture
  // of 300,000 bytes counts as 400,000.
  if (base64Of(address).length > mostPhotoCharacters) throw new Error('图片过大，请换一张');
  return address;
}

function send(path: string, request: ProductPhotoUpload, scopeKey: string): Promise<ProductPhoto> {
  return services.api<ProductPhoto>(path, {
    method: 'POST',
    json: request,
    productSaveScopeKey: scopeKey,
    preserveDatabaseSessionOnForbidden: true,
  });
}

/**
 * Success needs the same gid and resource that were sent, and a reply that itself contains a photo
 * and its revision.
 */
function checkReply(reply: ProductPhoto, { gid, resource }: ProductPhotoUpload): void {
  const isOfProduct = reply.gid === gid && reply.resource === resource;
  const hasPhoto = reply.photo_protocol === 1 && reply.available && reply.image && reply.image_revision;
  if (!isOfProduct || !hasPhoto) throw new Error('没有确认图片已经存上');
}
