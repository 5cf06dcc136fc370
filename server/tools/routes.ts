/*
 * Serves the exchange rates: each route makes its quote for the shop's present time and hands it
 * to `quotes.read`, which may delay it, refuse it or drop a field.
 */
import type { FastifyInstance } from 'fastify';
import { type BankYuanQuote, type PesoQuote, ratePaths, type YuanQuote, yuanMarkets } from '../../contract/tools';
import { fieldsOf } from '../requests/input';
import type { Shop } from '../shop';
import { bankYuanQuote, marketYuanQuote, pesoQuote } from './demo-quotes';

export function toolRoutes(app: FastifyInstance, shop: Shop): void {
  const { quotes } = shop;

  app.get(ratePaths.dolarHoy, (): Promise<PesoQuote> => quotes.read('dolarhoy', pesoQuote('dolarhoy', shop.now())));

  app.get(ratePaths.bnaRate, (): Promise<PesoQuote> => quotes.read('bna', pesoQuote('bna', shop.now())));

  app.get(ratePaths.bocRate, (): Promise<BankYuanQuote> => quotes.read('boc', bankYuanQuote(shop.now())));

  app.get(ratePaths.yuanRate, (request): Promise<YuanQuote> => {
    // Refuses a name outside `yuanMarkets` with 400 before it serves as a key in
    // `marketYuanQuote`.
    const source = fieldsOf(request.query).oneOf('source', yuanMarkets);
    return quotes.read(source, marketYuanQuote(source, shop.now()));
  });
}
