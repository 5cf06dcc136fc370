import type { ProductRiskFiling } from '../../../contract/product-risk';

/** Which filings wait before others see them. The server decides by it, and the author reads why. */

const chineseDigits = '零一二三四五六七八九〇';
const chineseDigit = new RegExp(`[${chineseDigits}]`, 'g');
const writtenDate = /(?<!\d)(?:20\d\d([-/.])\d{1,2}\1\d{1,2}|\d{1,2}([-/.])\d{1,2}\2(?:20)\d\d)(?!\d)/g;

/** Seven digits and more, however they are written or set apart, may be somebody's document or phone. */
function hasPersonalNumber({ barcode, note }: ProductRiskFiling): boolean {
  const text = (note ?? '')
    .normalize('NFKC')
    .replace(chineseDigit, (digit) => String(chineseDigits.indexOf(digit) % 10))
    .replaceAll(barcode, ' ')
    .replace(writtenDate, ' ');
  return /\d(?:[^\p{L}\d]*\d){6}/u.test(text);
}

/**
 * One identity number in ten has a product code's check digit by chance. Those of grown-up people here lie below 60
 * million or, for foreigners, above 90. German, Japanese and American goods have such codes too: what two owners' shops
 * sell is taken for one, as nobody can make that up, and the rest waits, so that no person is found by his number.
 */
const mayBeIdentityNumber = (barcode: string): boolean => !/^[678]/.test(barcode);

/** Shops give these codes to their own goods: at the next shop it is another product. */
const isShopsOwnCode = (barcode: string): boolean => barcode.startsWith('2');

/** Empty for what everybody may see. */
export function reviewReason(filing: ProductRiskFiling, isSold: (barcode: string) => boolean): string {
  if (hasPersonalNumber(filing)) return '备注里像有证件号或电话，所以不公开；请删除这条，不写号码重新提交。';
  if (isShopsOwnCode(filing.barcode))
    return '2开头是各店自编的条码，在别的店是另一种商品，所以不公开；请用厂家印的条码重新提交。';
  if (mayBeIdentityNumber(filing.barcode) && !isSold(filing.barcode))
    return '这个号码也可能是个人证件号，暂不公开；两家不同店主的店都有这个条码的商品后，按“刷新”就会公开。';
  return '';
}
