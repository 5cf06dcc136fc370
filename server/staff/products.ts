/*
 * Finds goods for the staff page, one by its barcode or up to twenty by words. Both handlers ask
 * for the view_products right before they read the input, and copy chosen fields into the reply,
 * so other columns of a row stay on the server.
 */
import type { FastifyRequest } from 'fastify';
import type { InquiryRow } from '../../contract/inquiry';
import type { StaffProduct } from '../../contract/staff-page';
import { resolveBarcode } from '../inquiry/barcode-resolution';
import { notFound } from '../requests/errors';
import { fieldsOf } from '../requests/input';
import { requireStoreAccess } from '../rights/store-access';

export function findProduct(request: FastifyRequest): StaffProduct {
  const { db } = requireStoreAccess(request, 'view_products');
  const code = fieldsOf(request.body).text('barcode', { max: 64, message: '请扫码或输入条码。' });
  const product = resolveBarcode(db, code);
  if (!product) throw notFound(`没有找到条码为 ${code} 的商品。`);
  const { barcode, name, specification, stock, unit } = product;
  // A stock that isn't a number is left out altogether, so the page can tell "not known" from 0. A
  // missing specification becomes an empty text.
  return {
    ...{ name, barcode, unit, retail_price: product.retail_price },
    specification: String(specification ?? ''),
    ...(typeof stock === 'number' && { stock }),
  };
}

const mostMatches = 20;

export async function searchProducts(request: FastifyRequest): Promise<{ items: StaffMatch[] }> {
  const { ask } = requireStoreAccess(request, 'view_products');
  const text = fieldsOf(request.body).text('query', { min: 2, max: 40, message: '请输入 2 到 40 个字。' });
  const found = await ask('productSearch', {
    search: { text, mode: 'keyword' },
    page: { limit: mostMatches, offset: 0 },
  });
  // The inner route answers with raw bytes, so they are decoded and parsed here.
  const rows: InquiryRow[] = JSON.parse(Buffer.from(found).toString());
  return {
    items: rows.map(({ name = '', barcode, retail_price = 0 }) => ({ name, barcode, retail_price })),
  };
}

type StaffMatch = Pick<StaffProduct, 'name' | 'barcode' | 'retail_price'>;
