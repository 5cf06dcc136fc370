import { sentSize } from './photo-size';

/** As it goes out. */
export interface FeedbackPhoto {
  /** Base64. */
  data: string;
  bytes: number;
  /** Where the page finds it; empty for kinds that not every browser can show. */
  url: string;
  /** Shown in place of these. */
  name: string;
}

export interface FeedbackVideo {
  /** Base64. */
  data: string;
  name: string;
}

const MiB = 1024 * 1024;
const largestChosenPhoto = 10 * MiB;
const largestSentPhoto = 2 * MiB;
const largestVideo = 30 * MiB;
const quality = 0.82;
/** Shows through where a picture is transparent. */
const ground = '#fff';

/** Phones don't always say of what kind a file is; then its name does. */
const isSentUnchanged = ({ name, type }: File): boolean =>
  /\.(heic|heif|avif)$/i.test(name) || /^image\/(heic|heif|avif)(-sequence)?$/i.test(type);

/** Fails with a message for the user. */
export async function preparePhoto(file: File): Promise<FeedbackPhoto> {
  if (isSentUnchanged(file)) {
    if (file.size === 0 || file.size > largestChosenPhoto) throw new Error('单张图片不能超过10MB。');
    return { data: await base64Of(file, '图片读取失败。'), bytes: file.size, url: '', name: file.name };
  }
  if (!/^image\/(jpeg|png|webp)$/.test(file.type) || file.size > largestChosenPhoto)
    throw new Error('请选择 10MB 以内的 JPG、PNG、WebP 或 HEIC 图片。');
  const photo = await shrink(file);
  if (!photo || photo.size > largestSentPhoto) throw new Error('图片压缩后仍然过大，请先裁剪或截图，再选择。');
  const data = await base64Of(photo, '图片读取失败。');
  return { data, bytes: photo.size, url: URL.createObjectURL(photo), name: '' };
}

async function shrink(file: File): Promise<Blob | null> {
  const url = URL.createObjectURL(file);
  try {
    const picture = await open(url);
    const canvas = document.createElement('canvas');
    Object.assign(canvas, sentSize({ width: picture.naturalWidth, height: picture.naturalHeight }));
    const brush = canvas.getContext('2d');
    if (!brush) return null;
    brush.fillStyle = ground;
    brush.fillRect(0, 0, canvas.width, canvas.height);
    brush.imageSmoothingQuality = 'high';
    brush.drawImage(picture, 0, 0, canvas.width, canvas.height);
    return await new Promise((done) => canvas.toBlob(done, 'image/jpeg', quality));
  } finally {
    URL.revokeObjectURL(url);
  }
}

/** Not by `decode`, which would open one of a hundred million pixels before its size is known. */
function open(url: string): Promise<HTMLImageElement> {
  return new Promise((opened, failed) => {
    const picture = new Image();
    picture.onload = () => opened(picture);
    picture.onerror = () => failed(new Error('图片无法读取，请重新选择。'));
    picture.src = url;
  });
}

export function releasePhoto({ url }: FeedbackPhoto): void {
  if (url) URL.revokeObjectURL(url);
}

/** Why this video can't be sent; empty when it can. */
export function videoProblem({ name, size }: File): string {
  if (!/\.(mp4|mov)$/i.test(name)) return '请选择 MP4 或 MOV 格式的视频。';
  return size === 0 || size > largestVideo ? '视频不能超过30MB，请剪短后再选择。' : '';
}

export const readVideo = async (file: File): Promise<FeedbackVideo> => ({
  data: await base64Of(file, '视频读取失败，请重新选择。'),
  name: file.name,
});

function base64Of(file: Blob, problem: string): Promise<string> {
  return new Promise((done, failed) => {
    const reader = new FileReader();
    reader.onload = () => {
      const address = String(reader.result);
      done(address.slice(address.indexOf(',') + 1));
    };
    reader.onerror = () => failed(new Error(problem));
    reader.readAsDataURL(file);
  });
}
