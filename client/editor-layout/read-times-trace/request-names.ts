/** What a request is called in the reading times. */

export const basicProduct = '基础商品资料';
/**
 * salesDelay in figures.ts looks for this text, and for those of basicProduct and productSales, as
 * spelled-out literals; change the wording in both places.
 */
const coreCheck = '核心商品核对';
export const extendedDetails = '扩展资料与历史记录';
export const productSales = '商品销量';
export const metadata = '分类与单位';
const supplierDirectory = '供应商目录';
const supplierChoices = '供应商选项';
const printTargets = '打印设备';
const printProfiles = '打印设置';

const fixedPaths: Readonly<Record<string, string>> = {
  '/api/pos-products/similar-codes/recent': '最近价格联动',
  '/api/pos-suppliers': supplierDirectory,
  '/api/pos-suppliers/choices': supplierChoices,
  '/api/label-print/targets': printTargets,
  '/api/label-print/profiles': printProfiles,
  '/api/pos-product-metadata': metadata,
};
/** Below the product's own path. */
const productPaths: Readonly<Record<string, string>> = {
  '': basicProduct,
  '/editor-context': coreCheck,
  '/editor-details': extendedDetails,
  '/suppliers': '商品供应商',
  '/image': '图片响应头',
  '/sales': productSales,
  '/recent-sales': '最近销售记录',
  '/price-history': '以往售价',
};

/** Their addresses carry a mark by which the browser's and the server's times are found again. */
export const markedRequests: ReadonlySet<string> = new Set([
  coreCheck,
  basicProduct,
  productSales,
  printTargets,
  printProfiles,
  metadata,
  supplierDirectory,
  supplierChoices,
  extendedDetails,
]);

/** Null for what isn't a part of reading this product. */
export function nameOfRequest(url: string, barcode: string): string | null {
  const [path = ''] = url.split('?');
  const product = `/api/pos-products/${encodeURIComponent(barcode)}`;
  // A longer barcode also passes the prefix test: for product 77, the path of 770 leaves "0",
  // which is no key of productPaths, so the answer is still null.
  const [names, key] = path.startsWith(product) ? [productPaths, path.slice(product.length)] : [fixedPaths, path];
  // Without the own-key check an inherited name such as "constructor" would find a function
  // instead of a label.
  return Object.hasOwn(names, key) ? (names[key] ?? null) : null;
}

/**
 * The first match wins, so the narrow product patterns must stay above the general one:
 * /api/pos-products/1/sales is 商品销量, not 其他商品读取.
 */
const otherKinds: readonly [RegExp, string][] = [
  [/backup/, '手机备份'],
  [/^\/api\/pos-suppliers/, '供应商读取'],
  [/^\/api\/pos-products\/[^/]+\/editor-context$/, coreCheck],
  [/\/(?:recent-)?sales$/, productSales],
  [/^\/api\/pos-products/, '其他商品读取'],
  [/database-access|platform|local-pos-node|capabilities/, '连接与授权'],
];

function pathOf(url: string): string {
  try {
    // The base only lets relative addresses be parsed; its host is dropped with everything else
    // but the path.
    return new URL(url, 'http://page.invalid').pathname;
  } catch {
    return '';
  }
}

/**
 * No method means GET, and case doesn't matter; HEAD doesn't count as a read.
 */
export const isRead = (method: string | undefined): boolean => (method ?? 'GET').toUpperCase() === 'GET';

export function kindOfRequest(url: string, method?: string): string {
  // Decided before the path is looked at, so a POST to a backup address counts as a save too.
  if (!isRead(method)) return '保存或提交';
  const path = pathOf(url);
  return otherKinds.find(([pattern]) => pattern.test(path))?.[1] ?? '其他请求';
}
