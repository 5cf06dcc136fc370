/*
 * Takes in a shop's PDF price lists, answers what was read from them, and turns a list into offers
 * once somebody has said how it is taxed. An upload records the list and hands it to the one
 * ListReading without waiting for it, so a client asks for the list again until its status is
 * ready; pricing is refused before that. Questions go to a reader thread through ask, while the
 * upload, the file and the pricing use the store's own database handle.
 */
import type { FastifyInstance, FastifyReply, FastifyRequest } from 'fastify';
import { type PdfCatalog, type PdfUploaded, priceListPaths } from '../../../contract/price-lists';
import { conflict, notFound } from '../../requests/errors';
import { fieldsOf, idOf } from '../../requests/input';
import type { StoreAccess } from '../../rights/store-access';
import type { Shop } from '../../shop';
import { requirePurchasing } from '../owner';
import { offerList } from './offers';
import { ListReading } from './reading';
import { addList, endInterruptedLists, fileOf, keepPricing } from './records';
import { sentList } from './sent-list';

const path = priceListPaths.pdfCatalogs;
const listPath = `${path}/:id`;

export function pdfListRoutes(app: FastifyInstance, shop: Shop): void {
  const reading = new ListReading();
  app.addHook('onClose', () => reading.close());

  async function requireList({ ask }: StoreAccess, id: number): Promise<PdfCatalog> {
    const list = await ask('pdfList', id, shop.now());
    if (!list) throw noSuchList();
    return list;
  }

  app.get(path, (request): Promise<PdfCatalog[]> => storeWithLists(request).ask('pdfLists', shop.now()));

  app.post(path, async (request): Promise<PdfUploaded> => {
    // Comes before the form is read, so a request that is refused here doesn't have its file
    // gathered in memory.
    const { db, accountId } = storeWithLists(request);
    const list = await sentList(request);
    const { id, isNew } = addList(db, list);
    // A list that addList had already gets no second reading; the answer carries its id.
    if (isNew) reading.begin(accountId, db, id);
    return { id: String(id), already_imported: !isNew };
  });

  app.get(listPath, (request): Promise<PdfCatalog> => requireList(storeWithLists(request), idOf(request)));

  app.get(`${listPath}/items`, (request) => {
    const query = fieldsOf(request.query);
    return requirePurchasing(request).ask('pdfItems', {
      list: idOf(request),
      offset: query.optionalWhole('offset', { min: 0 }) ?? 0,
      limit: query.optionalWhole('limit', { min: 1, max: 200 }) ?? 21,
    });
  });

  app.get(`${listPath}/combos`, (request) => requirePurchasing(request).ask('pdfCombos', idOf(request)));

  app.get(`${listPath}/unbound-count`, async (request): Promise<{ total: number }> => {
    return { total: (await requireList(requirePurchasing(request), idOf(request))).unbound_count };
  });

  app.get(`${listPath}/file`, (request, reply): FastifyReply => {
    const file = fileOf(requirePurchasing(request).db, idOf(request));
    if (!file) throw noSuchList();
    // The name was kept without its ending, which is added here. A header can't carry Chinese as
    // it stands: 价.pdf goes out as %E4%BB%B7.pdf.
    return reply
      .type('application/pdf')
      .header('x-content-type-options', 'nosniff')
      .header('content-disposition', `inline; filename*=UTF-8''${encodeURIComponent(`${file.name}.pdf`)}`)
      .send(file.content);
  });

  app.put(`${listPath}/pricing`, async (request): Promise<PdfCatalog> => {
    const store = requirePurchasing(request);
    const id = idOf(request);
    const body = fieldsOf(request.body);
    const tax_mode = body.oneOf('tax_mode', ['included', 'excluded'], '请先确认目录价是否含税。');
    // A fraction, not a percentage: 0.21 stands for 21%, and 10 is the 1000% of the message.
    const tax_rate = body.number('tax_rate', { min: 0, max: 10, message: '税率要在 0% 到 1000% 之间。' });
    const { status } = await requireList(store, id);
    if (status !== 'ready') throw conflict('这份价格表还没有读取完成，请稍后再确认。', 'NOT_READ');
    // The taxes are kept first, since offerList isn't given them. The list is then asked for
    // again, as the one above was read before this change.
    keepPricing(store.db, id, { tax_mode, tax_rate });
    offerList(store.db, store.resourceId, id, shop.now());
    return requireList(store, id);
  });
}

function storeWithLists(request: FastifyRequest): StoreAccess {
  const store = requirePurchasing(request);
  // Has to come before the lists are asked for, so that the answer shows what it changed.
  endInterruptedLists(store.db);
  return store;
}

const noSuchList = () => notFound('没有找到这份价格表，可能已经被新的价格表取代。');
