/** Sales change the stock at the checkout; typed in as a reason, they would count twice. */
export function isSaleReason(reason: string): boolean {
  const plain = reason.normalize('NFKC').replace(/[\s\p{Cf}]/gu, '');
  return plain === '销售' || plain === '銷售';
}
