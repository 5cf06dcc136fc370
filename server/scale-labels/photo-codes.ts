import type { FastifyInstance, FastifyRequest } from 'fastify';
import { largestScalePhoto, type ScalePhotoCode } from '../../contract/scale-labels';
import type { Id } from '../../contract/values';
import type { SentPicture } from '../account/pictures/picture-thread';
import { codesIn } from '../inquiry/frames';
import { SentFileReader } from '../reading/sent-files';
import { invalidInput, Refusal } from '../requests/errors';

const longestSide = 2048;

/** Reads the code in a photo that somebody has taken of a label. */
export class PhotoCodes {
  private readonly pictures = new SentFileReader<SentPicture>(
    new URL('../account/pictures/picture-thread.ts', import.meta.url),
    () => invalidInput('读不了这张照片，请重新拍一张，或直接输入标签下方的条码。', 'file'),
  );

  constructor(app: FastifyInstance) {
    app.addHook('onClose', () => this.pictures.close());
  }

  async read(request: FastifyRequest, accountId: Id): Promise<ScalePhotoCode> {
    // Whatever a phone has taken becomes a JPEG of ordinary size first.
    const picture = await this.pictures.read(accountId, async () => ({
      content: await sentPhoto(request),
      use: 'cropping',
    }));
    const detections = await codesIn(accountId, Buffer.from(picture), longestSide * longestSide);
    const codes = [...new Set(detections.map(({ barcode }) => barcode))].filter((code) => /^\d+$/.test(code));
    // The packing may show the code of its maker too. Those of scales begin with 2.
    const labels = codes.filter((code) => code.startsWith('2'));
    const found = labels.length > 0 ? labels : codes;
    const [only = ''] = found;
    return {
      found: found.length > 0,
      count: found.length,
      barcode: found.length === 1 ? only : '',
      candidates: found.length === 1 ? [] : found.map((barcode) => ({ barcode })),
    };
  }
}

async function sentPhoto(request: FastifyRequest): Promise<Buffer> {
  const file = await request.file({ limits: { fileSize: largestScalePhoto, files: 1 } });
  const content = await file?.toBuffer().catch(() => {
    throw new Refusal(413, { detail: '照片请小于 12 MB，也可以直接输入标签下方的条码。' });
  });
  if (!content?.length) throw invalidInput('请选择一张照片。', 'file');
  return content;
}
