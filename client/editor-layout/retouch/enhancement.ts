/*
 * Sends a photo to the server for improvement and waits for the outcome. The product's photo
 * record comes first, since its `gid` and `resource` go with the job; the photo is then posted
 * under a random id, and that id is polled until the job is neither waiting nor processing. One
 * signal, joined from the caller's end and a time limit of 150 seconds, goes with the requests and
 * pauses.
 */
import { editorPaths, type PhotoEnhancement, type ProductPhoto, productParts } from '../../../contract/editor';
import { randomHex } from '../../core/bytes';
import { services } from '../../core/services';
import { isJpegAddress, jpegFrom, openPicture } from '../pictures';

const pollMs = 1500;
const longestMs = 150_000;
const mostCharacters = 2_097_152;
const notEnhanced = 'AI 没有处理成功，可以使用原图';

/**
 * Resolves on an abort too instead of rejecting, so the caller has to check the signal afterwards.
 */
const pause = (ms: number, signal: AbortSignal): Promise<void> =>
  new Promise((done) => {
    const timer = setTimeout(done, ms);
    signal.addEventListener(
      'abort',
      () => {
        clearTimeout(timer);
        done();
      },
      { once: true },
    );
  });

/** Lets the server improve a photo; throws, with a message for the user, when nothing comes of it. */
export async function enhancePhoto(barcode: string, photo: Blob, ended: AbortSignal): Promise<Blob> {
  const timeOut = AbortSignal.timeout(longestMs);
  const signal = AbortSignal.any([ended, timeOut]);
  try {
    return await enhance(editorPaths.product + encodeURIComponent(barcode), photo, signal);
  } catch (error) {
    // Asked of the time limit's own signal, as the joined one also aborts when the caller ends.
    if (timeOut.aborted) throw new Error('AI 处理超时，可以先保存原图');
    throw error instanceof Error && error.message ? error : new Error(notEnhanced);
  }
}

async function enhance(product: string, photo: Blob, signal: AbortSignal): Promise<Blob> {
  const { gid, resource } = await services.api<ProductPhoto>(product + productParts.photo, { signal });
  if (!resource || !Number.isFinite(gid)) throw new Error('没有读到商品图片的资料，可以使用原图');
  const id = randomHex();
  const path = product + productParts.photoEnhance;
  const query = new URLSearchParams({ gid: String(gid), resource });
  let job = await services.api<PhotoEnhancement>(`${path}?${query}&request_id=${id}`, {
    method: 'POST',
    headers: { 'Content-Type': 'application/octet-stream' },
    body: photo,
    signal,
    changesNothing: true,
  });
  while (job.state === 'waiting' || job.state === 'processing') {
    await pause(pollMs, signal);
    signal.throwIfAborted();
    job = await services.api<PhotoEnhancement>(`${path}/${id}?${query}`, { signal });
  }
  // An empty message is replaced by the general text in `enhancePhoto`.
  if (job.state !== 'completed' || !isJpegAddress(job.image, mostCharacters)) throw new Error(job.message);
  const enhanced = jpegFrom(job.image, 'product.jpg');
  // Only what really is a picture may take the photo's place.
  await openPicture(enhanced);
  return enhanced;
}
