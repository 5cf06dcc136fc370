const words = ['商品 ', ' 已在其他设备更新'] as const;

/** The page says it with the bare barcode; the notice then names the product. */
export const productUpdateText = (barcode: string): string => words.join(barcode);

export function updatedProduct(message: string): string | undefined {
  const [before, after] = words;
  return message.startsWith(before) && message.endsWith(after)
    ? message.slice(before.length, -after.length)
    : undefined;
}
