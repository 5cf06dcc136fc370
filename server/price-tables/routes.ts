/*
 * Takes an uploaded price table and answers with its rows as JSON. The right to change many prices
 * is required before the upload is touched, and the reading itself is left to the reader that all
 * requests share.
 */
import type { FastifyInstance, FastifyReply, FastifyRequest } from 'fastify';
import { catalogPaths, largestPriceTable } from '../../contract/catalog';
import { invalidInput } from '../requests/errors';
import { Fields } from '../requests/input';
import { sendJson } from '../requests/json-reply';
import { requireStoreAccess } from '../rights/store-access';
import { tableReader } from './table-reader';
import type { TableFile } from './table-thread';

export function priceTableRoutes(app: FastifyInstance): void {
  const tables = tableReader();
  // The reader lives as long as the app and has to be closed with it.
  app.addHook('onClose', () => tables.close());

  app.post(catalogPaths.readPriceTable, async (request, reply): Promise<FastifyReply> => {
    const { accountId } = requireStoreAccess(request, 'batch_price');
    return sendJson(reply, await tables.read(accountId, () => sentFile(request)));
  });
}

async function sentFile(request: FastifyRequest): Promise<TableFile> {
  const texts: Record<string, unknown> = {};
  let file: Omit<TableFile, 'sheet'> | undefined;
  // Each file is taken in whole within the loop, because the next part doesn't come before. The
  // sheet may arrive before or after it.
  for await (const part of request.parts({ limits: { fileSize: largestPriceTable, files: 1, fields: 10 } })) {
    if (part.type === 'file') file = { content: await part.toBuffer(), name: part.filename };
    else texts[part.fieldname] = part.value;
  }
  // Stands for both no file and an empty one.
  if (!file?.content.length) throw invalidInput('请选择一个价格表文件。', 'file');
  return { ...file, sheet: new Fields(texts).optionalWhole('sheet', { min: 0, max: 1000 }) ?? 0 };
}
