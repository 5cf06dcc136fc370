/** Photos come from cameras and galleries in any size, and leave as JPEG files that the shop's line carries at once. */

const mostBytes = 20 * 1024 * 1024;
const mostPixels = 40_000_000;
const longestSide = 1280;
/** Of what the user has changed. */
export const retouchQuality = 0.9;
/** Shows through where a picture is transparent. */
const ground = '#fff';

export const tooLargeFile = '请选择不超过 20MB 的商品图片';
const tooManyPixels = '图片尺寸过大，请换一张图片';
const unreadable = '这张图片打不开，请换一张 JPG 或 PNG 图片';
const notCompressed = '图片没有处理成功，请重试';

export const isUsableSize = ({ size }: Blob): boolean => size > 0 && size <= mostBytes;

/** Phones don't always say of what kind a file is; then its name must. */
export const hasPictureName = (name: string): boolean => /\.(jpe?g|png|webp|hei[cf])$/i.test(name);

/** JPEG text as the server sends it, which may become the source of a picture. */
export const isJpegAddress = (text: unknown, mostCharacters: number): text is string =>
  typeof text === 'string' && text.length <= mostCharacters && /^data:image\/jpeg;base64,[A-Za-z0-9+/=]+$/.test(text);

/** Throws, with a message for the user, what isn't a picture or would be too large in memory. */
export async function openPicture(file: Blob): Promise<HTMLImageElement> {
  const address = URL.createObjectURL(file);
  const picture = new Image();
  try {
    await new Promise((loaded, failed) => {
      picture.onload = loaded;
      picture.onerror = () => failed(new Error(unreadable));
      picture.src = address;
    });
  } finally {
    URL.revokeObjectURL(address);
  }
  if (picture.naturalWidth * picture.naturalHeight > mostPixels) throw new Error(tooManyPixels);
  return picture;
}

type Source = HTMLImageElement | HTMLVideoElement | HTMLCanvasElement;

function sizeOf(source: Source): { width: number; height: number } {
  if (source instanceof HTMLVideoElement) return { width: source.videoWidth, height: source.videoHeight };
  if (source instanceof HTMLImageElement) return { width: source.naturalWidth, height: source.naturalHeight };
  return source;
}

export function canvasOf(
  width: number,
  height: number,
): { canvas: HTMLCanvasElement; brush: CanvasRenderingContext2D } {
  const canvas = document.createElement('canvas');
  canvas.width = Math.max(1, Math.round(width));
  canvas.height = Math.max(1, Math.round(height));
  const brush = canvas.getContext('2d');
  if (!brush) throw new Error(notCompressed);
  return { canvas, brush };
}

export async function jpegOf(canvas: HTMLCanvasElement, quality: number): Promise<Blob> {
  const photo = await new Promise<Blob | null>((done) => canvas.toBlob(done, 'image/jpeg', quality));
  if (!photo) throw new Error(notCompressed);
  return photo;
}

/** Never larger than it was. */
export async function compressPicture(source: Source, quality: number): Promise<Blob> {
  const { width, height } = sizeOf(source);
  if (!width || !height) throw new Error(notCompressed);
  const scale = Math.min(1, longestSide / Math.max(width, height));
  const { canvas, brush } = canvasOf(width * scale, height * scale);
  brush.fillStyle = ground;
  brush.fillRect(0, 0, canvas.width, canvas.height);
  brush.drawImage(source, 0, 0, canvas.width, canvas.height);
  return jpegOf(canvas, quality);
}

export function dataAddressOf(file: Blob): Promise<string> {
  return new Promise((done, failed) => {
    const reader = new FileReader();
    reader.onload = () => done(String(reader.result));
    reader.onerror = () => failed(new Error('照片读取失败'));
    reader.readAsDataURL(file);
  });
}

export const base64Of = (dataAddress: string): string => dataAddress.slice(dataAddress.indexOf(',') + 1);

export function jpegFrom(dataAddress: string, name: string): File {
  const bytes = Uint8Array.from(atob(base64Of(dataAddress)), (character) => character.charCodeAt(0));
  return new File([bytes], name, { type: 'image/jpeg' });
}
