import { teamPaths } from '../../../contract/team';
import { services } from '../../core/services';
import type { OpenPicture } from './crop-canvas';

export interface LoadedPicture {
  image: OpenPicture;
  /** Empty for a bitmap. */
  url: string;
}

const types = /^image\/(jpeg|png|webp|heic|heif)$/i;
const names = /\.(jpe?g|png|webp|heic|heif)$/i;
const unreadable = '读不了这张图片，请换一张再试';
/** The server works on one picture for twenty seconds at most, and others may be before it. */
const convertingLimitMs = 60_000;

/** Some phones give a photo no type. */
export const isSupportedAvatarFile = ({ type, name }: File): boolean => types.test(type) || names.test(name);

/** The server knows more kinds of pictures than the device, and answers one that it can show. */
export async function loadAvatarCropImage(file: File): Promise<LoadedPicture> {
  const body = new FormData();
  body.append('file', file);
  const reply = await services.api(teamPaths.convertAvatar, {
    method: 'POST',
    body,
    changesNothing: true,
    answerLimitMs: convertingLimitMs,
  });
  const isPicture = reply instanceof Response && /^image\//i.test(reply.headers.get('Content-Type') ?? '');
  const picture = isPicture ? await reply.blob() : null;
  if (!picture?.size) throw new Error(unreadable);
  return decoded(picture);
}

/** Not every app lets its pages open addresses of each kind. */
async function decoded(picture: Blob): Promise<LoadedPicture> {
  const url = URL.createObjectURL(picture);
  try {
    return { image: await loadAvatarImageFromUrl(url), url };
  } catch {
    URL.revokeObjectURL(url);
  }
  try {
    const data = await avatarBlobAsDataUrl(picture);
    return { image: await loadAvatarImageFromUrl(data), url: data };
  } catch {
    const image = await createImageBitmap(picture).catch(() => null);
    if (!image) throw new Error(unreadable);
    return { image, url: '' };
  }
}

async function loadAvatarImageFromUrl(url: string): Promise<HTMLImageElement> {
  const image = new Image();
  image.src = url;
  await image.decode();
  return image;
}

function avatarBlobAsDataUrl(blob: Blob): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.addEventListener('load', () => resolve(String(reader.result)));
    reader.addEventListener('error', () => reject(reader.error));
    reader.readAsDataURL(blob);
  });
}

export function releasePicture({ image, url }: { image: OpenPicture | null; url: string }): void {
  if (url.startsWith('blob:')) URL.revokeObjectURL(url);
  if (image instanceof ImageBitmap) image.close();
}
