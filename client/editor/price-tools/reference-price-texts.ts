import type { ReferencePrice } from '../../../contract/editor';

const usualMinimum = 3;

export const noReference = '暂无参考价';

/** Why there is nothing to look up; empty for a barcode that is fit for it. */
export function barcodeProblem(barcode: string): string {
  if (!barcode) return '填好条码后自动查询';
  return /^\d{6,32}$/.test(barcode) ? '' : '条码要有 6 至 32 位数字才能查询';
}

export function referenceStatus(reply: ReferencePrice): string {
  if (reply.reference_price !== null && reply.reference_price !== undefined) {
    return `${reply.sample_count} 个价格${reply.description ? `（${reply.description}）` : ''}`;
  }
  return reply.too_few_samples
    ? `共享的价格太少，至少要有 ${reply.minimum_samples || usualMinimum} 个`
    : '其他门店还没有共享这件商品的价格';
}
